/*
 * Plays a tour whose film arrives slowly over HTTP, and seeks in it twice by clicking marks before
 * leaving while it plays. The marks carry the scripts, and the colour of one pixel tells which
 * second of the film is on screen. The last place shows a plain still, and the report must be free
 * of errors and mistakes.
 */
#include "engine/graphics/Image.h"
#include "support/Films.h"
#include "support/WebServer.h"
#include "whole/Program.h"

namespace lumora {

TEST(FilmOverHttp, ComesSlowlyIsSoughtTwiceAndIsLeftWhileItPlays) {
    constexpr glm::ivec3 still{90, 60, 30};
    Image face(8, 8);
    // The index into still stays below 3, as every fourth byte is alpha and takes the 255.
    for (size_t i = 0; i < face.pixels.size(); i++) face.pixels[i] = i % 4 == 3 ? 255 : still[i % 4];
    std::string faces;
    for (int i = 0; i < 6; i++) faces += fmt::format(" tile{}url='face.png'", i);
    // The view is 90 degrees high, so these marks are 131 pixels left of its middle, in the middle, and 131 pixels
    // right of it.
    std::string tour = fmt::format(R"x(<tour start='film'>
      <panorama id='film'>
        <input tilesize='8' {0}><video endaction='loop' startonload='1'><source url='film.mp4'/></video></input>
        <view fovmode='0'><start pan='0' tilt='0' fov='90'/></view>
        <hotspots>
          <hotspot id='late' pan='20' tilt='0'>
            <custompropertyvalue variablename='lumo_h_onclick' value='stop(_videopanorama);seek(_videopanorama,2.5)'/></hotspot>
          <hotspot id='early' pan='0' tilt='0'>
            <custompropertyvalue variablename='lumo_h_onclick' value='stop(_videopanorama);seek(_videopanorama,1.5)'/></hotspot>
          <hotspot id='leave' pan='-20' tilt='0'>
            <custompropertyvalue variablename='lumo_h_onclick' value='play(_videopanorama);wait(0.3);goto(after)'/></hotspot>
        </hotspots>
      </panorama>
      <panorama id='after'><input tilesize='8' {0}/></panorama></tour>)x",
                                   faces);
    WebServer server;
    server.Serve("/pano.xml", {tour});
    server.Serve("/face.png", {EncodePng(face)});
    // The slow delivery makes the first seek likely to ask for a part that hasn't arrived.
    server.Serve("/film.mp4", {.body = *ReadFile(TestFilm("seconds.mp4")), .delay = 0.5, .duration = 3});

    Program program;
    program.OpenScreen();
    program.Start({"--set", "skipSplashInEditor", "--report", "report.jsonl", server.Address("/pano.xml")});
    ASSERT_TRUE(program.WaitFor("node", {{"node", "film"}})) << program.Said();
    // The mark at 509 seeks to 2.5 and so into second 2, the one at 640 back to 1.5 and second 1.
    for (auto [x, second] : {std::pair{509, 2}, {640, 1}}) {
        ASSERT_TRUE(program.Click({x, 360}));
        // A running film shows all colours in turn; only a paused one keeps its colour.
        int times = 0;
        ASSERT_TRUE(program.WaitUntil([&, second = second] {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            // One differing sample sets the count back to 0. Sixteen in a row, 100 ms apart, span
            // at least 1.5 seconds.
            times =
                glm::distance(glm::vec3(program.Pixel(200, 150)), glm::vec3(filmSeconds[second])) < 12 ? times + 1 : 0;
            return times > 15;
        })) << second;
    }
    // This mark starts the film again and changes place 0.3 seconds later, while it is running.
    ASSERT_TRUE(program.Click({771, 360}));
    ASSERT_TRUE(program.WaitFor("node", {{"node", "after"}}));
    // The same pixel showed the film before, so the still's colour proves that the film is gone.
    EXPECT_TRUE(program.Shows({200, 150}, still));
    EXPECT_EQ(program.End(), 0) << program.Said();
    for (const Json& event : program.Events())
        EXPECT_TRUE(event["event"] != "error" && event["event"] != "mistake") << event;
}

} // namespace lumora
