/*
 * Plays an unattended public screen from outside: a small web server offers tours of plainly
 * coloured places, and the test tells from one pixel's colour which place the program shows.
 * Museum writes the tours into a folder and can vanish and return at the same address. The first
 * test is one long story in which each phase starts from what the phase before has left on the
 * screen and in the program's folder, so its phases can not be reordered. The second takes the
 * display away from a running program.
 */
#include "engine/base/KeyValueStore.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "support/EditionServer.h"
#include "support/TestPaths.h"
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <optional>
#include <thread>

namespace lumora {
namespace {

constexpr glm::ivec3 red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255}, yellow{255, 255, 0};

/// A web server with tours. Each place has one colour all around, and a mark straight ahead.
class Museum {
public:
    void Open() {
        server.emplace(WebServer::Plain, port);
        // The port is read back from an address such as one ending in ":43127", and the next Open
        // passes it again. So the addresses already written into editions and tours hold after
        // Close and Open.
        port = int(ReadInteger(Split(server->Address(), ":").back().substr(0, 5)).value());
        server->ServeFolder(folder.Get());
    }
    /// Nobody answers any more.
    void Close() { server.reset(); }
    std::string Address(std::string_view tour) const { return fmt::format("http://127.0.0.1:{}/{}/", port, tour); }

    struct Place {
        std::string id;
        glm::ivec3 colour;
        /// The attributes of its mark.
        std::string mark = "url=''";
        /// In the place's input.
        std::string film = "";
    };
    void Show(const std::string& tour, const std::vector<Place>& places) {
        std::string text = "<tour>";
        for (auto& [id, colour, mark, film] : places) {
            // A new picture has a new name, since browsers and players keep the old one.
            std::string picture = fmt::format("{}-{:02x}{:02x}{:02x}.png", id, colour.r, colour.g, colour.b), faces;
            // All six sides use the same picture, so the test sees the place's colour wherever the
            // view is turned.
            for (int face = 0; face < 6; face++) faces += fmt::format(" tile{}url='{}'", face, picture);
            text +=
                fmt::format("<panorama id='{}'><input tilesize='8'{}>{}</input><hotspots><hotspot id='ahead' pan='0' "
                            "tilt='0' skinid='ht_node' {}/></hotspots></panorama>",
                            id, faces, film, mark);
            Image image(8, 8);
            for (size_t i = 0; i < image.pixels.size(); i++)
                image.pixels[i] = i % 4 == 3 ? 255 : uint8_t(colour[i % 4]);
            WriteFile(folder / tour / picture, EncodePng(image));
        }
        // The tour is written after its pictures, because the server may be open meanwhile and a
        // player must not read of a picture that does not exist yet.
        WriteFile(folder / tour / "pano.xml", text + "</tour>");
    }
    TemporaryFolder folder;

private:
    std::optional<WebServer> server;
    int port = 0;
};

TEST(PublicScreen, ShowsTheRightTourEachMorningThoughNobodyLooksAfterIt) {
    Museum museum;
    museum.Open();
    museum.Show("hall", {{"door", red, "url='../tower/pano.xml'"}});
    museum.Show("tower", {{"top", blue}});
    EditionServer maker;
    maker.slug = "screen";
    maker.Answer("/config/app.php", {.body = R"({"config_version": 1})"});
    Program screen;
    screen.environment.push_back(std::string("LUMORA_APIKEY=") + EditionServer::key);
    screen.OpenScreen();
    // `ofServer` is put right behind the last value in AppSettings, so it must be empty or begin
    // with a comma.
    auto install = [&](const std::string& ofServer) {
        screen.AddEdition("screen", fmt::format(R"({{"basedOn": "lumora",
            "AppSettings": {{"appName": "Screen", "startWithSampleTour": false, "autoStart": true,
                "autoStartAddress": "{}", "menuEnabled": false, "popupMenuEnabled": false,
                "inActivityTimerEnabled": true{}}},
            "PreferencesOverride": {{"customPreferences": [
                {{"preferenceName": "fInactivityTime", "preferenceValue": "0.15"}}]}}
            }})",
                                                museum.Address("hall"), ofServer));
    };
    install(fmt::format(R"(, "useApiV2": true, "serverUrlV2": "{}")", maker.Address()));
    const std::vector<std::string> power{"--edition",          "screen",   "--set",
                                         "skipSplashInEditor", "--report", "report.jsonl"};
    constexpr glm::ivec2 aside{200, 300}, ahead{640, 360};
    auto shows = [&](glm::ivec3 colour) { return screen.Shows(aside, colour); };
    // This goes through the whole report for the last "node" and leaves the position of WaitFor
    // alone. It is empty before the first node.
    auto place = [&] {
        std::string last;
        for (auto& event : screen.Events())
            if (event["event"] == "node") last = event["node"];
        return last;
    };
    // The player may just be about to begin anew, and then a click is lost.
    auto visitorGoesTo = [&](std::string_view wanted) {
        // A successful click makes the second half false, so the waiting goes on and clicks again
        // until the wanted place is reported. The destinations have marks with an empty url, so
        // that a click too many finds no link to follow.
        return screen.WaitUntil([&] { return place() == wanted || !screen.Click(ahead); });
    };

    SCOPED_TRACE("the power is there before the network");
    museum.Close();
    screen.Start(power);
    ASSERT_TRUE(screen.WaitFor("error")) << screen.Said();
    museum.Open();
    // Nothing is clicked or restarted after the error, so red can only come from the player's own
    // new attempt.
    ASSERT_TRUE(shows(red)) << screen.Said();

    SCOPED_TRACE("a visitor follows a link and walks away");
    ASSERT_TRUE(visitorGoesTo("top") && shows(blue));
    ASSERT_TRUE(shows(red));

    SCOPED_TRACE("a new version comes, and a visitor leaves an endless film open");
    std::filesystem::copy_file(Path(TestPaths::data) / "films/seconds.mp4", museum.folder / "hall/film.mp4");
    museum.Show("hall", {{"door", green, "url='{cinema}'"},
                         {"cinema", blue, "url=''", "<video endaction='loop'><source url='film.mp4'/></video>"}});
    ASSERT_TRUE(shows(green));
    ASSERT_TRUE(visitorGoesTo("cinema"));
    // The place is awaited before the colour, since the screen may still show the green of the
    // door just after the click. The film loops, so its end can not be what brings the player
    // back.
    ASSERT_TRUE(screen.WaitUntil([&] { return place() == "door"; }) && shows(green));

    SCOPED_TRACE("the server is gone for a night");
    museum.Show("hall", {{"door", yellow, "url='{yard}'"}, {"yard", red}});
    ASSERT_TRUE(shows(yellow) && visitorGoesTo("yard") && shows(red));
    museum.Close();
    // The screen shows the red yard when the server goes, so yellow means that the player has
    // returned to the start without the network.
    ASSERT_TRUE(shows(yellow)) << "from memory";
    screen.Act("sleep 20");
    museum.Show("hall", {{"door", green}});
    museum.Open();
    ASSERT_TRUE(shows(green));

    SCOPED_TRACE("the edition's server names a start tour, and takes it back");
    std::string named = fmt::format(R"("start_tour": "{}")", museum.Address("tower"));
    // Blue is the tower and green the hall, the edition's own start. The middle round shows that
    // null removes a start tour that an earlier run had received, although config_version stays 2.
    for (auto& [config, colour] :
         {std::pair(named, blue), {std::string(R"("start_tour": null)"), green}, {named, blue}}) {
        maker.Answer("/config/app.php", {.body = fmt::format(R"({{"config_version": 2, {}}})", config)});
        screen.Kill();
        screen.Start(power);
        ASSERT_TRUE(shows(colour)) << config << screen.Said();
    }
    SCOPED_TRACE("the next version of the edition has no server");
    screen.Kill();
    // The last run was sent to the blue tower. Green now shows that its start tour no longer
    // counts once the edition names no server.
    install("");
    screen.Start(power);
    ASSERT_TRUE(shows(green)) << screen.Said();
    screen.End();
}

