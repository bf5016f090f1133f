#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "support/TemporaryFolder.h"

#include <fmt/format.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include <sys/wait.h>

namespace lumora {

namespace {

/// Runs the program itself, without a display, for a user who has never run it.
struct CommandLineTest : testing::Test {
    int Play(std::string_view words) {
        std::string command = fmt::format("cd '{0}' && env -u DISPLAY -u WAYLAND_DISPLAY -u DBUS_SESSION_BUS_ADDRESS "
                                          "HOME='{0}' XDG_DATA_HOME='{0}/data' XDG_CONFIG_HOME='{0}/config' "
                                          "'{1}' --size 320x180 {2} >said 2>&1",
                                          folder.Get().string(), LUMORA_PROGRAM, words);
        int status = std::system(command.c_str());
        said = Trim(ReadFile(folder / "said").value_or(""));
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    std::string LastLine() const { return Split(said, "\n").back(); }
    /// "tour", "node a", "error", "done".
    std::string Events(const Path& report) const {
        std::vector<std::string> events;
        for (auto& line : Split(Trim(ReadFile(folder / report).value_or("")), "\n")) {
            Json event = ParseJson(line).value_or(Json::object());
            events.emplace_back(Trim(event.value("event", "?") + " " + event.value("node", "")));
        }
        return Join(events, ", ");
    }
    void WriteFace(const Path& file, uint8_t light) {
        Image face(8, 8);
        for (size_t i = 0; i < face.pixels.size(); i++) face.pixels[i] = i % 4 == 3 ? 255 : light;
        WriteFile(folder / file, EncodePng(face));
    }

    TemporaryFolder folder;
    std::string said;
};

TEST_F(CommandLineTest, WithoutADisplayItWalksThroughTheSampleTour) {
    ASSERT_EQ(Play(""), 0) << said;
    EXPECT_EQ(said, "There is no display: the player walks through the tour by itself.\n"
                    "8 nodes were shown. Pictures are in pictures.");
    EXPECT_EQ(Events("pictures/report.jsonl"), "tour, node node1, node node2, node node3, node node4, node node5, "
                                               "node node6, node node7, node node8, done");
    EXPECT_EQ(ReadImageSize(ReadFile(folder / "pictures/node8.png").value()), glm::ivec2(320, 180));
}

TEST_F(CommandLineTest, WhatWasNotShownFailsTheRunAndIsTheLastLine) {
    auto node = [](const char* id, const char* front, const char* others) {
        std::string faces = fmt::format("tile0url='{}'", front);
        for (int face = 1; face < 6; face++) faces += fmt::format(" tile{}url='{}'", face, others);
        return fmt::format("<panorama id='{}'><input tilesize='8' {}/></panorama>", id, faces);
    };
    WriteFace("t/light.png", 200);
    WriteFace("t/dark.png", 0);
    WriteFile(folder / "t/pano.xml", "<tour start='good'>" + node("good", "light.png", "light.png") +
                                         node("holes", "light.png", "gone.png") + node("dark", "dark.png", "dark.png") +
                                         "</tour>");
    const std::pair<const char*, const char*> cases[] = {
        {"t --visit holes", "lumora: holes: 5 of 6 tiles are missing"},
        {"t --visit dark --pictures p --size 1280x720", "lumora: dark: its picture is black"},
        {"t --visit nowhere,good --report r", "lumora: nowhere: The tour has no node"},
        {"t --visit good --pictures t/pano.xml", "lumora: good: its picture was not kept"},
        {"t/light.xml", "lumora: there is nothing at"},
        {"t --size 0x0", "lumora: --size takes"},
        {"t --edition none", "edition.json"},
    };
    for (auto [words, last] : cases) {
        EXPECT_GT(Play(words), 0) << words;
        EXPECT_NE(LastLine().find(last), std::string::npos) << said;
    }
    EXPECT_EQ(Events("r"), "tour, node good, error, done");
}

} // namespace
} // namespace lumora
