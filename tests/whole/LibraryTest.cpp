#include "engine/graphics/Image.h"
#include "support/Archives.h"
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace lumora {
namespace {

const std::vector<std::string> intoTheMenu{
    "--set", "skipSplashInEditor", "--set", "AppSettings.startWithSampleTour=false", "--report", "report.jsonl"};

/// A tour with one node, red all around, and this many more files.
std::vector<ArchivedFile> RedTour(const std::string& title, int moreFiles = 0) {
    Image red(8, 8);
    for (size_t at = 0; at < red.pixels.size(); at += 4) red.pixels[at] = red.pixels[at + 3] = 255;
    std::string faces;
    for (int face = 0; face < 6; face++) faces += fmt::format(" tile{}url='face.png'", face);
    std::vector<ArchivedFile> files{
        {"pano.xml",
         fmt::format("<tour title='{}'><panorama id='a'><input tilesize='8'{}/></panorama></tour>", title, faces)},
        {"face.png", EncodePng(red)}};
    for (int i = 0; i < moreFiles; i++) files.push_back({fmt::format("more/{:05}", i), title});
    return files;
}

TEST(Library, APackageIsInstalledStarredAndOpenedAndAllOfThatOutlastsARestart) {
    Program program;
    program.OpenScreen();
    constexpr glm::ivec2 favourites{320, 56}, stored{465, 56}, seen{585, 56}, picture{199, 200}, star{307, 308};
    constexpr glm::ivec3 red{255, 0, 0}, white{255}, ink{16, 39, 46}, rise{31, 61, 70}, sun{255, 203, 71};
    // Opens a section; the open one has a plate. Clicks don't count until the splash is over.
    auto open = [&](glm::ivec2 section) {
        return program.WaitUntil([&] {
            return program.Click(section) && program.Act("mousemove 5 700 sleep 0.3") &&
                   program.Pixel(section.x, 36) == rise;
        });
    };

    program.Start(intoTheMenu);
    ASSERT_TRUE(program.Shows({200, 36}, rise)) << program.Said();
    WriteFile(program.folder / "data/lumora/Lumora/Packages/red.zip", ZipOf(RedTour("Red")));
    ASSERT_TRUE(open(stored) && program.Shows(picture, red));
    ASSERT_TRUE(program.Shows({640, 362}, {10, 26, 31})) << "the notice of the unpacking goes";
    ASSERT_TRUE(program.Click(star) && program.Shows(star, sun) && program.Act("mousemove 5 700") &&
                program.Shows(star, white));
    ASSERT_TRUE(program.Click(picture) && program.WaitFor("tour", {{"title", "Red"}}) && program.WaitFor("node"));
    ASSERT_EQ(program.End(), 0) << program.Said();

    program.Start(intoTheMenu);
    for (glm::ivec2 section : {seen, favourites})
        EXPECT_TRUE(open(section) && program.Shows(picture, red) && program.Shows(star, white) &&
                    program.Shows({640, 200}, ink));
    EXPECT_EQ(program.End(), 0);
}

TEST(Library, APlayerThatIsKilledWhileItInstallsLeavesTheOldTourOrTheNewOne) {
    constexpr int files = 4000;
    Program program;
    program.OpenScreen(320, 180);
    Path content = program.folder / "data/lumora/Lumora", tour = content / "Tours/red",
         staged = content / "Tours/red.part";
    // "none", or the title that all files have.
    auto installed = [&]() -> std::string {
        if (!exists(tour)) return "none";
        std::string title = ReadFile(tour / "more/00000").value_or("?");
        auto same = std::ranges::count_if(FilesBelow(tour), [&](auto& file) { return file.ends_with("=" + title); });
        return same == files && exists(tour / "pano.xml") ? title : "half of one";
    };

    std::string before = "none";
    for (std::string title : {"First", "The second"}) {
        WriteFile(content / "Packages/red.zip", ZipOf(RedTour(title, files)));
        for (std::string reached : {"more/00000", "more/02000", "pano2vr-package.json"}) {
            if (installed() == title) break;
            program.Start(intoTheMenu);
            auto done = [&] { return ReadFile(tour / "more/00000") == title; };
            ASSERT_TRUE(program.WaitUntil([&] { return exists(staged / reached) || done(); })) << program.Said();
            program.Kill();
            EXPECT_TRUE(installed() == before || installed() == title) << installed() << " at " << reached;
        }
        program.Start(intoTheMenu);
        EXPECT_TRUE(program.WaitUntil([&] { return !exists(staged) && installed() == title; }));
        program.Kill();
        before = title;
    }
}

TEST(Library, AnEditionBeginsWithItsPackageAsSoonAsThatIsInstalledOrRenewed) {
    Program program;
    program.AddEdition("museum", R"({"basedOn": "lumora", "AppSettings": {"startWithSampleTour": false,
        "autoStart": true, "autoStartAddress": "Tours/red/pano.xml", "menuEnabled": false}})");
    for (std::string title : {"First", "The second"}) {
        WriteFile(program.folder / "data/lumora/Lumora/Packages/red.zip", ZipOf(RedTour(title, 4000)));
        EXPECT_EQ(program.Complete({"--edition", "museum", "--offscreen", "--report", "report.jsonl"}), 0)
            << program.Said();
        EXPECT_TRUE(program.WaitFor("tour", {{"title", title}}));
        for (auto& event : program.Events()) EXPECT_NE(event["event"], "mistake") << event;
    }
}

} // namespace
} // namespace lumora
