#include "engine/net/Address.h"

#include "support/OwnNetwork.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <thread>

namespace lumora {

namespace {

struct AddressTest : testing::Test {
    AddressTest() {
        Address::rules = {
            .folderBehind = [this](std::string_view scheme) { return scheme == "storage" ? Disk("tours/") : ""; },
            .openFolders = [this] { return std::vector{(folder / "tours/").string()}; },
            .mayLeave = [](std::string_view address) { return address.find("Ada") == address.npos; }};
        for (const char* file : {"private/a.txt", "tours/one/pano.xml", "tours/one/Media/Größe 1.JPG",
                                 "tours/one/Media/100%#1.jpg", "tours/two/pano.xml", "tours/two/b.jpg"})
            WriteFile(folder / file, file);
    }
    ~AddressTest() override { Address::rules = before; }
    std::string Disk(std::string_view path) const { return "file://" + (folder / path).string(); }
    std::string Read(const Address& address) const {
        std::string content = ReadFile(address.File()).value_or("");
        return content.substr(content.rfind('/') + 1);
    }

    const Address::Rules before = Address::rules;
    TemporaryFolder folder;
    Address tour = Address::OfTour(Disk("tours/one/pano.xml")).AnsweredBy("");
};

} // namespace

TEST_F(AddressTest, OnePlaceOnTheWebHasOneText) {
    Address web = Address::OfTour("HTTP://Tours.example:80/Lake/pano.xml").AnsweredBy("11.0.0.1");
    EXPECT_EQ(web.Text(), "http://tours.example/Lake/pano.xml");
    EXPECT_EQ(web.Folder().Text(), "http://tours.example/Lake/");
    const std::pair<const char*, const char*> cases[] = {
        {"a.jpg", "http://tours.example/Lake/a.jpg"},
        {"./media\\a%20b.jpg", "http://tours.example/Lake/media/a%20b.jpg"},
        {"/a.jpg", "http://tours.example/Lake/a.jpg"},
        {"x/../../b/./c.jpg", "http://tours.example/b/c.jpg"},
        {"../../../../c.jpg", "http://tours.example/c.jpg"},
        {"p.html?back=../x\\y#/../z", "http://tours.example/Lake/p.html?back=../x\\y#/../z"},
        {"//CDN.example/A.jpg", "https://cdn.example/A.jpg"},
        {"https://Anna:Pa@CDN.example:443", "https://Anna:Pa@cdn.example/"},
        {"https://cdn.example:8443/a/..", "https://cdn.example:8443/"},
        {"mailto:a@b.example", "mailto:a@b.example"},
        {"tel:+4930123456", "tel:+4930123456"},
        {"javascript:go()", "javascript:go()"},
        {"https://leak.example/?name=Ada", ""},
        {"leak?name=Ada", ""},
        {"file:///etc/passwd", ""},
        {"FILE:///etc/passwd", ""},
        {"", ""},
    };
    for (auto& [written, text] : cases) EXPECT_EQ(web.Named(written).Text(), text) << written;
    EXPECT_EQ(web.Named("media/a.XML?x=b.jpg").Ending(), "xml");
    EXPECT_EQ(web.Named("a.jpg?x=/y").Name(), "a.jpg?x=/y");
}

TEST_F(AddressTest, ATourOnTheDiskFindsItsFilesInEverySpellingAndNoOthers) {
    const std::pair<std::string, const char*> cases[] = {
        {"Media/Größe 1.JPG", "Größe 1.JPG"},
        {"./media//gr\u00F6\u00DFe%201.jpg?v=2#top", "Größe 1.JPG"},
        {"/MEDIA\\Gro\u0308\u00DFe 1.jpg", "Größe 1.JPG"},
        {"Media/100%#1.jpg", "100%#1.jpg"},
        {"x/../Media/100%25%231.jpg", "100%#1.jpg"},
        {Disk("tours/one/pano.xml"), "pano.xml"},
        {"../two/b.jpg", "b.jpg"},
        {"storage://two/b.jpg", "b.jpg"},
        {"none.jpg", ""},
    };
    for (auto& [written, name] : cases) EXPECT_EQ(Read(tour.Named(written)), name) << written;
    for (std::string refused : {"../../private/a.txt", "..\\..\\private\\a.txt", "%2e%2e/%2e%2e/private/a.txt",
                                "Media/..%2F..%2F..%2Fprivate/a.txt", "storage://../private/a.txt", "pano.xml%00.jpg",
                                "/../../private/a.txt", "file:///etc/passwd", "../..?", "%2e%2e#/a"})
        EXPECT_FALSE(tour.Named(refused)) << refused;
    EXPECT_FALSE(tour.Named(Disk("private/a.txt")));

    EXPECT_EQ(tour.Named("./Media//b.jpg").Text(), Disk("tours/one/Media/b.jpg"));
    EXPECT_EQ(tour.Named("p.html?to=http://a.example/").Text(), Disk("tours/one/p.html?to=http://a.example/"));
    EXPECT_EQ(tour.Named("Media/100%#1.jpg").Ending(), "jpg");
    EXPECT_EQ(tour.Named("p.html?x=1#a.b").Ending(), "html");
}

TEST_F(AddressTest, NoLinkInATourLeadsOutOfIt) {
    Path one = folder / "tours/one";
    std::filesystem::create_symlink(folder / "private/a.txt", one / "Media/out.txt");
    std::filesystem::create_directory_symlink(folder / "private", one / "out");
    std::filesystem::create_symlink("../pano.xml", one / "Media/in.xml");
    for (const char* path : {"out/a.txt", "Media/out.txt", "media/OUT.txt", "Media/%6Fut.txt", "OUT/A.TXT"})
        EXPECT_EQ(Read(tour.Named(path)), "") << path;
    EXPECT_EQ(Read(tour.Named("Media/in.xml")), "pano.xml");
    EXPECT_EQ(Read(Address::OfTour(Disk("Tours/ONE/pano.xml")).AnsweredBy("").Named("out/a.txt")), "");

    // The user may keep a tour elsewhere, and reads all files.
    std::filesystem::create_directory_symlink(one, folder / "tours/linked");
    Address linked = Address::OfTour(Disk("tours/linked/pano.xml")).AnsweredBy("");
    EXPECT_EQ(Read(linked.Named("pano.xml")), "pano.xml");
    EXPECT_EQ(Read(linked.Named("out/a.txt")), "");
    EXPECT_EQ(Read(Address::OfProgram(Disk("tours/one/out/a.txt"))), "a.txt");
}

TEST_F(AddressTest, AFileThatIsMovedAwayMeanwhileIsNotTakenForALinkThatLeadsOut) {
    Path file = folder / "tours/two/b.jpg", away = folder / "tours/two/away.jpg";
    std::jthread mover([&](std::stop_token stop) {
        for (std::error_code ignored; !stop.stop_requested(); rename(away, file, ignored)) rename(file, away, ignored);
    });
    Address moving = Address::OfTour(Disk("tours/two/pano.xml")).AnsweredBy("").Named("b.jpg");
    bool refused = false;
    for (int i = 0; i < 500 && !refused; i++) refused = moving.File().empty();
    EXPECT_FALSE(refused);
}

TEST_F(AddressTest, ATourFromTheInternetKeepsItsLimitsInAllThatItNames) {
    const std::vector<const char*> home = {"127.0.0.1",       "10.1.2.3",   "172.31.0.1",   "192.168.0.1",
                                           "169.254.169.254", "0.0.0.0",    "100.64.0.1",   "::1",
                                           "fe80::1",         "fd00::1",    "localhost",    "::ffff:10.1.2.3",
                                           "127.1",           "0x7f000001", "017700000001", "LocalHost.",
                                           "a.localhost",     "[::1]",      "%6cocalhost",  "\u2460\u2461\u2466.0.0.1"};
    Address opened = Address::OfTour("http://tours.example/pano.xml");
    Address stranger = opened.AnsweredBy("11.0.0.1"), school = opened.AnsweredBy("192.168.0.9");
    for (auto& asker : {stranger, stranger.Named("a/b.xml").Named("http://cdn.example/c.xml"), Address(),
                        opened.Named("http://cdn.example/"), opened.AnsweredBy("tours.example"), opened.AnsweredBy("")})
        for (const char* machine : home) EXPECT_FALSE(asker.Reach().Allows(machine)) << machine;
    for (const char* machine : home) {
        EXPECT_FALSE(school.Reach().Allows(machine)) << machine;
        EXPECT_TRUE(opened.AnsweredBy(machine).Reach().Allows(machine)) << machine;
        EXPECT_TRUE(opened.Reach().Allows(machine) && tour.Reach().Allows(machine)) << machine;
        EXPECT_TRUE(Address::OfProgram("http://a.example/").Reach().Allows(machine)) << machine;
    }
    EXPECT_TRUE(school.Named("http://cdn.example/").Reach().Allows("192.168.0.9"));
    for (auto [own, other] : {std::pair("127.0.0.1", "::1"), {"::1", "localhost"}})
        EXPECT_TRUE(opened.AnsweredBy(own).Reach().Allows(other)) << "both are this machine";
    for (const char* machine : {"11.0.0.1", "172.32.0.1", "2600::1", "tours.example", "10.example"})
        EXPECT_TRUE(stranger.Reach().Allows(machine) && school.Reach().Allows(machine)) << machine;
    // All tours from the internet may ask the same, and share what they fetch.
    EXPECT_EQ(stranger, opened.AnsweredBy("12.0.0.1"));
    EXPECT_NE(stranger, school);

    for (auto& reach : {stranger.Reach(), school.Reach(), tour.Reach(), TourReach::OfProgram(), TourReach(),
                        TourReach::OfOtherDevice()})
        EXPECT_EQ(TourReach::FromText(reach.Text()), reach) << reach.Text();
}

TEST_F(AddressTest, AHomeStaysOneUnderThePublicAddressThatServersSee) {
    OwnNetwork network;
    if (!network.own) GTEST_SKIP() << "this machine lets nobody have a network of his own";
    network.Add("11.0.0.1");
    EXPECT_TRUE(TourReach().Allows("11.0.0.9"));
    network.AddOwn("11.0.0.9");
    for (const char* near : {"11.0.0.9", "11.0.0.10", "::ffff:11.0.0.9"})
        EXPECT_FALSE(TourReach().Allows(near)) << near;
    for (const char* far : {"11.0.0.1", "11.0.0.16", "2600::1"}) EXPECT_TRUE(TourReach().Allows(far)) << far;
    // Another house's server, opened from within.
    EXPECT_TRUE(TourReach::From("11.0.0.10").Allows("11.0.0.10"));
}

TEST_F(AddressTest, AnotherDeviceNamesNoServersOfThisMachine) {
    Address named = Address::OfOtherDevice("http://tours.example/pano.xml");
    for (const char* own : {"127.0.0.1", "127.9.9.9", "::1", "0.0.0.0", "::", "::ffff:127.0.0.1", "localhost", "127.1"})
        EXPECT_FALSE(named.Reach().Allows(own)) << own;
    for (const char* other : {"192.168.0.1", "fd00::1", "11.0.0.1", "tours.example", "100.64.0.1"})
        EXPECT_TRUE(named.Reach().Allows(other)) << other;
    EXPECT_EQ(named.AnsweredBy("192.168.0.1"), Address::OfTour(named.Text()).AnsweredBy("192.168.0.1"));
    EXPECT_EQ(named.Named("http://cdn.example/").Reach(), TourReach());
    EXPECT_EQ(named.Reach().AnsweredBy("11.0.0.1"), TourReach());
}

TEST_F(AddressTest, ANameThatIsNoTextIsNobodys) { EXPECT_TRUE(TourReach().Allows("a.%C3")); }

} // namespace lumora