TEST(PublicScreen, EndsWithItsDesktopAsIfItWereAskedTo) {
    Museum museum;
    museum.Show("hall", {{"door", red}});
    Program screen;
    // 800 and 780 can be divided by 20 and let the player rest for a second; 790 and 770 take the
    // screen away at once. As each width differs, a stored width can't be left over from the run
    // before.
    for (int width : {800, 790, 780, 770}) {
        screen.OpenScreen(width, 600);
        // Start makes WaitFor read the report from its beginning, so the "node" of the previous
        // run must not be found there.
        std::filesystem::remove(screen.folder / "report.jsonl");
        screen.Start({"--set", "skipSplashInEditor", "--report", "report.jsonl", (museum.folder / "hall").string()});
        ASSERT_TRUE(screen.WaitFor("node")) << screen.Said();
        // The desktop goes in the middle of a frame, or while the player rests.
        if (width % 20 == 0) std::this_thread::sleep_for(std::chrono::seconds(1));
        screen.CloseScreen();
        EXPECT_GE(screen.Wait(), 0) << screen.Said();
        KeyValueStore kept(screen.folder / "data/lumora/store.db");
        EXPECT_EQ(kept.GetInteger("WindowWidth"), width) << "it is stored at the end";
    }
}

} // namespace
} // namespace lumora
