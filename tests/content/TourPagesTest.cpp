#include "content/SimpleTcpServer.h"
#include "content/UrlSafe.h"
#include "engine/net/Http.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"
#include "support/Await.h"
#include "support/FreshDevice.h"
#include "support/OtherUser.h"

using namespace lumora;

class TourPages : public testing::Test {
protected:
    static Address At(const std::string& text) { return Address::OfProgram(text); }
    TourPages() {
        WriteFile(folder / "Tour #1, 50%25?/info/a page.html", "0123456789");
        WriteFile(folder / "secret.txt", "secret");
        create_symlink(folder / "secret.txt", folder / "Tour #1, 50%25?/link.txt");
        TourState::currentTourType = TourType::Storage;
        TourState::SetTour(Address::OfTour("file://" + (folder / "Tour #1, 50%25?/").string()));
    }
    FreshDevice world;
    TemporaryFolder folder;
};

TEST_F(TourPages, OnlyHarmlessAddressesAreOpened) {
    std::string own = TourState::loadingXmlPath + "info/a%20page.html?x=1";
    for (std::string good : {"./info/index.html", "HTTPS://h/x", "host:8080/x", own.c_str()})
        EXPECT_EQ(UrlSafe::ValidateWebViewUrl(good), good);
    for (std::string bad : {"", " JavaScript:x", "java\nscript:x", "javascript:1/alert(1)", "data:text/html,x",
                            "ftp://h/x", "file:///etc/passwd"})
        EXPECT_FALSE(UrlSafe::ValidateWebViewUrl(bad)) << bad;
    for (auto out : {"%2e%2e/secret.txt", ".\t./secret.txt", "..\\secret.txt", "link.txt"})
        EXPECT_FALSE(UrlSafe::ValidateWebViewUrl(TourState::loadingXmlPath + out)) << out;
    TourState::currentTourType = TourType::Online;
    EXPECT_FALSE(UrlSafe::ValidateWebViewUrl(own));
}

TEST_F(TourPages, TheServerGivesTheToursFilesAndPartsOfThem) {
    std::string address = SimpleTcpServer::GetLocalUrl("./info/a page.html?x=1");
    HttpResponse page = Await(Http::Get(At(address)));
    EXPECT_EQ(page.body, "0123456789");
    EXPECT_EQ(page.Header("Content-Type"), "text/html");
    for (auto [range, status, body] : {std::tuple("2-4", 206, "234"),
                                       {"8-", 206, "89"},
                                       {"7-99", 206, "789"},
                                       {"-2", 206, "89"},
                                       {"10-", 416, ""}}) {
        HttpResponse part =
            Await(Http::Send({.address = At(address), .headers = {{"Range", "bytes=" + std::string(range)}}}));
        EXPECT_EQ(part.status, status) << range;
        EXPECT_EQ(part.body, body) << range;
    }
    EXPECT_FALSE(world.Logged(SimpleTcpServer::GetLocalUrl("")));
}

TEST_F(TourPages, ABrowserIsToldOfLettersThatAreSurelyUtf8) {
    struct {
        const char *file, *text, *type;
    } files[] = {{"page.html", "<p>\u00d6ffnungszeiten", "text/html; charset=utf-8"},
                 {"note.txt", "\u00d6ffnungszeiten", "text/plain; charset=utf-8"},
                 {"old.html",
                  "<meta charset=latin1><p>\xd6"
                  "ffnungszeiten",
                  "text/html"},
                 {"plain.html", "<meta charset=utf-16><p>Opening hours", "text/html"},
                 {"drawing.svg", "<svg><text>\u00d6</text></svg>", "image/svg+xml"}};
    for (auto& [file, text, type] : files) {
        WriteFile(folder / "Tour #1, 50%25?" / file, text);
        HttpResponse answer = Await(Http::Get(At(SimpleTcpServer::GetLocalUrl(file))));
        EXPECT_EQ(answer.Header("Content-Type"), type) << file;
        EXPECT_EQ(answer.body, text);
    }
}

TEST_F(TourPages, OfAVeryLongTextOnlyTheWantedPartIsRead) {
    Path log = folder / "Tour #1, 50%25?/log.txt";
    WriteFile(log, "0123456789");
    resize_file(log, uintmax_t(1) << 42); // more than there is memory
    Address address = At(SimpleTcpServer::GetLocalUrl("log.txt"));
    EXPECT_EQ(Await(Http::Send({.address = address, .headers = {{"Range", "bytes=2-4"}}})).body, "234");
}

