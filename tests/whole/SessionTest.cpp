/*
 * Runs several whole copies of the program side by side, one as the guide and the others as
 * visitors, and plays a class with them through clicks and keys. A Room gives the devices of one
 * test their common ports. Each Device writes its settings and tours into its own folder before
 * Join starts it, and the test then judges it by its report, its log, its sound file and the
 * pixels of its screen. A Wire can stand between one device and the guide's station, to cut or
 * slow the traffic. The functions that write tours make small places in plain colours, so that a
 * single pixel tells what is open.
 */
#include "engine/base/Files.h"
#include "engine/graphics/Image.h"
#include "engine/net/UdpSocket.h"
#include "services/FileLane.h"
#include "support/ReportReaders.h"
#include "support/TestPaths.h"
#include "whole/Program.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <atomic>
#include <complex>
#include <map>
#include <numbers>
#include <thread>

namespace lumora {
namespace {

// The socket lives only as long as the call, so the caller gets a number and no open socket. The
// device that is started later can then take the port itself.
int FreePort() {
    UdpSocket socket;
    socket.Open();
    return socket.Port();
}

/// The ports of a session on this machine. No other test uses them.
struct Room {
    // Each new Room looks for its own ports. All devices of a test must therefore be given the
    // same one, or they would not meet.
    int sessionPort = FreePort(), discoveryPort = FreePort();
};

// In cycles per second. It is a whole number, so the one second that HearsTone() examines holds
// exactly 1234 full waves, and a steady tone adds up without a remainder.
constexpr int pitch = 1234;

/// A device with a small screen.
struct Device : Program {
    /// `preferences` are further ones, by their stored names.
    explicit Device(const Room& room, std::map<std::string, std::string> preferences = {}) {
        networking = true;
        OpenScreen(640, 360);
        // The ports are entered last and so win over preferences of the same names. The map is the
        // constructor's own copy, and the caller's stays as it was.
        preferences["iServerPort"] = std::to_string(room.sessionPort);
        preferences["iDiscoveryPort"] = std::to_string(room.discoveryPort);
        std::string settings;
        // Names and values go into the attributes as they are. They must not contain an
        // apostrophe, an ampersand or an angle bracket, which would break the XML.
        for (auto& [name, value] : preferences) settings += fmt::format("<setting name='{}' value='{}'/>", name, value);
        WriteFile(tours / "vr-settings.xml",
                  fmt::format("<settings><startupoverrides>{}</startupoverrides></settings>", settings));
    }
    /// The microphone gets a tone, and the device's sound is written to a file.
    void GiveTone() {
        // 48000 samples a second for 40 seconds are 1,920,000 floats, or 7,680,000 bytes in the
        // file.
        std::vector<float> tone(48000 * 40);
        // The phase is reckoned in double. After 40 seconds it has passed 300,000 radians, where a
        // float could no longer follow the wave finely.
        for (size_t i = 0; i < tone.size(); i++)
            tone[i] = 0.3f * float(std::sin(2 * std::numbers::pi * pitch * double(i) / 48000));
        // SDL's disk driver takes this file for the microphone and writes what is played to
        // sdlaudio.raw, which HearsTone() reads. Both hold bare samples without a header.
        WriteFile(folder / "sdlaudio-in.raw",
                  {reinterpret_cast<const char*>(tone.data()), tone.size() * sizeof(float)});
        // This replaces the whole list of variables. It is set once before the first Join(), and
        // holds for a later Join() after Kill() too.
        environment = {"SDL_AUDIODRIVER=disk"};
    }
    // Starts the device, or starts it again after Kill() in the same folder with the same
    // settings. The caller's words come first: the guide's name the edition and the tour, and a
    // visitor has none. Everything that the devices have in common is added here.
    void Join(std::vector<std::string> words) {
        words.insert(words.end(),
                     {"--size", "640x360", "--report", "report.jsonl", "--set", "skipSplashInEditor", "--set",
                      "AppSettings.projectCode=Room", "--set", "AppSettings.startWithSampleTour=false", "--set",
                      "AppSessionSettings.broadcastAddress=127.0.0.1"});
        // Otherwise ben.Comes("node2") after a restart could be met by an entry from before he was
        // killed. On the first run there is no such file, and remove() then does nothing.
        std::filesystem::remove(folder / "report.jsonl"); // the report of an earlier run
        Start(words);
    }
    // Empty as long as there is no log, so that a test can ask again and again while the device is
    // still starting.
    std::string Log() const { return ReadFile(folder / "data/lumora/log.txt").value_or(""); }
    bool Comes(const std::string& node) { return WaitFor("node", {{"node", node}}); }

    /// Whether the tone is in the last second that the device has played.
    bool HearsTone() const {
        // A missing file counts as silence.
        std::string sound = ReadFile(folder / "sdlaudio.raw").value_or("");
        constexpr size_t frames = 48000;
        // A frame is a pair of floats, left and right, thus 8 bytes. The division drops a frame
        // that is only half written, since the device may be writing at this moment.
        size_t all = sound.size() / (2 * sizeof(float));
        if (all < frames) return false;
        std::complex<double> sum;
        // One term of a Fourier transform: each sample is turned by the angle that the tone would
        // have there. The tone's samples add up in one direction, while other pitches and silence
        // cancel out.
        for (size_t i = 0; i < frames; i++) {
            float sample = 0;
            // Only the left channel is read. With 100,000 frames in the file, the first one is
            // frame 52,000, at byte 416,000. The bytes of a string need not be aligned for a
            // float, hence the copy.
            std::memcpy(&sample, sound.data() + (all - frames + i) * 2 * sizeof sample, sizeof sample);
            sum += std::polar(1.0, 2 * std::numbers::pi * pitch * double(i) / frames) * double(sample);
        }
        // A sine of amplitude A gives a sum of A times half the frames, so this brings back A. The
        // tone starts at 0.3 and may arrive with a sixth of that. A tone that began or stopped
        // within the second counts in proportion.
        return std::abs(sum) * 2 / frames > 0.05;
    }

