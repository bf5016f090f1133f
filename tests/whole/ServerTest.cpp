/*
 * Checks whom the program talks to by preloading a library that writes its network calls to a
 * file, which the tests then search. Witnessed prepares that library, the record and a screen, so
 * a test adds settings and calls Start. One test runs the program as it comes and expects nothing
 * beyond its local search; the other gives it an edition's server, goes through the consent
 * dialog, and then starts it again with that server gone.
 */
#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "support/EditionServer.h"
#include "whole/Program.h"

#include <gtest/gtest.h>

#include <chrono>
#include <optional>

namespace lumora {
namespace {

/// A program whose network traffic is recorded.
struct Witnessed : Program {
    Witnessed() {
        // LD_PRELOAD takes no path with a space in it, which this checkout's may have.
        Path witness = folder / "witness.so";
        std::filesystem::create_symlink(LUMORA_NETWORK_WITNESS, witness);
        // This replaces the whole list, so tests add their own variables afterwards. Start hands
        // them to env, which sets them for the program, so the commands before it run without the
        // library.
        environment = {"LD_PRELOAD=" + witness.string(), "NETWORK_WITNESS=" + (folder / "witness.txt").string()};
        OpenScreen();
    }
    std::string Spoken() const { return ReadFile(folder / "witness.txt").value_or(""); }
};

const std::vector<std::string> quickly{"--set", "skipSplashInEditor", "--report", "report.jsonl"};
/// Avoids stations of other tests in the same network.
const std::vector<std::string> withoutStation{"--set", "AppSettings.projectCode=Nobody's"};
const std::vector<std::string> intoTheMenu{"--set", "AppSettings.startWithSampleTour=false"};
constexpr glm::ivec3 rise{31, 61, 70};

std::vector<std::string> operator+(std::vector<std::string> words, const std::vector<std::string>& more) {
    words.insert(words.end(), more.begin(), more.end());
    return words;
}

/// The only traffic is the search for guides in the local network.
TEST(Server, LumoraAsItComesSpeaksWithNobody) {
    Witnessed program;
    // Without this, Start would pass allowNetworking=false, and the silence would prove nothing
    // about the default settings.
    program.networking = true;
    program.Start(quickly + withoutStation);
    ASSERT_TRUE(program.WaitFor("node")) << program.Said();
    program.Act("sleep 5");
    EXPECT_EQ(program.End(), 0);
    program.Start(quickly + withoutStation + intoTheMenu);
    ASSERT_TRUE(program.Shows({200, 36}, rise)) << program.Said();
    program.Act("sleep 5");
    EXPECT_EQ(program.End(), 0);
    // Where no network leads out, the search asks the computer itself.
    std::string spoken = Replace(program.Spoken(), "OUT sendto 255.255.255.255\n", "");
    // Both permitted lines are taken out with their line breaks, however often they occur. What
    // remains must be empty, so one call to another address fails the test and is printed.
    EXPECT_EQ(Replace(spoken, "local sendto 127.255.255.255\n", ""), "");
}

TEST(Server, AnEditionsServerSetsItsStartAndIsNotMissedAtTheNextOne) {
    Witnessed program;
    program.environment.push_back(std::string("LUMORA_APIKEY=") + EditionServer::key);
    std::optional<EditionServer> server(std::in_place);
    server->slug = "lumora";
    Image red(64, 36);
    for (size_t at = 0; at < red.pixels.size(); at += 4) red.pixels[at] = red.pixels[at + 3] = 255;
    server->Plain().Serve("/tours/red.png", {.body = EncodePng(red)});
    server->Plain().Serve("/tours/red/pano.xml", {.body = "<tour><panorama id='a'><input/></panorama></tour>"});
    server->Answer("/config/app.php", {.body = R"({"config_version": 1, "messages": {"splash": "Hello"}})"});
    server->Answer("/tours/featured.php",
                   {.body = R"({"tours": [{"url": "red/", "title": "Red", "image_url": "red.png"}]})"});
    server->Answer("/privacy/consent-submit.php", {});
    auto edition = quickly + intoTheMenu;
    for (auto& setting :
         {std::string("AppSettings.useApiV2"), "AppSettings.serverUrlV2=" + server->Address(),
          std::string("PrivacySettings.usePrivacyConsent"), std::string("PrivacySettings.requireDataStorageConsent")})
        edition = edition + std::vector<std::string>{"--set", setting};
    constexpr glm::ivec2 panel{640, 230}, agree{453, 397}, goOn{811, 461}, ownTour{199, 196}, sample{1081, 440};
    constexpr glm::ivec3 ink{16, 39, 46}, white{255}, pure{255, 0, 0};

    program.Start(edition);
    ASSERT_TRUE(program.Shows(panel, ink)) << program.Said();
    // The dialog is visible but not yet answered, so no consent may have been sent.
    EXPECT_TRUE(server->Taken("/privacy/consent-submit.php").empty());
    // The first click may come before the dialog is ready, but one click too many would withdraw the consent. So there
    // are ten seconds between two clicks.
    auto agreed = [&, clicked = std::optional<std::chrono::steady_clock::time_point>()]() mutable {
        // The pixel 35 to the left of `goOn`, at 776, 461, turns white once the consent is given.
        // WaitUntil asks about every 20 milliseconds: the first call clicks, those of the next ten
        // seconds just look at the pixel, and then one more click is allowed.
        if (program.Pixel(goOn.x - 35, goOn.y) == white) return true;
        auto now = std::chrono::steady_clock::now();
        if (clicked && now - *clicked < std::chrono::seconds(10)) return false;
        clicked = now;
        program.Click(agree);
        return false;
    };
    ASSERT_TRUE(program.WaitUntil(agreed));
    // The pointer is moved to a corner, away from the picture whose colour is read next.
    ASSERT_TRUE(program.Click(goOn) && program.Act("mousemove 5 700") && program.Shows(ownTour, pure));
    EXPECT_TRUE(program.WaitUntil([&] { return server->Taken("/privacy/consent-submit.php").size() == 1; }));
    EXPECT_EQ(server->Taken("/config/app.php").size(), 1u);
    EXPECT_TRUE(server->Refusals().empty());
    EXPECT_EQ(program.End(), 0);
    // The server's own address has to be in the record. This shows that the library was at work,
    // so that the missing "OUT" in the next check means something.
    EXPECT_NE(program.Spoken().find("local connect 127.0.0.1"), std::string::npos) << "the witness sees";
    EXPECT_EQ(program.Spoken().find("OUT"), std::string::npos) << program.Spoken();

    server.reset();
    program.Start(edition);
    // The folder is the same as in the first run, but red.png can no longer be fetched, so the
    // picture must come from what that run has kept.
    EXPECT_TRUE(program.Shows(ownTour, pure)) << "without its server";
    EXPECT_TRUE(program.Click(sample) && program.WaitFor("tour")) << "nothing is asked again";
    EXPECT_EQ(program.End(), 0);
}

} // namespace
} // namespace lumora