TEST_F(TourPages, ItsAuthorHearsOnceWhichNamesWebServersWouldNotFind) {
    std::string mistakes;
    Subscription listening = EventManager::onAuthorError.Add([&](auto& text) { mistakes += text + "\n"; });
    WriteFile(folder / "Tour #1, 50%25?/Tiles/b.png", "x");
    WriteFile(folder / "Tour #1, 50%25?/bru\u0308cke.png", "x");
    for (auto name :
         {"info/a%20page.html", "Info/a page.html", "info/gone.html", "tiles/b.png", "tiles/B.PNG", "br\u00fccke.png"})
        EXPECT_EQ(TourState::Named(name).File().filename() == "gone.html", name == std::string_view("info/gone.html"));
    RunPosted();
    EXPECT_EQ(mistakes,
              "The tour names \"Info\", which is called \"info\": most web servers would not find it\n"
              "The tour names \"tiles\", which is called \"Tiles\": most web servers would not find it\n"
              "The tour names \"br\u00fccke.png\", which has its accents stored as letters of their own: most "
              "web servers would not find it\n");
}

TEST_F(TourPages, AFileThatIsNotShownHasItsReason) {
    Path files = folder / "Tour #1, 50%25?";
    WriteFile(files / "sound.m4a", "x");
    WriteFile(files / "picture.tif", "x");
    EXPECT_EQ(Await(Http::Get(At(SimpleTcpServer::GetLocalUrl("sound.m4a")))).Header("Content-Type"), "audio/mp4");
    auto why = [](auto* path) { return SimpleTcpServer::WhyNotShown(SimpleTcpServer::GetLocalUrl(path)).ForLog(); };
    EXPECT_EQ(why("no.html?x=1"), "there is no such file");
    EXPECT_EQ(why("picture.tif?x=1"), "it is of an unknown kind (files of this kind are not shown)");
    EXPECT_EQ(SimpleTcpServer::WhyNotShown("https://h/picture.tif").ForLog(), "");

    permissions(files / "sound.m4a", std::filesystem::perms::none);
    permissions(folder.Get(), std::filesystem::perms(0755));
    OtherUser other;
    EXPECT_EQ(why("sound.m4a"), "this user may not read it");
}

TEST_F(TourPages, EachTourHasAHostOfItsOwnAndFindsItAgain) {
    auto open = [this](const char* name) {
        EventManager::onResetTour();
        TourState::SetTour(Address::OfTour("file://" + (folder / name / "").string()));
        return SimpleTcpServer::GetLocalUrl("info/a%20page.html");
    };
    WriteFile(folder / "other/info/a page.html", "other");
    std::string first = open("Tour #1, 50%25?"), other = open("other");
    EXPECT_NE(GetMainAddress(first), GetMainAddress(other));
    EXPECT_EQ(Await(Http::Get(At(first))).status, 503) << "it would get the other tour's page";
    Http::KeepToThisMachine(true);
    EXPECT_EQ(Await(Http::Get(At(other))).body, "other");
    Http::KeepToThisMachine(false);
    EXPECT_EQ(open("Tour #1, 50%25?"), first);
}

TEST_F(TourPages, AndNothingElse) {
    std::string base = SimpleTcpServer::GetLocalUrl(""), page = base + "info/a%20page.html";
    for (auto path : {"..%2fsecret.txt", "%252e%252e/secret.txt", "link.txt", "info", "info/a%20page.html%00.txt"})
        EXPECT_EQ(Await(Http::Get(At(base + path))).status, 404) << path;
    EXPECT_EQ(Await(Http::Get(At(base + (folder / "secret.txt").string()))).status, 404);
    EXPECT_EQ(Await(Http::Get(At(base.substr(0, base.size() - 2) + "x/info/a%20page.html"))).status, 403);
    EXPECT_EQ(Await(Http::Send({.address = At(page), .method = "POST"})).status, 405);
    EXPECT_EQ(Await(Http::Send({.address = At(page), .headers = {{"Service-Worker", "script"}}})).status, 403);
    EventManager::onResetTour();
    EXPECT_EQ(Await(Http::Get(At(page))).status, 503);
}