    // The folder belongs to the base class and is known before these are set, and these are set
    // before the constructor's body, which already writes into the tours.
    const Path tours = folder / "data/lumora/Lumora", reports = folder / "data/lumora/Reports";
};

// The guide leads three visitors from place to place, one of them speaks, and a picture is opened
// for everybody. Then first a visitor and afterwards the guide are killed and started again, and
// the class must find together each time.
TEST(Session, VisitorsFindTheirGuideFollowRepeatClicksSpeakAndComeBack) {
    // These are pixels of the 640 by 360 screen that Join() asks for. With another size or another
    // layout of the bars the clicks would miss.
    constexpr glm::ivec2 followMe{87, 330}, lock{155, 330}, microphone{29, 330}, towerDoor{345, 196}, painting{214, 65},
        belowTheTower{145, 168}, gallery{153, 197}, besidePainting{237, 78};
    constexpr glm::ivec3 ink{16, 39, 46};
    Room room;
    Device guide(room), anna(room), ben(room), cem(room);
    // All get the tone, though only Anna opens her microphone. Cem's silence before her click thus
    // shows that a closed microphone sends nothing.
    for (Device* device : {&guide, &anna, &ben, &cem}) device->GiveTone();
    std::vector<std::string> station{"--edition", "guide", (Folders::Assets() / "tours/lighthouse-point").string()};
    // The visitors are asked one after the other, and the first failure ends the round. A
    // condition that waits may take its time for each of them.
    auto all = [&](auto condition) { return condition(anna) && condition(ben) && condition(cem); };
    auto allCome = [&](const std::string& node) { return all([&](Device& visitor) { return visitor.Comes(node); }); };
    auto choose = [&](glm::ivec2 place) { return guide.Act("key Escape") && guide.Press(place, {0, -9}); };

    guide.Join(station);
    for (Device* visitor : {&anna, &ben, &cem}) visitor->Join({});
    ASSERT_TRUE(guide.Comes("node1") && guide.Click(followMe)) << guide.Said();
    ASSERT_TRUE(allCome("node1")) << "they have found the guide";
    ASSERT_TRUE(guide.Click(towerDoor) && allCome("node2"));
    ASSERT_TRUE(choose(gallery) && allCome("node3"));

    // Read once and without waiting, so it has to come before Anna's click.
    EXPECT_FALSE(cem.HearsTone());
    ASSERT_TRUE(anna.Click(microphone));
    EXPECT_TRUE(cem.WaitUntil([&] { return cem.HearsTone(); }));
    // This means something only after Cem has heard the tone, because only then is it known to be
    // on its way.
    EXPECT_FALSE(anna.HearsTone()) << "nobody hears himself";

    ASSERT_TRUE(choose(belowTheTower) && allCome("node2") && guide.Click(lock) && guide.Click(painting));
    EXPECT_TRUE(all([&](Device& visitor) {
        return visitor.WaitUntil([&] { return visitor.Pixel(besidePainting.x, besidePainting.y) == ink; });
    })) << "the picture is open everywhere";

    // Ben is not ended but killed, and the guide stays where he is. Ben must learn both the place
    // and the open picture from the running session.
    ben.Kill();
    ben.Join({});
    EXPECT_TRUE(ben.Comes("node2")) << "back in his place";
    EXPECT_TRUE(ben.Shows(besidePainting, ink)) << "with the picture that is open everywhere";

    guide.Kill();
    // The new guide begins at the tour's first place while the visitors still stand in the second.
    // They come to node1 only if they follow him again.
    guide.Join(station);
    ASSERT_TRUE(guide.Comes("node1") && guide.Click(followMe));
    EXPECT_TRUE(allCome("node1")) << "they have found it again";
    for (Device* device : {&guide, &anna, &ben, &cem}) EXPECT_EQ(device->End(), 0) << device->Said();
}

/// The only way from one device to the station. It can be cut, as when a device leaves the reach of its network, and
/// be slow: 1.5 Mbit/s.
class Wire {
public:
    // The device sends to one socket, and the other passes it on to the station, which therefore
    // answers to that second socket. Both are open before the threads start, since these use them
    // at once. Each direction has a thread of its own, so a slow way there does not hold up the
    // way back.
    explicit Wire(int station, bool slow = false) : slow(slow) {
        device.Open();
        far.Open();
        there = std::jthread([this, station](const std::stop_token& stop) {
            // Receive() comes back without a datagram after a short while, so that the loop
            // notices when it is asked to stop.
            while (!stop.stop_requested())
                if (auto datagram = device.Receive(0.1)) {
                    // Noted even while the wire is cut, and anew with each datagram, so that
                    // answers find a device that has come back with another port.
                    devicePort = datagram->port;
                    // The time passes before the cut is looked at, so a datagram that is under way
                    // when the wire is cut gets lost with it.
                    TakeTime(datagram->data);
                    if (!cut) far.Send(datagram->data, "127.0.0.1", station);
                }
        });
        // The station learns of this wire only through a datagram from the device, so the device's
        // port is known before the first answer comes. While the wire is cut, datagrams are still
        // taken in and dropped. They do not pile up and arrive late.
        back = std::jthread([this](const std::stop_token& stop) {
            while (!stop.stop_requested())
                if (auto datagram = far.Receive(0.1); datagram && !cut) {
                    TakeTime(datagram->data);
                    device.Send(datagram->data, "127.0.0.1", devicePort);
                }
        });
    }
    // The port that a device gets as the server's address in place of the station's own.
    int Port() const { return device.Port(); }

