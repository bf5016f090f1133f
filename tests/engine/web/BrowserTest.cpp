/*
 * Loads real pages into a WebView and checks what comes of them: pixels on the screen, answers of
 * the page's scripts, and requests at a local web server. Callbacks set up by the fixture turn the
 * page's events into shown, failure and messages, which outlive a load. A test serves or writes a
 * page, loads it, steps the world until one of these changes, and then acts by simulated input or
 * by script. Opens clears failure and compares shown with its earlier count; a test that calls
 * Load itself has to take care of both where a page came before.
 */
#include "engine/web/Browser.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Renderer.h"
#include "engine/net/TcpSocket.h"
#include "engine/net/UdpSocket.h"
#include "engine/pointers/Pointers.h"
#include "engine/sound/SoundMixer.h"
#include "engine/ui/Interface.h"
#include "engine/web/WebView.h"
#include "support/Films.h"
#include "support/NetworkWithProxy.h"
#include "support/TestDisplay.h"
#include "support/TestWorld.h"
#include "support/WebServer.h"

#include <csignal>

namespace lumora {

namespace {

/// The machine's own browser shows a page of 400 by 300 pixels in the upper left corner.
struct BrowserTest : testing::Test {
    BrowserTest() {
        // A count rather than a flag, so that a wait can tell a new page from one shown earlier.
        view.onShown.Add(view, [this] { shown++; });
        view.Page().onFailed.Add(view, [this](auto& why) { failure = why; });
        view.Page().onMessage.Add(view, [this](auto& text) { messages.push_back(text); });
    }
    // Returns false when the limit of 90 is reached first, so a condition that never comes true
    // fails the test instead of blocking it.
    bool Until(const std::function<bool()>& condition) { return world.StepUntil(condition, 90); }
    // Serves the markup behind a prelude that removes the body's margin, so that page coordinates
    // start in the corner, and defines say() as the way to messages. The count is read before
    // Load, or the new page could be missed. The wait also ends on a failure, which then makes the
    // result false.
    bool Opens(const std::string& html, const std::string& path = "/page.html") {
        server.Serve(path, {"<!DOCTYPE html><body style='margin:0'><script>say=lumora.postMessage</script>" + html});
        int before = shown;
        failure.reset();
        view.Load(Address::OfProgram(server.Address(path)));
        return Until([&] { return shown > before || failure; }) && !failure;
    }
    // Steps the world until the script's result is there and returns it as text: a script ending
    // in 1 gives "1". A promise is waited for, too. It always asks the fixture's own view.
    std::string Run(const std::string& script) {
        auto answer = view.Page().Run(script);
        return Until([&] { return answer.Ready(); }) ? answer.Take() : "no answer";
    }
    // The script runs anew on each try, so it must bear repetition.
    bool Becomes(const std::string& script, const std::string& value) {
        return Until([&] { return Run(script) == value; });
    }
    // Takes all equal messages out of the list, so that a later call waits for a new one. Other
    // messages stay and can still be checked.
    bool Says(const std::string& text) {
        return Until([&] { return std::erase(messages, text) > 0; });
    }
    /// Converts a point of the page, in its pixels, to the screen.
    glm::vec2 OnScreen(glm::vec2 point) const { return glm::vec2(0, 720) + point * glm::vec2(zoom, -zoom); }
    void Click(glm::vec2 point) {
        // Screen rows count from the bottom. With a zoom of 2 the page's point (150, 20) is (0 +
        // 300, 720 - 40) = (300, 680) on the screen.
        world.input.MoveMouse(OnScreen(point));
        world.Step();
        world.input.Press();
        world.Step();
        world.input.Release();
        world.Step();
    }
    // Keys pressed on world.input beforehand stay down meanwhile, which is how a test forms a
    // combination such as Control and V.
    void Press(Key key) {
        world.input.Press(key);
        world.Step();
        world.input.Release(key);
        world.Step();
    }
    bool Sees(glm::vec2 point, glm::ivec3 colour) {
        // Draws and captures a fresh picture on each try, since a page's changes reach the screen
        // some steps later. The colour may be off by a distance below 12: 6 in each of the three
        // channels gives about 10.4 and passes, 7 gives about 12.1 and does not.
        return Until([&] {
            Renderer renderer;
            world.Step();
            Image seen = Display::Capture();
            glm::ivec2 pixel = OnScreen(point);
            const uint8_t* there = seen.Pixel(pixel.x, pixel.y);
            return glm::distance(glm::vec3(there[0], there[1], there[2]), glm::vec3(colour)) < 12;
        });
    }
    // Compares the whole target, so a path with a query would not match the bare path.
    bool WasAsked(std::string_view target) const {
        return std::ranges::count(server.Requests(), target, &WebServer::Request::target) > 0;
    }

