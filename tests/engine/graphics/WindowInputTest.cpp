#include "engine/base/Clock.h"
#include "engine/base/Workers.h"
#include "engine/scene/Input.h"
#include "support/TestDisplay.h"
#include "support/TestScreen.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <thread>

namespace lumora {
namespace {

/// An invisible window with real events of the window system.
struct WindowInputTest : testing::Test {
    WindowInputTest() {
        setenv("SDL_VIDEODRIVER", "offscreen", true);
        Display::Open({.width = 400, .height = 300});
        Input::BeginFrame();
    }
    ~WindowInputTest() override {
        Display::Close();
        unsetenv("SDL_VIDEODRIVER");
    }

    template <class F> static void Send(uint32_t type, F fill) {
        SDL_Event event{};
        event.type = type;
        fill(event);
        SDL_PushEvent(&event);
    }
    static void Send(uint32_t type, SDL_Scancode key) {
        Send(type, [key](SDL_Event& event) { event.key.keysym.scancode = key; });
    }
    /// SDL 2 on top of SDL 3 crashes on a text that a test makes up. What real keys type arrives there too.
    static bool TakesTexts() {
        SDL_version version;
        SDL_GetVersion(&version);
        return version.patch < 50;
    }
    static void SendFinger(uint32_t type, int64_t finger, float x, float y) {
        Send(type, [=](SDL_Event& event) {
            event.tfinger.fingerId = finger;
            event.tfinger.x = x;
            event.tfinger.y = y;
        });
    }
    static const InputState& NextFrame() {
        Input::BeginFrame();
        return Input::State();
    }
};

TEST_F(WindowInputTest, KeysAndTextReachTheFrame) {
    if (!TakesTexts()) GTEST_SKIP() << "SDL takes no texts from a test here";
    EXPECT_FALSE(Display::Offscreen());
    EXPECT_EQ(Display::Size(), glm::ivec2(400, 300));

    Send(SDL_KEYDOWN, SDL_SCANCODE_H);
    Send(SDL_KEYDOWN, SDL_SCANCODE_G);
    Send(SDL_KEYUP, SDL_SCANCODE_G);
    Send(SDL_TEXTINPUT, [](SDL_Event& event) { strcpy(event.text.text, "é"); });
    NextFrame();
    EXPECT_TRUE(Input::Down(Key::H) && Input::Held(Key::H));
    EXPECT_TRUE(Input::Down(Key::G) && Input::Up(Key::G)) << "a quick tap gives both";
    EXPECT_EQ(Input::State().typed, "é");

    Send(SDL_KEYDOWN, SDL_SCANCODE_H); // key repeat by the system
    NextFrame();
    EXPECT_TRUE(!Input::Down(Key::H) && Input::Held(Key::H) && !Input::Up(Key::G));
    EXPECT_EQ(Input::State().typed, "");

    Send(SDL_DROPFILE, [](SDL_Event& event) { event.drop.file = SDL_strdup("/a tour"); });
    NextFrame();
    EXPECT_EQ(Input::State().dropped, "/a tour");
    NextFrame();
    EXPECT_EQ(Input::State().dropped, "");

    Input::Source().SetClipboard("copied");
    EXPECT_EQ(Input::Source().Clipboard(), "copied");
    EXPECT_FALSE(Input::State().quitAsked);
    Send(SDL_QUIT, [](SDL_Event&) {});
    EXPECT_TRUE(NextFrame().quitAsked);
}

TEST_F(WindowInputTest, TheMouseCountsFromTheLowerLeft) {
    auto move = [](int x, int y) {
        Send(SDL_MOUSEMOTION, [=](SDL_Event& event) { event.motion.x = x, event.motion.y = y; });
    };
    move(10, 299);
    NextFrame();
    move(13, 289);
    move(13, 279);
    Send(SDL_MOUSEBUTTONDOWN, [](SDL_Event& event) { event.button.button = SDL_BUTTON_RIGHT; });
    Send(SDL_MOUSEWHEEL, [](SDL_Event& event) { event.wheel.y = 2, event.wheel.preciseY = 2; });
    NextFrame();
    EXPECT_EQ(Input::State().mousePosition, glm::vec2(13, 20));
    EXPECT_EQ(Input::State().mouseDelta, glm::vec2(3, 20));
    EXPECT_EQ(Input::State().wheel, glm::vec2(0, 2));
    EXPECT_TRUE(Input::Mouse(MouseButton::Right).down && !Input::Mouse(MouseButton::Left).down);
    NextFrame();
    EXPECT_EQ(Input::State().mouseDelta, glm::vec2(0));
    EXPECT_TRUE(Input::Mouse(MouseButton::Right).held && !Input::Mouse(MouseButton::Right).down);
}

TEST_F(WindowInputTest, ASlowFrameLosesNeitherAShortcutNorThePlaceOfAPress) {
    for (auto key : {SDL_SCANCODE_LCTRL, SDL_SCANCODE_G}) Send(SDL_KEYDOWN, key);
    for (auto key : {SDL_SCANCODE_G, SDL_SCANCODE_LCTRL}) Send(SDL_KEYUP, key);
    NextFrame();
    EXPECT_TRUE(Input::Down(Key::G) && Input::Held(Key::LeftControl));
    NextFrame();
    EXPECT_FALSE(Input::Held(Key::LeftControl));

    Send(SDL_MOUSEMOTION, [](SDL_Event& event) { event.motion.x = 10; });
    Send(SDL_MOUSEBUTTONDOWN, [](SDL_Event& event) { event.button.button = SDL_BUTTON_LEFT; });
    Send(SDL_MOUSEMOTION, [](SDL_Event& event) { event.motion.x = 90; });
    EXPECT_EQ(NextFrame().mousePosition.x, 10);
    EXPECT_TRUE(Input::Mouse(MouseButton::Left).down);
    EXPECT_EQ(NextFrame().mousePosition.x, 90);
}

TEST_F(WindowInputTest, InASlowFrameEveryPressCountsInItsOrder) {
    auto tap = [](SDL_Scancode key) {
        for (auto type : {SDL_KEYDOWN, SDL_KEYUP}) Send(type, key);
    };
    for (auto key : {SDL_SCANCODE_RIGHT, SDL_SCANCODE_RIGHT, SDL_SCANCODE_TAB, SDL_SCANCODE_RETURN, SDL_SCANCODE_M,
                     SDL_SCANCODE_M, SDL_SCANCODE_P, SDL_SCANCODE_TAB})
        tap(key);
    for (auto expected : std::vector<std::vector<Key>>{
             {Key::Right}, {Key::Right}, {Key::Tab}, {Key::Enter}, {Key::M}, {Key::M, Key::P}, {Key::Tab}, {}}) {
        NextFrame();
        std::vector<Key> down;
        for (Key key : {Key::Right, Key::Tab, Key::Enter, Key::M, Key::P})
            if (Input::Down(key) && Input::Up(key)) down.push_back(key);
        EXPECT_EQ(down, expected);
    }

    for (auto type : {SDL_CONTROLLERBUTTONDOWN, SDL_CONTROLLERBUTTONUP, SDL_CONTROLLERBUTTONDOWN})
        Send(type, [](SDL_Event& event) { event.cbutton.button = SDL_CONTROLLER_BUTTON_A; });
    for (bool up : {true, false}) {
        const ButtonState& south = NextFrame().gamepadSouth;
        EXPECT_TRUE(south.down && south.up == up && south.held == !up);
    }

    // Two clicks, after which the mouse has moved on.
    auto click = [](uint32_t type) { Send(type, [](SDL_Event& event) { event.button.button = SDL_BUTTON_LEFT; }); };
    for (auto type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP, SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) click(type);
    Send(SDL_MOUSEMOTION, [](SDL_Event& event) { event.motion.x = 90; });
    for (int number = 0; number < 2; number++) {
        EXPECT_EQ(NextFrame().mousePosition.x, 0);
        EXPECT_TRUE(Input::Mouse(MouseButton::Left).down && Input::Mouse(MouseButton::Left).up);
    }
    EXPECT_EQ(NextFrame().mousePosition.x, 90);
}

TEST_F(WindowInputTest, InASlowFrameEnterDoesNotOvertakeWhatWasTyped) {
    if (!TakesTexts()) GTEST_SKIP() << "SDL takes no texts from a test here";
    auto type = [](const char* text) {
        Send(SDL_TEXTINPUT, [text](SDL_Event& event) { strcpy(event.text.text, text); });
    };
    type("an");
    type("na");
    Send(SDL_KEYDOWN, SDL_SCANCODE_RETURN);
    type("pass");
    EXPECT_EQ(NextFrame().typed, "anna");
    EXPECT_FALSE(Input::Down(Key::Enter));
    EXPECT_EQ(NextFrame().typed, "");
    EXPECT_TRUE(Input::Down(Key::Enter));
    EXPECT_EQ(NextFrame().typed, "pass");
}

TEST_F(WindowInputTest, FingersKeepTheirNumbers) {
    using Phase = Touch::Phase;
    SendFinger(SDL_FINGERDOWN, 7001, 0.5f, 0.25f);
    SendFinger(SDL_FINGERDOWN, 7002, 0, 0);
    NextFrame();
    ASSERT_EQ(Input::State().touches.size(), 2u);
    EXPECT_EQ(Input::State().touches[0].position, glm::vec2(200, 225));

    SendFinger(SDL_FINGERUP, 7001, 0.5f, 0.25f);
    SendFinger(SDL_FINGERMOTION, 7002, 0.25f, 0);
    NextFrame();
    EXPECT_EQ(Input::State().touches[0].phase, Phase::Ended);
    EXPECT_EQ(Input::State().touches[1].phase, Phase::Moved);
    EXPECT_EQ(Input::State().touches[1].delta, glm::vec2(100, 0));

    // The next finger gets the free number. A quick tap gives two frames: one for its start and one for its end.
    SendFinger(SDL_FINGERDOWN, 7003, 0, 0);
    SendFinger(SDL_FINGERUP, 7003, 0, 0);
    NextFrame();
    ASSERT_EQ(Input::State().touches.size(), 2u);
    EXPECT_EQ(Input::State().touches[0].phase, Phase::Stationary);
    EXPECT_EQ(Input::State().touches[1].id, 0);
    EXPECT_EQ(Input::State().touches[1].phase, Phase::Began);
    // A second tap follows with the same number, where it was made.
    SendFinger(SDL_FINGERDOWN, 7004, 0.5f, 0);
    SendFinger(SDL_FINGERMOTION, 7004, 0.75f, 0);
    NextFrame();
    EXPECT_EQ(Input::State().touches[1].phase, Phase::Ended);
    NextFrame();
    ASSERT_EQ(Input::State().touches.size(), 2u);
    EXPECT_EQ(Input::State().touches[1].id, 0);
    EXPECT_EQ(Input::State().touches[1].position.x, 200);
    NextFrame();
    EXPECT_EQ(Input::State().touches[1].position.x, 300);
}

TEST_F(WindowInputTest, ATouchAndAnAnswerEndARest) {
    constexpr double longRest = 20;
    for (bool touched : {false, true}) {
        std::jthread other([touched] {
            std::this_thread::sleep_for(std::chrono::milliseconds(60));
            touched ? Send(SDL_KEYDOWN, SDL_SCANCODE_LEFT) : PostToMain([] {});
        });
        double start = Time::Real();
        Display::Sleep(longRest);
        EXPECT_LT(Time::Real() - start, longRest / 2);
        if (!touched) RunPosted();
        NextFrame();
        EXPECT_FALSE(Input::Held(Key::Left)) << "the pause gets a frame of its own";
    }
    Display::Sleep(longRest);
    NextFrame();
    EXPECT_TRUE(Input::Down(Key::Left));
}

TEST(Keyboard, SignsThatUsersKnowCountInEveryLayout) {
    // A number is a place: 47 has ; on an English keyboard, 58 has M, and 17 the 8.
    struct {
        std::string layout, pressed;
        Key expected;
    } cases[] = {{"us", "m", Key::M},
                 {"us", "equal", Key::Equals},
                 {"us", "47", Key::Semicolon},
                 {"fr", "a", Key::A},
                 {"fr", "m", Key::M},
                 {"fr", "comma", Key::None},
                 {"fr", "minus", Key::Minus},
                 {"fr", "equal", Key::Equals},
                 {"fr", "ctrl+minus", Key::Digit6},
                 {"fr bepo", "17", Key::Minus},
                 {"fr bepo", "20", Key::Equals},
                 {"fr bepo", "15", Key::Digit6},
                 {"de", "minus", Key::Minus},
                 {"de", "plus", Key::Equals},
                 {"de", "equal", Key::Equals},
                 {"de", "ssharp", Key::None},
                 {"de", "z", Key::Z},
                 {"tr", "equal", Key::Equals},
                 {"ru", "58", Key::M},
                 {"ru", "minus", Key::Minus},
                 {"gr", "38", Key::A},
                 {"gr", "Left", Key::Left}};
    TestScreen screen(400, 300);
    setenv("SDL_VIDEODRIVER", "x11", true);
    setenv("DISPLAY", screen.Name().c_str(), true);
    Display::Open({.width = 400, .height = 300});
    std::string layout;
    for (auto& [itsLayout, pressed, expected] : cases) {
        SCOPED_TRACE(itsLayout + " " + pressed);
        if (std::exchange(layout, itsLayout) != itsLayout) ASSERT_EQ(std::system(("setxkbmap " + layout).c_str()), 0);
        ASSERT_EQ(std::system(("xdotool key " + pressed).c_str()), 0);
        std::vector<Key> down;
        for (double start = Time::Real();
             Time::Real() - start < 10 && (down.empty() || Input::State().keysHeld.any());) {
            Display::Sleep(0.1);
            Input::BeginFrame();
            for (int key = 0; key < int(Key::LeftControl); key++)
                if (Input::Down(Key(key))) down.push_back(Key(key));
        }
        EXPECT_EQ(down, std::vector{expected});
    }
    Display::Close();
    for (auto variable : {"SDL_VIDEODRIVER", "DISPLAY"}) unsetenv(variable);
}

TEST(Display, AnswersWhatEndsWithTheProgramWhenTheDesktopHasGone) {
    // Without its desktop, a program lives for two seconds more. So this one has to be another one.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto run = [] {
        auto screen = std::make_unique<TestScreen>(400, 300);
        setenv("SDL_VIDEODRIVER", "x11", true);
        setenv("DISPLAY", screen->Name().c_str(), true);
        Display::Open({.width = 400, .height = 300});
        screen.reset();
        while (!Display::Gone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        // What is said to a desktop that has gone stays in a buffer, and when that is full, the next word is a crash.
        constexpr int enough = 5000;
        for (int i = 0; i < enough; i++) {
            Display::SetCursor(true, i % 2);
            Input::Source().SetTyping(i % 2);
        }
        Input::Source().SetClipboard("copied");
        Input::Source().Clipboard();
        Display::Close();
        std::_Exit(EXIT_SUCCESS);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

/// It gives windows a title, fills the screen with them, and ends with the screen.
void StartDesktop(const TestScreen& screen) {
    setenv("SDL_VIDEODRIVER", "x11", true);
    setenv("DISPLAY", screen.Name().c_str(), true);
    const char* desktop = "openbox >/dev/null 2>&1 & timeout 20 sh -c 'until xdotool get_desktop; do sleep 0.1; done'";
    ASSERT_EQ(std::system(desktop), 0);
}

TEST(Display, AWindowThatHangsOverTheEdgeDoesNotFillTheScreen) {
    TestScreen screen(400, 300);
    StartDesktop(screen);
    for (int title : {0, 20}) {
        Display::Open({.width = 400, .height = 300, .position = glm::ivec2(0, title)});
        EXPECT_EQ(Display::FillsScreen(), title == 0);
        Display::SwitchFullScreen();
        EXPECT_TRUE(Display::FillsScreen());
        Display::SwitchFullScreen();
        EXPECT_EQ(Display::FillsScreen(), title == 0) << "it goes back to where it was";
        Display::Close();
    }
    unsetenv("SDL_VIDEODRIVER");
    unsetenv("DISPLAY");
}

TEST(Display, AWindowThatOpensInFullScreenGoesBackToItsPlaceOfLastTime) {
    TestScreen screen(800, 600);
    StartDesktop(screen);
    constexpr glm::ivec2 place(100, 120);
    Display::Open({.width = 400, .height = 300, .position = place, .fillsScreen = true});
    Display::SwitchFullScreen();
    EXPECT_EQ(Display::WindowPosition(), place);
    Display::Close();
    unsetenv("SDL_VIDEODRIVER");
    unsetenv("DISPLAY");
}

TEST(Display, SaysWhyNoWindowOpens) {
    for (auto variable : {"SDL_VIDEODRIVER", "DISPLAY", "WAYLAND_DISPLAY"}) unsetenv(variable);
    for (std::string reason : {"neither DISPLAY nor WAYLAND_DISPLAY is set", "neither X11 nor Wayland answers"}) {
        EXPECT_FALSE(Display::Available());
        try {
            Display::Open({});
            ADD_FAILURE() << "opened";
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), "There is no display to open a window on (" + reason + ").");
        }
        EXPECT_FALSE(Display::IsOpen());
        setenv("DISPLAY", ":4242", true);
    }
    unsetenv("DISPLAY");
}

} // namespace
} // namespace lumora