    // The test sets it while both threads read it, hence atomic.
    std::atomic<bool> cut = false;

private:
    // The sleep holds up the thread, and later datagrams queue behind it as on a narrow line. A
    // byte takes 5333 nanoseconds, so 1200 bytes take about 6.4 milliseconds. Each direction has
    // the full rate for itself.
    void TakeTime(const std::string& data) const {
        if (slow) std::this_thread::sleep_for(data.size() * std::chrono::nanoseconds(8'000'000'000 / 1'500'000));
    }

    const bool slow;
    /// The ends that the device and the station see.
    UdpSocket device, far;
    std::atomic<int> devicePort = 0;
    // Declared last and so destroyed first: a jthread asks its loop to stop and waits for it,
    // while the sockets and the flags that it uses still exist.
    std::jthread there, back;
};

/// Writes the pictures of a place in one colour, and returns the place for the tour's file.
std::string WritePlace(const Path& tour, const std::string& node, glm::u8vec3 colour, const std::string& marks) {
    // The picture is as large as the tile size below, so one file makes up a whole side.
    Image face(8, 8);
    // Four bytes a pixel, the last one opaque: the colour {90, 120, 90} becomes 90, 120, 90, 255
    // over and over.
    for (size_t i = 0; i < face.pixels.size(); i++) face.pixels[i] = i % 4 == 3 ? 255 : colour[int(i % 4)];
    WriteFile(tour / (node + ".png"), EncodePng(face));
    std::string xml = fmt::format(R"(<panorama id="{}"><input tilesize="8")", node);
    // All six sides of the cube name the same file. Wherever a device looks, it sees the one
    // colour, and tests can take that for the bare wall.
    for (int side = 0; side < 6; side++) xml += fmt::format(R"( tile{}url="{}.png")", side, node);
    return xml + "/><hotspots>" + marks + "</hotspots></panorama>";
}

/// A tour of plain places. In "excursion" the middle mark leads to the lesson; there it leads from one place to the
/// other, with a question at its left, and one at its right that nobody can read.
void WriteLesson(const Path& tours, const std::string& name) {
    // Anna has to answer within this limit, and the test then waits for it to run out on the other
    // devices.
    constexpr int timeLimit = 60;
    // The question stands in single quotes because JSON is full of double ones, so it must not
    // contain an apostrophe itself. A mark that only leads somewhere has an empty question.
    auto mark = [](int pan, const std::string& address, const std::string& question = "") {
        return fmt::format(R"(<hotspot id="at{0}" pan="{0}" tilt="0" url="{1}"><custompropertyvalue )"
                           R"(variablename="lumo_question" value='{2}'/></hotspot>)",
                           pan, address, question);
    };
    std::string xml = R"(<?xml version="1.0"?><tour>)";
    // Writes the place's pictures and adds its XML in one step. The tour begins at the place that
    // is added first.
    auto add = [&](const std::string& node, glm::u8vec3 colour, const std::string& marks) {
        xml += WritePlace(tours / name, node, colour, marks);
    };
    if (name == "excursion") {
        // The address is relative, so a device needs both tours side by side in its folder to
        // follow the guide through this mark.
        add("bus", {90, 120, 90}, mark(0, "../lesson/pano.xml"));
    } else {
        std::string question = R"({"Text": {"question": "?", "answer": "a", "points": 2}})";
        // Doubled braces come out of fmt::format as single ones. The result is a second JSON
        // object, which is put directly behind the question in the same property.
        std::string settings = fmt::format(
            R"({{"Settings": {{"timelimit": {}, "timelimitaction": "submit", "report": {{"filesave": true}}}}}})",
            timeLimit);
        // The mark at -20 has JSON that breaks off in the middle. That is what brings up the
        // message which the devices must survive and close.
        add("room", {120, 90, 90},
            mark(0, "{yard}") + mark(20, "", question + settings) + mark(-20, "", R"({"Text": {"question")"));
        add("yard", {90, 90, 130}, mark(0, "{room}") + mark(20, "", question));
    }
    WriteFile(tours / name / "pano.xml", xml + "</tour>");
}

// Takes a class through one trouble after another: a tour that one visitor lacks, a question that
// cannot be read, a restart, a lost connection and a time limit. After each of them everybody must
// be together again.
TEST(Session, AClassHoldsThroughABadLesson) {
    constexpr glm::ivec2 followMe{87, 330}, lock{155, 330}, middle{320, 180}, question{88, 180}, startAgain{294, 225},
        onMessage{230, 225}, beside{150, 225}, onQuestion{250, 200}, onMenu{216, 235}, liveView{450, 317};
    constexpr glm::ivec3 plate{16, 39, 46}, room{120, 90, 90};
    Room ports;
    Wire wire(ports.sessionPort);
    Device guide(ports), anna(ports, {{"sChosenUserName", "Anna"}}), ben(ports, {{"sChosenUserName", "Ben"}});
    // Cem does not look for the station but is sent to the wire's port, so that cutting the wire
    // cuts off him alone.
    Device cem(ports, {{"sChosenUserName", "Cem"},
                       {"bAutoDetect", "0"},
                       {"sManualServerUrl", fmt::format("127.0.0.1:{}", wire.Port())}});
    const std::vector<Device*> visitors{&anna, &ben, &cem}, all{&guide, &anna, &ben, &cem};
    // Stops at the first device that fails, and waits for the devices in turn.
    auto each = [](const std::vector<Device*>& devices, auto condition) {
        return std::ranges::all_of(devices, [&](Device* device) { return condition(*device); });
    };
    auto come = [&](const std::vector<Device*>& devices, const std::string& node) {
        return each(devices, [&](Device& device) { return device.Comes(node); });
    };
    // The message is gone when its place looks like the wall beside it. The two pixels are
    // compared with each other and not with a fixed colour, because the message can stand before
    // either room.
    auto closeMessage = [&](Device& device) {
        // A key that comes in the same moment as a message is not meant for it.
        return device.Shows(onMessage, plate) && device.WaitUntil([&] {
            return device.Act("key Return sleep 0.5") &&
                   device.Pixel(onMessage.x, onMessage.y) == device.Pixel(beside.x, beside.y);
        });
    };

    for (Device* device : all) WriteLesson(device->tours, "lesson");
    // Cem gets only the lesson. He cannot open the excursion, but must join in as soon as the
    // guide goes on to the lesson.
    for (Device* device : {&guide, &anna, &ben}) WriteLesson(device->tours, "excursion");
    guide.Join({"--edition", "guide", (guide.tours / "excursion").string()});
    ASSERT_TRUE(guide.Comes("bus") && guide.Click(followMe)) << guide.Said();
    // Ben and Cem start only after she has arrived, because ctrl+1 further down shows whoever is
    // first in the list.
    anna.Join({});
    ASSERT_TRUE(anna.Comes("bus")) << "she is the first in the list";
    ben.Join({});
    cem.Join({});
    // He reaches no place that he could report, so his log has to tell that he has connected and
    // been refused the tour.
    ASSERT_TRUE(ben.Comes("bus") && cem.WaitUntil([&] {
        return cem.Log().find("does not open here") != std::string::npos;
    })) << "Cem's device lacks this tour";

    ASSERT_TRUE(guide.Click(lock) && guide.Click(middle) && come(all, "room"));
    ASSERT_TRUE(each(all, closeMessage)) << "about the question that nobody can read";

    // One pixel tells whose view the guide has: with ctrl+1 it lies on a plate, and with ctrl+0 on
    // the wall of his own room.
    ASSERT_TRUE(guide.Act("key ctrl+1") && guide.Shows(liveView, plate));
    ASSERT_TRUE(guide.Act("key ctrl+0") && guide.Shows(liveView, room));
    anna.Kill();
    ASSERT_TRUE(guide.Click(middle) && come({&guide, &ben, &cem}, "yard"));
    anna.Join({});
    // She reads the lesson afresh and so gets the message again, although the unreadable question
    // hangs in the other room.
    ASSERT_TRUE(anna.Comes("yard") && closeMessage(anna)) << "she comes back to the others, and not they to her";

    wire.cut = true;
    // The guide may move on only when Cem has noticed the loss. Otherwise Cem might still receive
    // the move that he is meant to miss.
    ASSERT_TRUE(cem.WaitUntil([&] { return cem.Log().find("[StartNetwork] Disconnected") != std::string::npos; }));
    ASSERT_TRUE(guide.Click(middle) && come({&guide, &anna, &ben}, "room"));
    wire.cut = false;
    // Nobody clicks anything for him: once the wire is whole, he must connect again and catch up
    // by himself.
    ASSERT_TRUE(cem.Comes("room"));

    ASSERT_TRUE(guide.Click(question));
    ASSERT_TRUE(each(all, [&](Device& device) { return device.Shows(onQuestion, plate); }));
    ASSERT_TRUE(anna.Act("type a") && anna.Act("key Return") && anna.WaitFor("answered", {{"correct", true}}));
    // Anna's right answer brings the question's 2 points, and whoever let the time pass has 0. For
    // the guide it is enough that the question ended.
    ASSERT_TRUE(anna.WaitFor("ended", {{"score", 2}}) && ben.WaitFor("ended", {{"score", 0}}) &&
                cem.WaitFor("ended", {{"score", 0}}) && guide.WaitFor("ended"))
        << "the time is up";
    // Anna is left out, since her question was already answered.
    ASSERT_TRUE(each({&guide, &ben, &cem}, closeMessage)) << "those with an open question are told why it closes";

    ASSERT_TRUE(guide.Act("key Escape") && guide.Shows(onMenu, plate) && guide.Click(startAgain));
    // Beginning anew reads the lesson again, so each device shows the message once more and has to
    // close it.
    ASSERT_TRUE(come(all, "room") && each(all, closeMessage));
    ASSERT_TRUE(guide.Click(middle) && come(all, "yard")) << "nobody is stuck";
    for (Device* device : all) EXPECT_NE(device->End(), -1) << device->Said();
    for (Device* visitor : visitors) {
        // One page for each visitor, with the score of that visitor alone.
        EXPECT_EQ(FilesIn(visitor->reports, ".html").size(), 1u);
        EXPECT_EQ(PageData(visitor->reports / "Report.html", "summaryData")["score"], visitor == &anna ? 2 : 0);
    }
}

// Parts of a skin. Its pixels are half as large as those of a device's screen.

std::string Box(std::string_view id, int anchor, glm::ivec2 place, glm::ivec2 size, bool visible,
                std::string_view colour, std::string_view inside, std::string_view type = "rectangle") {
    // An empty colour turns the background off. What is inside goes in as XML: actions, conditions
    // or further boxes, whose places count from this box's corner. Anchor 0 counts from the upper
    // left, and anchor 4 from the middle. The two flags are written as 0 or 1.
    return fmt::format("<element><type>{}</type><id>{}</id><anchor>{}</anchor><x>{}</x><y>{}</y><width>{}"
                       "</width><height>{}</height><visible>{:d}</visible><backgroundenabled>{:d}</backgroundenabled>"
                       "<backgroundcolor>{}</backgroundcolor>{}</element>",
                       type, id, anchor, place.x, place.y, size.x, size.y, visible, !colour.empty(), colour, inside);
}

// Several of these can be strung together inside one box, as the gallery's sign does to fill its
// pop-up and then show it.
std::string OnClick(std::string_view type, std::string_view value, std::string_view target) {
    return fmt::format("<action><source>click</source><type>{}</type><actionvalue>{}</actionvalue><actiontarget>{}"
                       "</actiontarget></action>",
                       type, value, target);
}

// Goes into a box that is itself written as invisible. The box appears while the condition holds
// and falls back to invisible when it no longer does. The variable is named for each trigger, also
// for the language and the mouse.
std::string ShownWhile(std::string_view trigger, std::string_view value) {
    return fmt::format("<logicblock><logicproperty>visible</logicproperty><expression><newvalue>1</newvalue>"
                       "<condition><logictrigger>{}</logictrigger><variablename>list</variablename><logiccomparison>"
                       "equal</logiccomparison><comparevalue>{}</comparevalue></condition></expression>"
                       "</logicblock>",
                       trigger, value);
}

/// A room with a mark for everything that visitors can open. The tour's interface has a button for a map, a switch for
/// a yellow list, and a button for the tour's other language, which shows in blue.
void WriteRoom(const Path& tour) {
    // Pan grows towards the left: the marks at 20, 0 and -20 lie at about 88, 320 and 552 across
    // the screen, where the tests click.
    constexpr std::string_view marks = R"(
        <hotspot id="text" pan="20" tilt="8" skinid="ht_info" description="Some words"/>
        <hotspot id="film" pan="0" tilt="8" skinid="ht_video" url="film.mp4"/>
        <hotspot id="leaflet" pan="-20" tilt="8" skinid="ht_pdf" url="leaflet.pdf"/>
        <hotspot id="question" pan="20" tilt="-3" skinid="ht_lumo_question_mc">
            <custompropertyvalue variablename="lumo_question" value='
                {"MultipleChoice": {"question": "Which?", "answers": {"a": "One", "b": "Two"}, "answer": "a"}}
                {"Settings": {"report": {"filesave": true}}}'/>
        </hotspot>)";
    constexpr std::string_view languages = R"(<masternode><translations>
        <json>{"languages": ["de"], "projectLanguage": "en", "translations": {}}</json>
        <projecttranslation langcode="en" langname="English"/><projecttranslation langcode="de" langname="Deutsch"/>
        </translations></masternode>)";
    // On the screen this is 30 by 15 pixels. The button at {40, 40} thus has its middle near {35,
    // 27}, and the next ones follow 40 pixels apart, at 75, 115, 155 and 195.
    constexpr glm::ivec2 small{60, 30};
    WriteFile(tour / "pano.xml",
              fmt::format("<tour>{}{}</tour>", languages, WritePlace(tour, "room", {120, 90, 90}, std::string(marks))));
    WriteFile(tour / "skin.xml",
              "<skin><width>640</width><height>360</height><variable><name>list</name><type>boolean</type><initvalue>"
              "false</initvalue></variable><elements>" +
                  Box("button", 0, {40, 40}, small, true, "#ffffff", OnClick("togglevisible", "", "map")) +
                  Box("switch", 0, {120, 40}, small, true, "#ffffff", OnClick("setvariablevalue", "10", "list")) +
                  Box("german", 0, {200, 40}, small, true, "#ffffff", OnClick("changelanguage", "de", "")) +
                  Box("list", 0, {280, 40}, small, false, "#ffff00", ShownWhile("variable", "true")) +
                  Box("isGerman", 0, {360, 40}, small, false, "#0000ff", ShownWhile("language", "de")) +
                  Box("map", 4, {0, 0}, {200, 160}, false, "#c02020", "") + "</elements></skin>");
    // copy_file throws if the target exists, so a room can be written only once into the same
    // folder.
    std::filesystem::copy_file(Path(TestPaths::data) / "films/still.mp4", tour / "film.mp4");
    std::filesystem::copy_file(Folders::Assets() / "tours/lighthouse-point/media/leaflet.pdf", tour / "leaflet.pdf");
}

// The guide looks at one visitor's screen after the other while they have different things open.
// He must see what they see, his own view must come back clean, and no visitor's picture may
// change because of it.
TEST(Session, TheGuideSeesWhatEachVisitorHasOpenAndNobodyMoves) {
    constexpr glm::ivec2 followMe{57, 330}, text{88, 84}, film{320, 90}, leaflet{552, 84}, question{88, 215},
        one{240, 141}, answer{431, 207}, mapButton{35, 27};
    struct Sight {
        glm::ivec2 place;
        glm::ivec3 colour;
    };
    constexpr glm::ivec3 room{120, 90, 90}, plate{16, 39, 46};
    constexpr Sight words{{280, 70}, plate}, page{{230, 200}, {255, 255, 255}}, blue{{100, 200}, {0, 0, 255}},
        chosen{{106, 121}, {255, 203, 71}}, map{{320, 180}, {192, 32, 32}}, tourMenu{{320, 180}, plate},
        allTours{{520, 230}, {10, 26, 31}};

    Room ports;
    // Ben's view has to reach the guide over the slow line, along with everything else that Ben
    // sends.
    Wire wire(ports.sessionPort, true);
    Device guide(ports), anna(ports, {{"sChosenUserName", "Anna, guide"}}); // her name gives her the crown
    Device ben(ports, {{"sChosenUserName", "Ben"},
                       {"bAutoDetect", "0"},
                       {"sManualServerUrl", fmt::format("127.0.0.1:{}", wire.Port())}});
    Device cem(ports, {{"sChosenUserName", "Cem"}}); // he lacks the tour, and stays in the menu
    for (Device* device : {&guide, &anna, &ben}) WriteRoom(device->tours / "room");
    guide.Join(
        {"--edition", "guide", (guide.tours / "room").string(), "--set", "AppSessionSettings.nameMakesGuide=true"});
    ASSERT_TRUE(guide.Comes("room") && guide.Click(followMe)) << guide.Said();
    // One after the other, and Cem last, so that ctrl+1, ctrl+2 and ctrl+3 stand for Anna, Ben and
    // Cem.
    for (Device* visitor : {&anna, &ben}) {
        visitor->Join({});
        ASSERT_TRUE(visitor->Comes("room")) << visitor->Said();
    }
    cem.Join({});
    ASSERT_TRUE(cem.WaitUntil([&] { return cem.Log().find("does not open here") != std::string::npos; }));

    // Visitors count from 1. With 0 the guide returns to his own view.
    auto sees = [&](int visitor, const Sight& sight) {
        return guide.Act(fmt::format("key ctrl+{}", visitor)) && guide.Shows(sight.place, sight.colour);
    };
    /// What a device shows as soon as nothing moves any more, without the list of users and the bars.
    auto picture = [](Device& device) {
        std::vector<glm::ivec3> now, before;
        device.WaitUntil([&] {
            before = std::exchange(now, {});
            // Six rows of ten pixels. The first round has nothing to compare with, so at least two
            // are taken, a second apart, and two equal ones in a row end the wait.
            for (int y = 60; y < 240; y += 30)
                for (int x = 20; x < 420; x += 40) now.push_back(device.Pixel(x, y));
            std::this_thread::sleep_for(std::chrono::seconds(1));
            return now == before;
        });
        return now;
    };
    auto watchAll = [&](const Sight& annas, const Sight& bens) {
        std::vector<std::vector<glm::ivec3>> before{picture(anna), picture(ben), picture(cem)};
        // Anna comes twice, so that the guide also goes straight from one visitor to another and
        // back, and leaves from a visitor's view when he returns to his own.
        EXPECT_TRUE(sees(1, annas) && sees(2, bens) && sees(3, allTours) && sees(1, annas));
        // At the places where something of the visitors showed, the guide's own view must have
        // nothing but the wall.
        for (auto& sight : {annas, bens, allTours}) EXPECT_TRUE(sees(0, {sight.place, room}));
        EXPECT_TRUE(picture(anna) == before[0] && picture(ben) == before[1] && picture(cem) == before[2]);
    };
    auto close = [&] { return anna.Act("key Escape sleep 1") && ben.Act("key Escape sleep 1"); };

    // The wait for Ben's page comes first, so that the picture taken before watching already has
    // it.
    ASSERT_TRUE(anna.Click(text) && ben.Click(leaflet) && ben.Shows({320, 235}, page.colour));
    watchAll(words, page);
    ASSERT_TRUE(close() && anna.Click(film) && anna.Shows(blue.place, blue.colour));
    ASSERT_TRUE(ben.Click(question) && ben.Click(one));
    watchAll(blue, chosen);

    ASSERT_TRUE(sees(2, chosen) && ben.Click(answer) && ben.WaitFor("answered", {{"correct", true}}));
    // The guide presses nothing here. The view that he is watching must change by itself when Ben
    // answers.
    EXPECT_TRUE(guide.WaitUntil([&] { return guide.Pixel(chosen.place.x, chosen.place.y) != chosen.colour; }));
    ASSERT_TRUE(ben.WaitFor("ended") && anna.Act("key Escape sleep 1") && sees(0, {blue.place, room}));
    ASSERT_TRUE(anna.Click(mapButton) && ben.Act("key Escape sleep 1"));
    watchAll(map, tourMenu);

    for (Device* device : {&guide, &anna, &ben, &cem}) EXPECT_NE(device->End(), -1) << device->Said();
    // Ben's answer is saved on his device only, though the guide was watching while he gave it.
    EXPECT_EQ(FilesIn(ben.reports, ".html").size(), 1u);
    EXPECT_FALSE(std::filesystem::exists(guide.reports)) << "it was not the guide's answer";
}

// Follows the tour's whole state, such as language, list, map, film, text and answers, through
// each way in which leading can begin: by locking, joining, returning and starting anew.
TEST(Session, WhoeverIsLedHasWhatTheGuideHasWheneverThatBegins) {
    constexpr glm::ivec2 followMe{57, 330}, lock{87, 330}, text{88, 84}, film{320, 90}, question{88, 215},
        one{180, 141}, two{240, 173}, answer{431, 207}, mapButton{35, 27}, listSwitch{75, 27}, speakGerman{115, 27},
        startAgain{294, 225}, reallyStartAgain{409, 216}, leave{213, 330}, join{129, 330};
    struct Sight {
        glm::ivec2 place;
        glm::ivec3 colour;
    };
    constexpr glm::ivec3 room{120, 90, 90}, plate{16, 39, 46}, ticked{255, 203, 71};
    // Pairs such as list and noList look at one and the same pixel: yellow when the list is there,
    // the wall when it is not.
    constexpr Sight words{{250, 70}, plate}, blue{{200, 150}, {0, 0, 255}}, map{{320, 210}, {192, 32, 32}},
        list{{155, 27}, {255, 255, 0}}, noList{{155, 27}, room}, german{{195, 27}, {0, 0, 255}},
        notGerman{{195, 27}, room}, asked{{250, 205}, plate}, notAsked{{250, 205}, room}, tickedOne{{197, 141}, ticked},
        tickedTwo{{197, 173}, ticked}, rightAnswer{{93, 221}, {121, 217, 166}}, noAnswer{{93, 221}, plate};

    Room ports;
    Device guide(ports), anna(ports, {{"sChosenUserName", "Anna"}}), ben(ports, {{"sChosenUserName", "Ben"}}),
        cem(ports, {{"sChosenUserName", "Cem"}});
    const std::vector<Device*> all{&guide, &anna, &ben, &cem};
    for (Device* device : all) WriteRoom(device->tours / "room");
    // With no places it only moves the mouse away. A click that fails ends the row, and the mouse
    // then stays where it is.
    auto clicks = [](Device& device, std::initializer_list<glm::ivec2> places) {
        // Nothing lights up under a mouse at the edge.
        return std::ranges::all_of(places, [&](auto place) { return device.Click(place); }) &&
               device.Act("mousemove 630 250");
    };
    auto see = [](const std::vector<Device*>& devices, std::initializer_list<Sight> sights) {
        return std::ranges::all_of(devices, [&](Device* device) {
            return std::ranges::all_of(sights, [&](auto& sight) { return device->Shows(sight.place, sight.colour); });
        });
    };
    guide.Join({"--edition", "guide", (guide.tours / "room").string()});
    ASSERT_TRUE(guide.Comes("room") && guide.Click(followMe)) << guide.Said();
    for (Device* visitor : {&anna, &ben}) {
        visitor->Join({});
        ASSERT_TRUE(visitor->Comes("room")) << visitor->Said();
    }

    // Both are still free. Anna gets a list that the guide does not have and ticks another answer,
    // so that locking has something to put right and something to leave alone.
    ASSERT_TRUE(clicks(anna, {listSwitch, question, two}) && clicks(ben, {}));
    // Locking comes last, so the visitors must receive what was done before it, not only what
    // follows.
    ASSERT_TRUE(clicks(guide, {speakGerman, question, one, lock}));
    EXPECT_TRUE(see({&anna, &ben}, {german, noList, asked})) << "locked afterwards";
    EXPECT_TRUE(see({&anna}, {tickedTwo}) && see({&ben}, {tickedOne})) << "what she has ticked herself stays";
    cem.Join({});
    ASSERT_TRUE(cem.Comes("room") && clicks(cem, {}));
    EXPECT_TRUE(see({&cem}, {german, noList, asked, tickedOne})) << "joined afterwards";

    // Ben leaves with his answer given. What the guide does next must not reach him until he joins
    // again.
    ASSERT_TRUE(clicks(ben, {answer}) && ben.WaitFor("answered", {{"correct", true}}) && clicks(ben, {leave}));
    ASSERT_TRUE(guide.Act("key Escape sleep 1") && clicks(guide, {listSwitch, mapButton}));
    // Ben is not among these devices, since he is on his own now.
    EXPECT_TRUE(see({&guide, &anna, &cem}, {notAsked, german, list, map}));
    ASSERT_TRUE(clicks(guide, {film}) && clicks(ben, {join}));
    EXPECT_TRUE(see(all, {blue})) << "returned";
    // The film lies over the list and the map, so they can be checked only after it closes. Ben's
    // answer must have outlasted his return.
    ASSERT_TRUE(guide.Act("key Escape sleep 1"));
    EXPECT_TRUE(see(all, {german, list, map}) && see({&ben}, {rightAnswer}));

    ASSERT_TRUE(clicks(guide, {mapButton, text}) && see(all, {words}));
    // Ben's answer shows on the guide's screen only while he is watched. With ctrl+0 the guide's
    // own question must be unanswered again.
    ASSERT_TRUE(guide.Act("key ctrl+2") && see({&guide}, {words, german, list, rightAnswer})) << "watched";
    ASSERT_TRUE(guide.Act("key ctrl+0") && see({&guide}, {noAnswer}));
    EXPECT_TRUE(see(all, {words, german, list}));

    // The first Escape closes the text, and the second opens the menu. Ben leaves beforehand and
    // so keeps his language and his answer until he joins again.
    ASSERT_TRUE(clicks(ben, {leave}) && guide.Act("key Escape sleep 1 key Escape sleep 1") &&
                clicks(guide, {startAgain, reallyStartAgain}));
    EXPECT_TRUE(see({&guide, &anna, &cem}, {notGerman, noList, noAnswer}) && see({&ben}, {german, rightAnswer}));
    ASSERT_TRUE(clicks(ben, {join}));
    EXPECT_TRUE(see({&ben}, {notGerman, noList, noAnswer})) << "begun anew";
    ASSERT_TRUE(clicks(guide, {question}));
    EXPECT_TRUE(see(all, {asked}));
    for (Device* device : all) EXPECT_NE(device->End(), -1) << device->Said();
}

/// Two rooms. A mark in the first opens a pop-up of the tour's interface, as in most real tours: with a film, a long
/// text, and a bar that closes it. The bar's cross looks different under the mouse. A button leads to the second room.
void WriteGallery(const Path& tour) {
    std::string story;
    // 89 sentences, each different: "1 cats and 1 dogs. 4 cats and 2 dogs." and so on. They do not
    // fit into the box, and a scrolled text never looks like the beginning.
    for (int line = 1; line < 90; line++) story += fmt::format("{} cats and {} dogs. ", line * line, line);
    std::string mark = fmt::format(R"(<hotspot id="cat" pan="0" tilt="0" skinid="ht_story" description="{}" )"
                                   R"(url="film.mp4"/>)",
                                   story);
    WriteFile(tour / "pano.xml", "<tour>" + WritePlace(tour, "hall", {120, 90, 90}, mark) +
                                     WritePlace(tour, "yard", {90, 90, 130}, "") + "</tour>");
    // Both crosses have the same place, and the yellow one comes on top while the mouse is over
    // the bar. Neither has an action: the click closes the pop-up through the bar that holds them.
    std::string cross =
        Box("cross", 0, {500, 10}, {40, 40}, true, "#ffffff", "") +
        Box("cross_active", 0, {500, 10}, {40, 40}, false, "#ffff00", ShownWhile("mouseoverparent", "true"));
    // The pop-up covers 100 to 380 across and 70 to 260 down on the screen. Its film has its
    // middle at {170, 144}, its text at {305, 180} and its cross at {360, 85}, where the test
    // clicks.
    WriteFile(
        tour / "skin.xml",
        "<skin><width>640</width><height>360</height><elements>" +
            Box("ht_story", 4, {0, 0}, {0, 0}, true, "",
                Box("sign", 4, {0, 0}, {60, 60}, true, "#ffffff",
                    OnClick("settext", "$(hu)", "film") + OnClick("settext", "$(hd)", "words") +
                        OnClick("show", "", "popup")),
                "hotspot") +
            Box("on", 0, {40, 40}, {60, 30}, true, "#ffffff", OnClick("gotonext", "{yard}", "")) +
            Box("popup", 0, {200, 140}, {560, 380}, false, "#202020",
                Box("film", 0, {20, 80}, {240, 136}, true, "",
                    "<autoplay>1</autoplay><loop>1</loop>" + OnClick("playpausesound", "1", "film"), "video") +
                    Box("words", 0, {280, 80}, {260, 280}, true, "",
                        "<scrollbar>1</scrollbar><wordwrap>1</wordwrap><textcolor>#ffffff</textcolor>", "text") +
                    Box("top", 0, {0, 0}, {560, 60}, true, "", OnClick("hide", "", "popup") + cross, "container")) +
            "</elements></skin>");
    std::filesystem::copy_file(Path(TestPaths::data) / "films/seconds.mp4", tour / "film.mp4");
}

// A pop-up counts as the same when film and text agree, so the film's second and the scrolled
// position have to reach the others too. This is tried with visitors who were there, who come
// later and who return, and after the guide has watched one.
TEST(Session, AClassSeesWhatItsGuideShowsInThePopUpsOfATour) {
    constexpr glm::ivec2 followMe{57, 330}, sign{320, 180}, film{170, 144}, words{305, 180}, cross{360, 85}, on{35, 27},
        lock{476, 330}; // the guide's bar makes way for the pop-up
    constexpr glm::ivec3 yard{90, 90, 130};
    Room ports;
    Device guide(ports), anna(ports, {{"sChosenUserName", "Anna"}}), ben(ports, {{"sChosenUserName", "Ben"}});
    const std::vector<Device*> all{&guide, &anna, &ben};
    for (Device* device : all) WriteGallery(device->tours / "gallery");
    /// The film's colour tells its second.
    auto popUp = [](const Device& device) {
        // The film's pixel comes first, since areAlike() treats it differently. The other 3900 are
        // a grid over the text, close enough to notice when its lines have moved.
        std::vector<glm::ivec3> pixels{device.Pixel(film.x, film.y)};
        for (int y = 115; y < 245; y += 2)
            for (int x = 245; x < 365; x += 2) pixels.push_back(device.Pixel(x, y));
        return pixels;
    };
    /// Each device rounds colours by itself, and a watched visitor's pointer is seen.
    auto areAlike = [](const std::vector<glm::ivec3>& some, const std::vector<glm::ivec3>& others) {
        size_t unlike = 0;
        // Of 3901 pixels up to 194 may differ by more than 12, enough for a pointer but not for
        // shifted lines. The film's pixel must match exactly, because it stands for the time. Both
        // lists must be equally long.
        for (size_t i = 0; i < some.size(); i++) unlike += glm::distance(glm::vec3(some[i]), glm::vec3(others[i])) > 12;
        return some[0] == others[0] && unlike < some.size() / 20;
    };
    auto seesTheSame = [&](Device& device) {
        // Both screens are read anew at each attempt, so it does not matter which of them changes
        // last.
        return device.WaitUntil([&] { return areAlike(popUp(device), popUp(guide)); });
    };

    guide.Join({"--edition", "guide", (guide.tours / "gallery").string()});
    ASSERT_TRUE(guide.Comes("hall") && guide.Click(followMe)) << guide.Said();
    anna.Join({});
    ASSERT_TRUE(anna.Comes("hall")) << anna.Said();
    // The film starts by itself, runs for a second and is stopped by the click. From then on its
    // colour stands still and can be compared. Locking comes last, so Anna must get all this
    // afterwards.
    ASSERT_TRUE(guide.Click(sign) && guide.Act("sleep 1") && guide.Click(film) && guide.Click(lock));
    EXPECT_TRUE(seesTheSame(anna)) << "it was open before";
    auto top = popUp(guide);
    // Button 5 is the mouse wheel turned down, here by eight steps over the text.
    ASSERT_TRUE(guide.Act(fmt::format("mousemove {} {} click --repeat 8 --delay 100 5 sleep 1", words.x, words.y)));
    // The text must have moved on the guide's own screen, or the comparison with Anna would prove
    // nothing.
    EXPECT_TRUE(!areAlike(popUp(guide), top) && seesTheSame(anna)) << "scrolled";

    // The pop-up belongs to the tour's interface and not to the place, so it stays open on the way
    // to the second room.
    ASSERT_TRUE(guide.Click(on) && guide.Comes("yard") && anna.Comes("yard"));
    ben.Join({});
    ASSERT_TRUE(ben.Comes("yard"));
    EXPECT_TRUE(seesTheSame(ben)) << "joined afterwards";
    anna.Kill();
    anna.Join({});
    ASSERT_TRUE(anna.Comes("yard"));
    EXPECT_TRUE(seesTheSame(anna)) << "returned";
    auto before = popUp(guide);
    // The long sleeps are needed because the screen is read only once after each of them, without
    // waiting for a match.
    ASSERT_TRUE(guide.Act("key ctrl+1 sleep 3"));
    EXPECT_TRUE(areAlike(popUp(guide), before) && guide.Act("key ctrl+0 sleep 3") && areAlike(popUp(guide), before))
        << "watched";

    ASSERT_TRUE(guide.Click(cross));
    // Where the film was, the wall of the second room must show again on each device.
    for (Device* device : all) EXPECT_TRUE(device->Shows(film, yard)) << "closed";
    for (Device* device : all) EXPECT_NE(device->End(), -1) << device->Said();
}

} // namespace
} // namespace lumora
