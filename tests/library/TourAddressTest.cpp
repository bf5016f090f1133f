/*
 * Checks how FindTour turns a typed path or web address into the address of a tour or into an
 * error text. The first test lays out small folders and compares the answer for each input. The
 * second closes a folder and asks again as another user.
 */
#include "library/TourAddress.h"

#include "support/OtherUser.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <optional>

namespace lumora {

TEST(TourAddress, FindsTheFileThatIsMeant) {
    TemporaryFolder folder;
    for (auto* file : {"usual/pano.xml", "usual/index.html", "named/pano.xml", "named/mine.xml", "zip/in side/tour.xml",
                       "zip/__MACOSX/x"})
        WriteFile(folder / file, "<tour/>");
    // The named configuration wins over the pano.xml beside it.
    WriteFile(folder / "named/gginfo.json", R"({"configuration": "mine.xml"})");
    // The sitemap mentions a tour in a comment and in a nested element, so only a look at the root
    // element leads to walk.xml.
    WriteFile(folder / "odd/a-sitemap.xml", "<!-- <tour> --><urlset><tour/></urlset>");
    WriteFile(folder / "odd/walk.xml", "<krpano/>");
    WriteFile(folder / "empty/notes.txt", "");
    WriteFile(folder / "empty/usual.zip", "");
    WriteFile(folder / "repository/docs/readme", "");
    WriteFile(folder / "repository/web/output/pano.xml", "");

    const std::pair<const char*, const char*> cases[] = {
        {"usual", "usual/pano.xml"},  {"usual/index.html", "usual/pano.xml"},
        {"named/", "named/mine.xml"}, {"zip", "zip/in side/tour.xml"},
        {"odd", "odd/walk.xml"},      {"repository", "repository/web/output/pano.xml"},
    };
    for (auto [typed, file] : cases)
        EXPECT_EQ(FindTour((folder / typed).string()).address, "file://" + (folder / file).string());
    // The page name and the fragment are dropped, and a missing slash is added.
    for (auto* typed : {"http://a.b/t", "http://a.b/t/", "http://a.b/t/index.html#node2"})
        EXPECT_EQ(FindTour(typed).address, "http://a.b/t/");
    for (auto* typed : {"http://a.b/t/x.xml", "http://a.b/t/xml?id=3"}) EXPECT_EQ(FindTour(typed).address, typed);
    for (auto& packed : {(folder / "empty/usual.zip").string(), std::string("http://a.b/t/tour.ZIP?download=1")})
        EXPECT_NE(FindTour(packed).error.find("is packed"), std::string::npos) << packed;
    EXPECT_TRUE(FindTour((folder / "empty").string()).error.starts_with("there is no tour in"));
    EXPECT_TRUE(FindTour((folder / "nowhere").string()).error.starts_with("there is nothing at"));
}

TEST(TourAddress, ATourOfAnotherUserIsNotSaidToBeMissing) {
    TemporaryFolder folder;
    // The outer folder stays open to everyone, so "theirs" alone bars the way.
    permissions(folder.Get(), std::filesystem::perms(0755));
    WriteFile(folder / "theirs/pano.xml", "<tour/>");
    permissions(folder / "theirs", std::filesystem::perms::none);
    // The optional lets reset() end the other user before the permissions are given back, which
    // needs the owner's rights.
    std::optional<OtherUser> user(std::in_place);
    for (auto* typed : {"theirs", "theirs/pano.xml"})
        EXPECT_TRUE(FindTour((folder / typed).string()).error.starts_with("you may not read")) << typed;
    user.reset();
    permissions(folder / "theirs", std::filesystem::perms::owner_all);
}

} // namespace lumora