    // Members are built in this order: the display and the world come first, and ground must exist
    // before the view that is created in it.
    TestDisplay display{1280, 720};
    TestWorld world;
    Pointers pointers;
    Interface interface;
    WebServer server;
    Rectangle& ground = Rectangle::Create("Ground", Canvas::CreateOnScreen("Canvas")).Pin({0, 1}, {0, 0}, {400, 300});
    WebView& view = WebView::Create("Page", ground);
    // Screen pixels per page pixel. It does not follow view.resolution, so a test that changes the
    // resolution or the size of ground has to set it as well.
    float zoom = 1;
    int shown = 0;
    std::optional<PageFailure> failure;
    std::vector<std::string> messages;
    /// While an answer is pending, the world's time does not run ahead of the browser's.
    std::pair<Pending<int>, Pending<int>::Giver> pace = Pending<int>::Create();
};

} // namespace

TEST_F(BrowserTest, APageIsSeenClickedTypedIntoAndScrolled) {
    // The fixture has created its view by now, but that alone starts no browser.
    EXPECT_FALSE(Browser::Instance());
    // 400 by 300 page pixels fill 800 by 600 on the screen, hence the zoom of 2.
    ground.Pin({0, 1}, {0, 0}, {800, 600});
    view.resolution = {400, 300};
    zoom = 2;
    // Set before the first load, while there is no browser yet. The value is static, so it is
    // cleared again below for the tests that follow.
    Browser::language = "de-AT";
    ASSERT_TRUE(Opens(R"x(<title>Tides</title>
        <div style="height:50px;width:200px;background:red" onclick="this.style.background='blue';say({x:event.x})"></div>
        <form onsubmit="say(a.value+'|'+b.value);return false"><input id=a style="height:40px"><input id=b><button></form>
        <div style="width:2000px;height:2000px"></div>)x"));
    EXPECT_EQ(view.Page().title, "Tides");
    EXPECT_EQ(Run("navigator.language"), "de-AT");
    Browser::language.clear();
    // The red block is 200 wide, so these points lie 5 page pixels to either side of its right
    // edge. A wrong scale would shift the edge past one of them.
    EXPECT_TRUE(Sees({195, 45}, {255, 0, 0}) && Sees({205, 45}, {255, 255, 255}));
    Click({150, 20});
    EXPECT_TRUE(Says(R"({"x":150})") && Sees({150, 20}, {0, 0, 255}));

    // The first field begins below the block at 50 and is 40 high, so 70 falls inside it.
    Click({20, 70});
    EXPECT_TRUE(Until([&] { return view.Typing(); }));
    // Backspace removes the x again and Tab moves on to the second field.
    world.input.Type("Ebbe ü.x");
    Press(Key::Backspace);
    Press(Key::Tab);
    world.input.SetClipboard("Flut");
    world.input.Press(Key::LeftControl);
    // Pastes, undoes and redoes, so "Flut" is in the field in the end only if all three
    // combinations work or the last two both do nothing.
    for (Key key : {Key::V, Key::Z, Key::Y}) Press(key);
    world.input.Release(Key::LeftControl);
    // With two text fields, Enter submits a form only if it has a submit button. That is what the
    // empty button in the markup is for.
    Press(Key::Enter);
    EXPECT_TRUE(Says("Ebbe ü.|Flut"));

    // A click on the empty area takes the focus from the field, which ends typing.
    Click({300, 200});
    EXPECT_TRUE(Until([&] { return !view.Typing(); }));
    // One unit of the wheel moves the page by 100 of its pixels, and a negative y scrolls down.
    // The block of 2000 by 2000 gives room in both directions.
    world.input.Next().wheel = {1, -2};
    EXPECT_TRUE(Becomes("scrollX+','+scrollY", "100,200")) << Run("scrollX+','+scrollY");
}

TEST_F(BrowserTest, WhatLiesBehindShowsThroughAndAListOpensWithinThePage) {
    ground.GetObject().Add<Plate>().SetTint({0, 1, 0, 1});
    view.transparent = true;
    // Form kits give lists a look of their own.
    for (std::string look : {"", "select{appearance:none}"}) {
        ASSERT_TRUE(
            Opens("<style>" + look +
                  "</style><select style='height:30px;width:100px' oninput=say(value)>"
                  "<option style='height:40px'>a<option style='height:40px;background:red!important'>b</select>"));
        // Nothing of the page lies at this point, so the green plate behind it must be visible.
        EXPECT_TRUE(Sees({300, 200}, {0, 255, 0}));
        Click({50, 15});
        // The open list begins below the select at about 30. Its first entry reaches to about 70
        // and the second to about 110, so 95 is in the red one, and 85 is to the right of its
        // letter.
        ASSERT_TRUE(Sees({85, 95}, {255, 0, 0})) << look;
        Click({85, 95});
        EXPECT_TRUE(Says("b"));
    }
}

TEST_F(BrowserTest, EscapeClosesAnOpenListAndNotThePage) {
    ASSERT_TRUE(Opens("<select size=1 style='height:30px;width:100px'><option style='height:40px'>a"
                      "<option style='height:40px;background:red!important'>b</select>"));
    Click({50, 15});
    // The picture and TakesEscape are awaited separately, as one may change before the other.
    // Pressing Escape earlier could miss the list.
    ASSERT_TRUE(Sees({85, 95}, {255, 0, 0}) && Until([&] { return view.TakesEscape(); }));
    Press(Key::Escape);
    EXPECT_TRUE(Sees({85, 95}, {255, 255, 255}) && Until([&] { return !view.TakesEscape(); }));
}

TEST_F(BrowserTest, ThinLinesStayWhereAPageIsShownSmaller) {
    // 500 page pixels on 400 screen pixels give the zoom of 0.8.
    view.resolution = {500, 375};
    zoom = 0.8f;
    std::string lines;
    // A spacing of 11 becomes 8.8 on the screen, so the lines meet the pixel grid at different
    // offsets: 0, 8.8, 17.6 and so on. Each is just 0.8 pixels thick, and plain picking of pixels
    // could drop some of them.
    for (int i = 0; i < 10; i++) lines += fmt::format("<hr style='position:absolute;top:{}px'>", 11 * i);
    ASSERT_TRUE(Opens("<style>hr{margin:0;border:0;height:1px;width:200px;background:#000}</style>" + lines +
                      "<i style='position:absolute;left:300px;width:50px;height:50px;background:red'>"));
    // The red box tells that the page has been drawn. The capture below is taken once and not
    // repeated, so it must not come too early.
    ASSERT_TRUE(Sees({325, 25}, {255, 0, 0}));
    Image seen = Display::Capture();
    for (int i = 0; i < 10; i++) {
        // The half aims at the middle of a line. For i = 1 this is 720 - 11.5 * 0.8 = 710.8, cut
        // to 710, and rows 709 to 711 are searched. For i = 0 it is 719, the topmost row, so the
        // loop has to stop there.
        int darkest = 255, middle = int(OnScreen({100, 11 * i + 0.5f}).y);
        for (int y = middle - 1; y <= std::min(middle + 1, 719); y++)
            darkest = std::min(darkest, int(seen.Pixel(80, y)[0]));
        EXPECT_LT(darkest, 200) << i;
    }
}

TEST_F(BrowserTest, WhatAPageTellsIsShownButNotWithoutEnd) {
    std::vector<std::string> told;
    // Answers at once. The question mark records which kind of dialog came, so the comparison
    // below also proves that an alert is no question.
    view.Page().ask = [&](auto& text, bool isQuestion, auto answer) {
        told.push_back(text + (isQuestion ? "?" : ""));
        answer(true);
    };
    ASSERT_TRUE(Opens("<p>A form"));
    EXPECT_EQ(Run("alert('Your name, please'); 1"), "1");
    EXPECT_EQ(told, std::vector<std::string>{"Your name, please"});
    // All hundred alerts return to the script, or i would not reach 100, yet fewer than ten in
    // total, the first one included, get to the handler.
    EXPECT_EQ(Run("let i = 0; while (i < 100) { alert('Again'); i++ } i"), "100");
    EXPECT_LT(told.size(), 10u);
}

TEST_F(BrowserTest, APageWaitsForItsUsersAnswerHoweverLongItTakes) {
    std::function<void(bool)> answer;
    view.Page().ask = [&](auto& question, bool isQuestion, auto give) {
        EXPECT_TRUE(isQuestion && question == "Really send?");
        // Keeps the answer for later instead of giving it, so the page's script stays blocked in
        // confirm().
        answer = give;
    };
    ASSERT_TRUE(Opens("<p>A form"));
    // Not the fixture's Run, which would wait for a result that cannot come before the test has
    // answered.
    auto sent = view.Page().Run("confirm('Really send?')");
    ASSERT_TRUE(Until([&] { return answer != nullptr; }));
    // Lets three times the browser's patience pass on the world's clock. A page that waits for its
    // user must not be taken for one that hangs.
    for (double waited = 0; waited < 3 * Browser::patience; waited++) {
        world.clock->Advance(1);
        world.Step();
    }
    EXPECT_FALSE(failure || sent.Ready());
    answer(true);
    ASSERT_TRUE(Until([&] { return sent.Ready(); }));
    EXPECT_EQ(sent.Take(), "true");
}

TEST_F(BrowserTest, APageGetsNothingOfTheMachine) {
    WriteFile(world.folder / "secret.html", "secret");
    std::string file = "file://" + (world.folder / "secret.html").string();
    view.Load(Address::OfProgram(file));
    // Checked without a step in between: the refusal is reported during Load.
    EXPECT_TRUE(failure);

    server.Serve("/virus.bin", {.body = "x", .headers = {{"Content-Disposition", "attachment"}}});
    // The second message proves that the frame's script got past the first call, whose text must
    // not arrive.
    server.Serve("/frame.html", {"<script>lumora.postMessage('from the frame');parent.postMessage(1,'*')</script>"});
    view.Page().mayOpen = [](const std::string& to) { return !to.ends_with("/forbidden"); };
    ASSERT_TRUE(
        Opens("<script>onmessage=()=>say('frame has run')</script><a href=/second.html target=_blank>onward</a>"
              "<iframe src=/frame.html></iframe><iframe src=/virus.bin></iframe><iframe src=/forbidden></iframe>"));
    EXPECT_TRUE(Says("frame has run"));
    EXPECT_EQ(messages.size(), 0u);
    // No handler for questions is set here: alert returns, confirm yields false, and the script is
    // not held up by the window it asked for.
    EXPECT_EQ(Run("alert(1);window.open('/window');confirm('Sure?')"), "false");
    EXPECT_EQ(Run("fetch('" + file + "').then(()=>'read',()=>'refused')"), "refused");
    // Code 1 is the standard's "permission denied".
    EXPECT_EQ(Run("new Promise(r=>navigator.geolocation.getCurrentPosition(()=>r('found'),e=>r(e.code)))"), "1");
    EXPECT_EQ(Run("navigator.mediaDevices.getUserMedia({audio:true,video:true}).then(()=>'on',()=>'off')"), "off");

    // Half of a surrogate pair has no form in UTF-8, so the replacement character takes its place.
    EXPECT_EQ(Run("'cut \\ud83d'"), "cut \ufffd");
    // Screen capture may be asked for only after a user's action, so the request waits for a
    // click. The handler removes itself, or the next click would run it again.
    Run("onclick=()=>{onclick=null;navigator.mediaDevices.getDisplayMedia().catch(e=>say(e.name))}");
    // The frames are 300 by 150 by default, plus borders, and would swallow a click. This point is
    // to the right of the first one, on the page itself.
    Click({372, 100});
    EXPECT_TRUE(Says("NotAllowedError"));

    Run("onclick=()=>{onclick=null;window.open();say('goes on')}");
    Click({372, 100});
    EXPECT_TRUE(Says("goes on"));

    // A link that would open a new window opens here instead, and changes by the click are still drawn.
    server.Serve("/second.html", {"<body style='background:blue'>"});
    // The link stands on the same line as the first frame, whose bottom edge is its baseline, so
    // it is found near 145 and not at the top.
    Click({15, 145});
    EXPECT_TRUE(Sees({300, 200}, {0, 0, 255}));
    EXPECT_EQ(view.Page().address, server.Address("/second.html"));
    EXPECT_FALSE(WasAsked("/window") || WasAsked("/forbidden"));
}

TEST_F(BrowserTest, APageOfATourFromTheInternetReachesNothingAtItsViewersHome) {
    Address tour = Address::OfTour("http://tours.invalid/tour/").AnsweredBy("11.0.0.1");
    UdpSocket stun;
    TcpSocket turn;
    // Real sockets stand in for the WebRTC servers, so that any packet would be noticed. Port 0
    // lets the system choose a free one.
    ASSERT_TRUE(stun.Open() && turn.Listen(0));
    std::string home = server.Address("/home");
    // The page is given, as the stranger's server is not there.
    view.Load(tour.Named("page.html"), "<script>say=lumora.postMessage</script><iframe src='" + home +
                                           "'></iframe><img src='" + home + "'><link rel=preload as=fetch href='" +
                                           home + "'>");
    ASSERT_TRUE(Until([&] { return shown > 0 || failure; }) && !failure);
    // Four spellings of this machine, among them the short form of the IPv4 address and its IPv6
    // mapping. Comparing the text of the host would not catch them all.
    for (std::string host : {"127.0.0.1", "localhost", "127.1", "[::ffff:127.0.0.1]"}) {
        std::string address = Replace(home, "127.0.0.1", host);
        // Without no-cors, the missing permission of another origin would also end in "refused"
        // and prove nothing.
        EXPECT_EQ(Run("fetch('" + address + "',{mode:'no-cors',method:'POST',body:'x'}).then(()=>'in',()=>'refused')"),
                  "refused")
            << host;
        EXPECT_EQ(Run("new Promise(r=>{let s=new WebSocket('ws" + address.substr(4) +
                      "');s.onopen=()=>r('in');s.onerror=()=>r('refused')})"),
                  "refused")
            << host;
    }
    // Neither the beacon nor the worker reports back here. Whether they got through shows in the
    // server's list of requests at the end.
    Run("navigator.sendBeacon('" + home + "');new Worker(URL.createObjectURL(new Blob([\"fetch('" + home +
        "')\"])));0");
    // The doubled braces are fmt's escapes. Without a data channel the offer would have nothing to
    // connect, and no server would be contacted; setting the local description starts the search,
    // and the second of waiting gives packets time to arrive.
    EXPECT_EQ(Run(fmt::format("let c=new RTCPeerConnection({{iceServers:[{{urls:'stun:127.0.0.1:{}'}},"
                              "{{urls:'turn:127.0.0.1:{}?transport=tcp',username:'a',credential:'b'}}]}});"
                              "c.createDataChannel('a');c.createOffer().then(o=>c.setLocalDescription(o));"
                              "new Promise(r=>setTimeout(()=>r('waited'),1000))",
                              stun.Port(), turn.Port())),
              "waited");
    EXPECT_FALSE(stun.Receive(0) || turn.Accept());

    // The whole page goes there: by itself, by a form, and by the tour.
    for (std::string leave : {"location='" + home + "'", std::string("document.forms[0].submit()")}) {
        view.Load(tour.Named("page.html"), "<form method=post action='" + home + "'></form><p>" + leave);
        int before = shown;
        ASSERT_TRUE(Until([&] { return shown > before; }));
        Run(leave);
        EXPECT_TRUE(Until([&] { return !view.Page().address.starts_with("http://tours."); })) << view.Page().address;
    }
    // Leaving the page above may have set a failure, which would end the next wait at once.
    failure.reset();
    view.Load(tour.Named(home));
    ASSERT_TRUE(Until([&] { return failure.has_value(); }));
    EXPECT_EQ(failure->reason, Failure::Kind::OwnNetwork);
    // Covers the whole test: none of the attempts above may have reached the server.
    EXPECT_TRUE(server.Requests().empty());
}

TEST_F(BrowserTest, TheSameViewShowsPagesOfAskersWithOtherLimits) {
    server.Serve("/in.html", {"<body style='background:blue'><img src=a.png><img src=b.png>"});
    Address school = Address::OfTour(server.Address("/")).AnsweredBy("127.0.0.1");
    Address stranger = Address::OfTour("http://tours.invalid/").AnsweredBy("11.0.0.1");
    // The askers alternate within one view, so limits left over from the page before would show in
    // either direction.
    for (auto& [asker, isAllowed] : {std::pair(school, true),
                                     {stranger, false},
                                     {Address::OfProgram(""), true},
                                     {school, true},
                                     {stranger, false}}) {
        failure.reset();
        int before = shown;
        view.Load(asker.Named(server.Address("/in.html")));
        EXPECT_TRUE(Until([&] { return shown > before || failure; }));
        EXPECT_EQ(!failure, isAllowed);
    }
    // Three of the five loads are allowed, and each must ask for the picture again. The two
    // refused ones add nothing.
    EXPECT_EQ(std::ranges::count(server.Requests(), "/a.png", &WebServer::Request::target), 3);
}

TEST_F(BrowserTest, BehindAProxyPagesGoThroughItAndKeepTheirLimits) {
    WebServer proxy;
    // Answers whatever it is asked for, so a title "By proxy" proves which way the page came.
    proxy.Handle([](auto&) { return WebServer::Answer{.body = "<title>By proxy</title>", .type = "text/html"}; });
    NetworkWithProxy network(Replace(proxy.Address(""), "//", "//anna:geheim@"), "127.0.0.1");
    Address tour = Address::OfTour("http://tours.invalid/").AnsweredBy("tours.invalid");
    for (auto& asker : {Address::OfProgram("http://tours.invalid/"), tour}) {
        int before = shown;
        view.Load(asker);
        ASSERT_TRUE(Until([&] { return shown > before || failure; }) && !failure);
        EXPECT_EQ(view.Page().title, "By proxy");
    }
    // The tour was the last asker in the loop, so these scripts run under its limits.
    EXPECT_EQ(Run("fetch('" + server.Address("/") + "',{mode:'no-cors'}).then(()=>'in',()=>'refused')"), "refused");
    EXPECT_EQ(Run("fetch('http://192.168.0.1/',{mode:'no-cors'}).then(()=>'in',()=>'refused')"), "refused");
    // Has to be checked before Opens below, which asks this server itself.
    EXPECT_TRUE(server.Requests().empty());
    // The private address must not be passed on to the proxy either, as the proxy could reach it.
    for (auto& request : proxy.Requests())
        EXPECT_TRUE(request.target.starts_with("http://tours.invalid")) << request.target;
    // The player's own page server is always there for those without limits.
    ASSERT_TRUE(Opens("own"));
}

TEST_F(BrowserTest, ItsSoundObeysThePlayerAlsoInAFrameFromElsewhere) {
    // The page measures the real output of the frame's sound, whose own volume says 0.5.
    server.Serve("/tone.html", {R"x(<script>
        const samples = new Int16Array(8000).map((_, i) => i % 20 < 10 ? 32000 : -32000);
        const head = new Uint32Array([0x46464952, 16036, 0x45564157, 0x20746d66, 16, 0x10001, 8000, 16000, 0x100002, 0x61746164, 16000]);
        const tone = Object.assign(new Audio(URL.createObjectURL(new Blob([head, samples]))), {loop: true, volume: .5});
        const context = new AudioContext({sampleRate: 8000}), ear = new AnalyserNode(context), heard = new Float32Array(256);
        context.createMediaElementSource(tone).connect(ear).connect(context.destination);
        tone.play();
        setInterval(() => {
            ear.getFloatTimeDomainData(heard);
            parent.postMessage(tone.volume + ' ' + Math.max(...heard).toFixed(1), '*');
        }, 50);</script>)x"});
    // The same server under another host name is another origin, so the page around the frame
    // cannot reach into it and learns the values by message.
    std::string elsewhere = Replace(server.Address("/tone.html"), "127.0.0.1", "localhost");
    ASSERT_TRUE(
        Opens("<script>onmessage=e=>heard=e.data</script><iframe allow=autoplay src=" + elsewhere + "></iframe>"));
    // First the volume the frame's script sees, then the measured peak: 32000 of 32768 times 0.5
    // is about 0.49, shown as 0.5. With a master volume of 0.4 it becomes about 0.2, and with half
    // of that about 0.1. The first number must stay, since the page's own setting is not touched.
    EXPECT_TRUE(Becomes("heard", "0.5 0.5")) << Run("heard");
    SoundMixer::Get().masterVolume = 0.4f;
    EXPECT_TRUE(Becomes("heard", "0.5 0.2"));
    SoundMixer::userVolume = 0.5f;
    EXPECT_TRUE(Becomes("heard", "0.5 0.1")) << "the user's own volume counts, too";
    // Back to full, so that the silence below comes from muting alone. The value is static and
    // would also outlive this test.
    SoundMixer::userVolume = 1;
    SoundMixer::Get().muted = true;
    EXPECT_TRUE(Becomes("heard", "0.5 0.0"));
}

TEST_F(BrowserTest, TellsWhileASoundPlaysThatWillEndByItself) {
    ASSERT_TRUE(Opens(R"x(<script>
        const head = new Uint32Array([0x46464952, 16036, 0x45564157, 0x20746d66, 16, 0x10001, 8000, 16000, 0x100002, 0x61746164, 16000]);
        const tone = new Audio(URL.createObjectURL(new Blob([head, new Int16Array(8000)])));</script>)x"));
    // Waits until playing has begun, or the check that plays is false would pass too early. The
    // samples are all zero, so what counts is that the sound plays, not that it can be heard.
    EXPECT_EQ(Run("tone.loop = true; tone.play().then(() => 'plays')"), "plays");
    EXPECT_FALSE(view.Page().plays) << "without end";
    Run("tone.pause(); tone.loop = false; tone.play()");
    EXPECT_TRUE(Until([&] { return view.Page().plays; }));
    EXPECT_TRUE(Until([&] { return !view.Page().plays; }));
    Run("tone.play()");
    // Leaves the page in the middle of the sound, whose end will then never be reported.
    ASSERT_TRUE(Until([&] { return view.Page().plays; }) && Opens("another page"));
    EXPECT_FALSE(view.Page().plays);
}

TEST_F(BrowserTest, TwoPagesLiveSideBySideAndWrittenOnesFindWhatLiesBesideThem) {
    server.Serve("/tour/colour.css", {.body = "body{background:blue}", .type = "text/css"});
    WebView& other = WebView::Create("Other", Rectangle::Create("Beside", ground).Pin({0, 0}, {400, 0}, {400, 300}));
    // The markup is given, but the style sheet is fetched: colour.css is relative to the address
    // and leads to /tour/colour.css.
    for (WebView* each : {&view, &other})
        each->Load(Address::OfProgram(server.Address("/tour/a%20b.html")), "<link rel=stylesheet href=colour.css>");
    ASSERT_TRUE(Sees({200, 200}, {0, 0, 255}) && Sees({600, 200}, {0, 0, 255}));
    // Animation frames come only while a page is being drawn, so red in both places shows that
    // neither view stops the other.
    for (WebView* each : {&view, &other})
        each->Page().Run("requestAnimationFrame(() => document.body.style.background = 'red')");
    EXPECT_TRUE(Sees({200, 200}, {255, 0, 0}) && Sees({600, 200}, {255, 0, 0}));
}

TEST_F(BrowserTest, FromADeadLinkTheWayLeadsBackToWhereItsUserWas) {
    ASSERT_TRUE(Opens("<p style='height:2000px'>A long page"));
    Run("scrollTo(0,500)");
    for (int time = 0; time < 2; time++) {
        failure.reset();
        std::string dead = "http://127.0.0.1:9/dead";
        // The first round adds an entry to the history, the second replaces the current one. One
        // step back must lead to the long page after both.
        Run(fmt::format("location.{}('{}')", time ? "replace" : "assign", dead));
        ASSERT_TRUE(Until([&] { return failure.has_value(); }));
        EXPECT_EQ(failure->link, dead);
    }
    int before = shown;
    Run("history.back()");
    ASSERT_TRUE(Until([&] { return shown > before; }));
    EXPECT_TRUE(Becomes("scrollY+''", "500"));
}

TEST_F(BrowserTest, AClosedPageIsGoneAlsoWhileItsDocumentIsJustComing) {
    // Asks the browser itself for its open pages. Without an answer the result is 0, which the
    // final comparison with 1 does not accept.
    auto countPages = [this] {
        std::optional<size_t> count;
        Browser::The().Call({}, "Target.getTargets", {{"filter", Json::array({{{"type", "page"}}})}},
                            [&](const Json& found) { count = found["targetInfos"].size(); });
        EXPECT_TRUE(Until([&] { return count.has_value(); }));
        return count.value_or(0);
    };
    ASSERT_TRUE(Opens("<p>This one stays"));
    // The page objects to being left, and its answer is delayed, so that it can be closed while
    // still under way.
    server.Serve("/comes.html", {.body = "<script>onbeforeunload=e=>e.preventDefault()</script>", .delay = 0.05});
    for (int i = 0; i < 40; i++) {
        size_t asked = server.Requests().size();
        auto page = WebPage::Open();
        page->Load(Address::OfProgram(server.Address("/comes.html")));
        ASSERT_TRUE(Until([&] { return server.Requests().size() > asked; }));
        // The wait before closing runs from 0 to 0.19 in steps of 0.01, twice over the 40 rounds.
        // With an answer delayed by 0.05, pages are closed before, during and after its arrival.
        // The page goes at the end of the round, with its variable.
        double closing = Time::UnscaledNow() + 0.01 * (i % 20);
        EXPECT_TRUE(Until([&] { return Time::UnscaledNow() > closing; }));
    }
    // The one page that may remain is the fixture's.
    EXPECT_TRUE(world.StepUntil([&] { return countPages() == 1; }, 20)) << countPages() - 1 << " are left";
}

TEST_F(BrowserTest, AFilmThatIsAPageOfItsOwnPlays) {
    server.ServeFolder(TestFilm(""));
    view.Load(Address::OfProgram(server.Address("/seconds.webm")));
    ASSERT_TRUE(Until([&] { return shown || failure; }));
    // The text after << is evaluated only if the check fails, and then failure has a value.
    EXPECT_FALSE(failure) << failure->reason.ForLog();
    // The address is the film itself, so the video element comes from the browser's own page
    // around it.
    EXPECT_TRUE(Becomes("document.querySelector('video').currentTime > 0", "true"));
}

TEST_F(BrowserTest, APageThatAsksForALoginKeepsNoClicksFromTheNext) {
    server.Serve("/login.html",
                 {.body = "Members only", .status = 401, .headers = {{"WWW-Authenticate", "Basic realm='a'"}}});
    view.Load(Address::OfProgram(server.Address("/login.html")));
    ASSERT_TRUE(Until([&] { return shown || failure; }));
    // The refusal is a status of the page here. The login must not leave anything open that takes
    // the click below.
    EXPECT_EQ(view.Page().status, 401);
    ASSERT_TRUE(Opens("<script>onclick=()=>say('clicked')</script>"));
    Click({10, 10});
    EXPECT_TRUE(Says("clicked"));
}

TEST_F(BrowserTest, TheNextVisitorIsNotLoggedInAsTheLastOne) {
    // Without a login the cookie is empty and the missing entry reads as undefined, so the sum is
    // "undefined". With one it is "user=Ann" and "Ann" joined together.
    const std::string logIn = "document.cookie = 'user=Ann'; localStorage.user = 'Ann'",
                      who = "document.cookie + localStorage.user";
    ASSERT_TRUE(Opens("A book"));
    Run(logIn);
    ASSERT_TRUE(Opens("The same book"));
    EXPECT_EQ(Run(who), "user=AnnAnn");
    Browser::Get().ForgetVisitor();
    EXPECT_EQ(Run(who), "user=AnnAnn") << "a page that stays open, such as a menu, is not disturbed";
    WebView& other = WebView::Create("Other", Rectangle::Create("Beside", ground).Pin({0, 0}, {400, 0}, {400, 300}));
    other.Load(Address::OfProgram(server.Address("/page.html")));
    // shown counts the pages of the fixture's view only, so the address has to tell when this one
    // has arrived.
    ASSERT_TRUE(Until([&] { return !other.Page().address.empty(); }));
    auto answer = other.Page().Run(who);
    ASSERT_TRUE(Until([&] { return answer.Ready(); }));
    EXPECT_EQ(answer.Take(), "undefined");
    ASSERT_TRUE(Opens("Another page in its place"));
    EXPECT_EQ(Run(who), "undefined");
}

TEST_F(BrowserTest, AfterEachKindOfFailureTheNextPageWorks) {
    auto failsWith = [&](PageFailure::Kind kind) {
        return Until([&] {
                   // A hang is noticed by the passing of time, so the world's clock is pushed on
                   // with each try. The other failures come from events and need no push.
                   if (kind == PageFailure::Hangs) world.clock->Advance(0.2);
                   return failure.has_value();
               }) &&
               failure->kind == kind;
    };
    view.Load(Address::OfProgram("http://127.0.0.1:2/"));
    EXPECT_TRUE(failsWith(PageFailure::NotLoaded));

    failure.reset();
    server.Serve("/cut.html", {.cut = true});
    view.Load(Address::OfProgram(server.Address("/cut.html")));
    EXPECT_TRUE(failsWith(PageFailure::NotLoaded));
    EXPECT_EQ(failure->reason, Failure::Kind::BrokenOff);

    ASSERT_TRUE(Opens("<script>onclick=()=>{for(;;);}</script>"));
    // The handler never returns, so the page stops answering while the browser's process lives on.
    Click({10, 10});
    EXPECT_TRUE(failsWith(PageFailure::Hangs));

    ASSERT_TRUE(Opens("one"));
    // Asked for anew after each restart, as the next browser has another process.
    int first = Browser::Get().ProcessId();
    kill(first, SIGKILL);
    EXPECT_TRUE(failsWith(PageFailure::Crashed));

    ASSERT_TRUE(Opens("two"));
    int second = Browser::Get().ProcessId();
    // Freezes the process without ending it, so there is silence instead of a crash.
    kill(second, SIGSTOP);
    EXPECT_TRUE(failsWith(PageFailure::Hangs));
    world.clock->Advance(Browser::patience);
    // Signal 0 sends nothing and only tells whether the process exists. The frozen browser must be
    // gone, not just replaced.
    EXPECT_TRUE(Until([&] { return kill(second, 0) != 0; }));
    ASSERT_TRUE(Opens("<style>body{background:red}</style>"));
    EXPECT_TRUE(Sees({200, 200}, {255, 0, 0}));
}

} // namespace lumora
