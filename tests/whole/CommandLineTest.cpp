/*
 * Runs the player with command lines on small tours written into a temporary place, and checks
 * what it leaves behind: exit code, last words, report, pictures and logs. Tests build tours from
 * Node and WriteFace, run them to their end with Play or Complete, and read the report through
 * Told as one line of events. Where loading over the network matters, a local web server hands out
 * the tour.
 */
#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "foundation/storage/LogFile.h"
#include "support/WebServer.h"
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace lumora {

namespace {

// Deriving from Program gives each test a program and folder of its own, as the test library makes
// a new fixture for each.
struct CommandLineTest : testing::Test, Program {
    // Words are split at single spaces, so no argument can hold one. Trim removes the space that
    // is left at the end when words is empty, which would otherwise become an empty argument. A
    // case that names its own --size gives it a second time, after this one.
    int Play(const std::string& words) { return Complete(Split(Trim("--size 320x180 " + words), " ")); }
    std::string LastLine() const { return Split(Said(), "\n").back(); }
    /// The events in the report, such as "tour", "node a", "error", "done".
    std::string Told(const Path& report = "report.jsonl") const {
        std::vector<std::string> events;
        // An event without a node yields "tour " with a space at its end, which Trim removes.
        for (Json& event : Events(report))
            events.emplace_back(Trim(event.value("event", "?") + " " + event.value("node", "")));
        return Join(events, ", ");
    }
    // Tile 0 gets the front picture and tiles 1 to 5 the other one, so a single missing file in
    // others makes five holes. What is in more goes inside the panorama, behind its input.
    static std::string Node(const char* id, const char* front, const char* others, const char* more = "") {
        std::string faces = fmt::format("tile0url='{}'", front);
        for (int face = 1; face < 6; face++) faces += fmt::format(" tile{}url='{}'", face, others);
        return fmt::format("<panorama id='{}'><input tilesize='8' {}/>{}</panorama>", id, faces, more);
    }
    void WriteFace(const Path& file, uint8_t light) {
        Image face(8, 8);
        // Pixels are four bytes, so indices 3, 7, 11 and so on are alpha and stay opaque; the
        // other three get the same value, which makes a grey. The 8 by 8 size matches the tilesize
        // that Node writes.
        for (size_t i = 0; i < face.pixels.size(); i++) face.pixels[i] = i % 4 == 3 ? 255 : light;
        WriteFile(folder / file, EncodePng(face));
    }
};

TEST_F(CommandLineTest, WithoutADisplayItWalksThroughTheSampleTour) {
    environment = {"DISPLAY="}; // as containers hand on what isn't set
    ASSERT_EQ(Play(""), 0) << Said();
    EXPECT_EQ(Said(), "There is no display: the player walks through the tour by itself.\n"
                      "8 nodes were shown. Pictures are in pictures.");
    EXPECT_EQ(Told("pictures/report.jsonl"), "tour, node node1, node node2, node node3, node node4, node node5, "
                                             "node node6, node node7, node node8, done");
    // The pictures have the size that Play asks for; a missing file makes value() throw, which
    // fails the test.
    EXPECT_EQ(ReadImageSize(ReadFile(folder / "pictures/node8.png").value()), glm::ivec2(320, 180));
}

TEST_F(CommandLineTest, TheWindowFitsASmallScreen) {
    OpenScreen(640, 480);
    WriteFace("t/light.png", 200);
    WriteFile(folder / "t/pano.xml", "<tour>" + Node("a", "light.png", "light.png") + "</tour>");
    // Complete is called directly because Play would set a size. The width limits the window here:
    // 640 * 9 / 16 = 360, which is less than the screen's 480.
    ASSERT_EQ(Complete({"t", "--visit", "a", "--pictures", "p"}), 0) << Said();
    EXPECT_EQ(ReadImageSize(ReadFile(folder / "p/a.png").value()), glm::ivec2(640, 360));
}

TEST_F(CommandLineTest, WhatWasNotShownFailsTheRunAndIsTheLastLine) {
    WriteFace("t/light.png", 200);
    WriteFace("t/dark.png", 0);
    // One good place stands beside three with different faults: five missing tiles, a black
    // picture, and an input without tiles. The start is good, so each fault shows up just when its
    // node is visited.
    WriteFile(folder / "t/pano.xml", "<tour start='good'>" + Node("good", "light.png", "light.png") +
                                         Node("holes", "light.png", "gone.png") + Node("dark", "dark.png", "dark.png") +
                                         "<panorama id='bare'><input/></panorama></tour>");
    WriteFile(folder / "b/pano.xml", "<tour><panorama id='bare'><input/></panorama></tour>");
    // Pairs of a command line and a part of the last line it must print. They share one folder and
    // run in order, and the reports r and b/r are read after the loop. Giving t/pano.xml as the
    // pictures folder makes keeping fail, since it is a file.
    const std::pair<const char*, const char*> cases[] = {
        {"t --visit holes", "lumora: holes: 5 of 6 tiles are missing"},
        {"t --visit dark --pictures p --size 1280x720", "lumora: dark: its picture is black"},
        {"t --visit bare", "lumora: bare: "},
        {"b --pictures p --report b/r", "lumora: Its pictures are of a kind"},
        {"t --visit nowhere,good --report r", "lumora: nowhere: The tour has no node"},
        {"t --visit good --pictures t/pano.xml", "lumora: good: its picture was not kept"},
        {"t/light.xml", "lumora: there is nothing at"},
        {"t --size 0x0", "lumora: --size takes"},
        {"t --edition none", "lumora: There is no edition \"none\""},
    };
    for (auto [words, last] : cases) {
        // Greater than zero, so a negative result doesn't pass for an ordinary failure.
        EXPECT_GT(Play(words), 0) << words;
        EXPECT_NE(LastLine().find(last), std::string::npos) << Said();
    }
    // The unknown node comes first in --visit, yet the good one is still shown and the error
    // follows it.
    EXPECT_EQ(Told("r"), "tour, node good, error, done");
    EXPECT_EQ(Told("b/r"), "tour, error, done") << "one fault is one problem";
    // Reads the file anew at each call, because another run follows between the checks. A missing
    // log counts as empty and fails the searches.
    auto log = [&] { return ReadFile(folder / "data/lumora/log.txt").value_or(""); };
    EXPECT_NE(log().find("There is no edition"), std::string::npos) << log();

    // A misspelt setting doesn't stop the run: it ends with 0, and the log suggests the nearest
    // name.
    AddEdition("odd", R"({"basedOn": "lumora", "AppSettings": {"appNam": "Odd"}})");
    EXPECT_EQ(Play("t --visit good --edition odd"), 0) << Said();
    EXPECT_NE(log().find("AppSettings.appNam is unknown: is appName meant?"), std::string::npos) << log();
}

TEST_F(CommandLineTest, AWalkOpensWhatMarksShowAndFollowsNodesThatLeadOn) {
    WriteFace("t/light.png", 200);
    // Two marks share the id "note" to test how their pictures are named. The pan "left" is no
    // number and causes the mistake that leads the report, even before "tour".
    const char* marks = "<hotspots><hotspot id='note' pan='90' description='Words'/>"
                        "<hotspot id='on' url='{a_b}'/><hotspot id='lost' pan='left'/>"
                        "<hotspot id='note' pan='-90' description='More words'/></hotspots>";
    // The tag hides the marks of this node at first. The report has a single "opened" for the two
    // of them.
    const char* waiting =
        "<userdata tags='hidehotspots'/><hotspots><hotspot id='late' description='Shown by a script'/>"
        "<hotspot id='off_hidden' description='Hidden in any place'/></hotspots>";
    // The start script of c goes straight to a_b, so the report has a second "node a_b" and a note
    // instead of "node c".
    const char* leadsOn =
        "<userdata title='On'><custompropertyvalue variablename='lumo_n_onstart' value='goto(a_b)'/></userdata>";
    WriteFile(folder / "t/pano.xml", "<tour start='a/b'>" + Node("a/b", "light.png", "light.png", marks) +
                                         Node("a_b", "light.png", "light.png", waiting) +
                                         Node("c", "light.png", "light.png", leadsOn) + "</tour>");
    ASSERT_EQ(Play("t --open --pictures p --report report.jsonl"), 0) << Said();
    EXPECT_EQ(Told(), "mistake, tour, node a/b, opened a/b, opened a/b, node a_b, opened a_b, node a_b, note, done");
    // Counted from 0, event 3 is the first "opened", after the mistake, the tour and its first
    // node. The whole text is compared, so the order of the keys counts as well.
    EXPECT_EQ(WriteJson(Events()[3]),
              R"({"event":"opened","node":"a/b","hotspot":"note","kind":"description","shown":true})");
    EXPECT_EQ(Events()[8]["text"], "c leads on to a_b");
    // The ids a/b and a_b both become a_b in a file name, and the two marks called "note" clash in
    // the same way. The suffix -2 keeps one picture from overwriting another.
    for (auto* picture : {"p/a_b.png", "p/a_b-2.png", "p/a_b.note.png", "p/a_b.note-2.png"})
        EXPECT_TRUE(ReadFile(folder / picture)) << picture;
}

TEST_F(CommandLineTest, AWalkPressesThePartOfASkinsMarkThatShowsMore) {
    WriteFace("t/light.png", 200);
    WriteFile(folder / "t/pano.xml",
              "<tour>" + Node("a", "light.png", "light.png", "<hotspots><hotspot id='m' skinid='ht'/></hotspots>") +
                  "</tour>");
    auto element = [](const char* id, const char* type, bool visible, const char* more = "") {
        // The format {:d} writes the flag as 1 or 0 rather than as true or false.
        return fmt::format("<element><id>{}</id><type>{}</type><visible>{:d}</visible><alpha>1</alpha>"
                           "<width>90</width><height>90</height>{}</element>",
                           id, type, visible, more);
    };
    // The click belongs to this disc inside the mark, not to the mark itself. A walk that pressed
    // just the outer element would find no action.
    std::string disc = element("disc", "container", true,
                               "<action><source>click</source><type>togglevisible</type>"
                               "<actiontarget>panel</actiontarget></action>");
    // The panel starts hidden, so "shown":true in the report means that the press on the disc has
    // reached it.
    WriteFile(folder / "t/skin.xml", "<skin><version>5</version><elements>" + element("panel", "rectangle", false) +
                                         element("ht", "hotspot", true, disc.c_str()) + "</elements></skin>");
    ASSERT_EQ(Play("t --open --report report.jsonl"), 0) << Said();
    EXPECT_NE(ReadFile(folder / "report.jsonl")
                  .value()
                  .find(R"({"event":"opened","node":"a","hotspot":"m","kind":"skin","shown":true})"),
              std::string::npos);
}

TEST_F(CommandLineTest, APictureShowsItsPlaceWholeAndWithoutTheMessagesOfOthers) {
    WriteFace("t/light.png", 200);
    WriteFace("t/dark.png", 0);
    const char* lost = "<hotspots><hotspot id='m' url='gone.glb'/></hotspots>";
    // The tiles of this place are black and its image comes late. A picture taken too early would
    // therefore be dark in the middle.
    const char* pinned = "<media><image id='p' fov='120' width='9' height='9'><source url='slow.png'/></image></media>";
    WriteFile(folder / "t/pano.xml",
              "<tour start='good'>" + Node("good", "light.png", "light.png") +
                  "<panorama id='bare'><input/></panorama>" + Node("noted", "light.png", "light.png", lost) +
                  Node("after", "light.png", "light.png") + Node("pinned", "dark.png", "dark.png", pinned) + "</tour>");
    WebServer server;
    server.ServeFolder(folder / "t");
    server.Serve("/slow.png", {.body = ReadFile(folder / "t/light.png").value(), .delay = 2});
    // The bare place makes the run fail, but the other four must still have their pictures.
    EXPECT_GT(Play("--pictures p " + server.Address("/pano.xml")), 0) << "one place is bare";
    for (auto* node : {"good", "noted", "after", "pinned"}) {
        Image picture = DecodeImage(ReadFile(folder / "p" / (std::string(node) + ".png")).value());
        // Half of the bytes lead to the start of the middle row, and width * 2 bytes are half a
        // row of four-byte pixels. At 320x180 that is 115200 + 640, the red of pixel (160, 90).
        // Light tiles have 200 there and black ones 0, so 150 tells them apart.
        EXPECT_GT(picture.pixels[picture.pixels.size() / 2 + size_t(picture.width) * 2], 150) << node;
    }
}

TEST_F(CommandLineTest, ASecondPlayerHasALogOfItsOwnAndMistakesReachIt) {
    WriteFace("t/light.png", 200);
    WriteFile(folder / "t/pano.xml",
              "<tour>" + Node("a", "light.png", "light.png", "<hotspots><hotspot id='h' pan='left'/></hotspots>") +
                  "</tour>");
    {
        WriteFile(folder / "data/lumora/log.txt", "");
        // Plays the part of a first player and must live until Play returns, hence the block
        // around both. The loop below waits until its text is in the file, so the second player
        // finds the log in use.
        LogFile first(folder / "data/lumora/log.txt", "first");
        while (ReadFile(folder / "data/lumora/log.txt") != "first") std::this_thread::yield();
        ASSERT_EQ(Play("t --set AppSettings.usePublicLog"), 0) << Said();
    }
    // The second player has neither added to the first log nor emptied it.
    EXPECT_EQ(ReadFile(folder / "data/lumora/log.txt"), "first");
    EXPECT_NE(ReadFile(folder / "data/lumora/log-2.txt").value().find("is no number"), std::string::npos);
    std::string forAuthor;
    // The search covers the whole folder, so the test doesn't depend on where this log lies. If
    // there is none, forAuthor stays empty and both checks fail.
    for (auto& entry : std::filesystem::recursive_directory_iterator(folder.Get()))
        if (entry.path().filename() == "applog.txt") forAuthor = ReadFile(entry).value();
    EXPECT_NE(forAuthor.find("/t/pano.xml] [No Node] "), std::string::npos) << forAuthor;
    EXPECT_NE(forAuthor.find("is no number"), std::string::npos);
}

TEST_F(CommandLineTest, AnEditionInheritsNothingFromAnother) {
    WebServer server;
    server.ServeFolder(folder / "t");
    WriteFace("t/light.png", 200);
    for (std::string name : {"first", "second"}) {
        WriteFile(folder / "t" / (name + ".xml"), "<tour>" + Node(name.c_str(), "light.png", "light.png") + "</tour>");
        // TOUR is a placeholder for the address of the tour named like the edition. Replace is
        // used as the many braces of the JSON would have to be doubled for fmt.
        AddEdition(
            name,
            Replace(
                R"({"AppSettings": {"startWithSampleTour": true}, "PreferencesOverride": {"overrideCustomPreferences":
                       [{"preferenceName": "sAutoStartAddress", "preferenceValue": "TOUR", "overrideNumber": 1}]}})",
                "TOUR", server.Address("/" + name + ".xml")));
    }
    // The third run only has what the first one has stored.
    for (std::string name : {"first", "second", "first"}) {
        ASSERT_EQ(Play("--report report.jsonl --edition " + name), 0) << Said();
        // The node has the name of its edition, so an address left over from the other edition
        // would show here.
        EXPECT_EQ(Told(), "tour, node " + name + ", done");
    }
}

TEST_F(CommandLineTest, ASignalEndsItInOrder) {
    WebServer server;
    server.Hang("/face.png");
    // Both the tour's text and its tiles come from this server, but the face is left hanging. So
    // "tour" is reported while the node is still loading.
    server.Serve("/pano.xml", {"<tour>" + Node("a", "face.png", "face.png") + "</tour>"});
    Start({"--report", "report.jsonl", server.Address("/pano.xml")});
    ASSERT_TRUE(WaitFor("tour")) << Said();
    // Ending before the place was shown counts as a failure, but the report is still completed
    // with "done".
    EXPECT_EQ(End(), 1);
    EXPECT_EQ(Told(), "tour, error, done");
}

} // namespace
} // namespace lumora
