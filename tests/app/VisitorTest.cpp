/*
 * Takes sample tours through the player as a user would, by mouse, finger, keys, headset, script
 * or guide, and compares what is then on the screen. Visitor holds the tools: Enter and GoTo bring
 * up a tour and a node, the pointing and pressing methods feed input and let the world run, and
 * Sight puts what is open into one line of text. The fixtures built on it repeat the same deeds in
 * each Way, check in which order overlapping things close, and take random walks from a seed.
 * Input takes effect only as the world steps, so the methods let time run between a press and its
 * release.
 */
#include "PlayerTest.h"

#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/pointers/Listeners.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/Quiz.h"
#include "hotspots/HotspotVR.h"
#include "media/overlays/MediaOverlay.h"
#include "scripts/ElementControl.h"
#include "scripts/VRScript.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "support/TestPaths.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/web/WebViewHolder.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

#include <random>
#include <set>

namespace lumora {

namespace {

/// How a visitor, a script or a guide can do one and the same thing.
enum class Way { Click, DoubleClick, Finger, Keys, Laser, Script, Guide };

/// Somebody in one of the sample tours, who sees what is on the screen and has a mouse, fingers, keys or a headset.
struct Visitor : PlayerTest {
    // A fixed size keeps places in pixels, and the random ones drawn from Display::Size, the same
    // in each run.
    Visitor() { Display::Resize(1280, 720); }

    void Enter(const std::string& tour) {
        // The brand and the poses are set before Start, so the player finds a head and a
        // controller from the beginning. The right controller must have a value from here on,
        // since Tap, AimAt and Hold dereference it without asking.
        if (inHeadset) {
            LumoraConfig::Get().buildForBrand = XRDeviceBrand::Pico;
            script->next.head = Pose{{0, 1.6f, 0}};
            script->next.controllers.right.emplace(ControllerState{.aim = Pose{{0.2f, 1.3f, 0.3f}}});
        }
        Start(std::string("file://") + TestPaths::assets + "/tours/" + tour + "/pano.xml");
        ASSERT_TRUE(Shows("node1"));
    }
    void GoTo(const std::string& node) {
        // Opening the node that is already there is skipped, so a test can ask for the same node
        // several times without loading it again.
        if (node != NodeState::currentNodeId) Navigator::Get().OpenPanorama(node);
        ASSERT_TRUE(Shows(node));
    }

    // What can be seen and heard.

    static size_t OpenMedia() {
        return size_t(
            std::ranges::count(World::Get().All<MediaOverlay>(), MediaOverlay::Stand::Opened, &MediaOverlay::stand));
    }
    static size_t OpenPanels() {
        return size_t(std::ranges::count_if(World::Get().All<HotspotVR>(), &HotspotVR::IsOpen));
    }
    static size_t Sounds() {
        return size_t(std::ranges::count_if(World::Get().All<HotspotVR>(), [](HotspotVR* mark) {
            return mark->x_mode == &HotspotModes::audio && mark->Media();
        }));
    }
    // Tests compare this line as a whole, so anything left open by accident shows up too. On node1
    // with one panel it reads "node1, 1 panel". Zero counts are left out, a flag that is true
    // counts as 1, and the words have no plural, so two panels read "2 panel". Expected texts must
    // keep the order used here.
    static std::string Sight() {
        std::string seen = StateManager::IsMenu() ? "all tours" : NodeState::currentNodeId;
        auto add = [&](size_t count, std::string_view what) {
            if (count > 0) seen += fmt::format(", {} {}", count, what);
        };
        add(OpenMedia(), "medium");
        add(OpenPanels(), "panel");
        add(Sounds(), "sound");
        add(WebViewHolder::Instance() && WebViewHolder::The().IsOpen(), "page");
        add(Quiz::Get().IsQuestionOpen(), "question");
        add(ErrorManager::The().IsShowing(), "message");
        if (!DialogManager::currentOpenDialog.empty()) seen += ", " + DialogManager::currentOpenDialog;
        return seen;
    }
    /// Where a pointer reaches the object; none when it is out of sight or covered.
    std::optional<glm::vec2> PlaceOf(const Object& object) const {
        auto place = pointers.MiddleOf(object);
        auto hits = place ? pointers.AllAt(*place) : std::vector<PointerHit>();
        // Only the first hit decides. It counts when its nearest click listener is the object
        // itself or lies below it; a different listener there means the object is covered, and a
        // middle without any hit gives none as well.
        Object* met = hits.empty() ? nullptr : NearestListener<PointerClick>(hits.front().object.Get());
        return met && (met == &object || met->IsBelow(object)) ? place : std::nullopt;
    }

    // What can be done.

    void Tap(std::optional<bool> ControllerControls::*button) {
        // Held and released states each last 0.25 seconds, so the player meets them in separate
        // frames. A whole tap takes half a second.
        for (bool held : {true, false}) {
            (*script->next.controllers.right).*button = held;
            world.Run(0.25);
        }
    }
    void Strike(Key key) {
        world.input.Press(key);
        world.Run(0.1);
        world.input.Release(key);
        world.Run(0.1);
    }
    void Back() {
        inHeadset ? Tap(&ControllerControls::secondary) : Strike(Key::Escape);
        // Callers read Sight right after this, so whatever closes gets time to go.
        world.Run(0.5);
    }
    void PointAt(glm::vec2 place) {
        if (!inHeadset) return world.input.MoveMouse(place);
        // A laser starts at the hand and not at the eye, so a place on the screen must first
        // become a point in space: the point of whatever lies there, or, over nothing, a point at
        // depth 8 on the same line of sight.
        auto hits = pointers.AllAt(place);
        AimAt(hits.empty() ? Camera::Main()->ScreenToWorld(place, 8) : hits.front().point);
    }
    void AimAt(glm::vec3 point) {
        // The aim is kept in the space of the controller's parent, so the point is brought into
        // that space before the position is taken from it. With the aim at (0.2, 1.3, 0.3) and a
        // point at (0.2, 1.3, 5.3) there, the direction is (0, 0, 5).
        Pose& aim = *script->next.controllers.right->aim;
        aim.rotation = LookRotation(ControllerHandler::activeController->Parent()->ToLocal(point) - aim.position);
    }
    void Hold(bool held) {
        if (inHeadset)
            script->next.controllers.right->trigger = held;
        else
            held ? world.input.Press() : world.input.Release();
    }
    // The pointer rests for 0.3 seconds before the first press, so the object under it can notice
    // it. From one press to the next it takes 0.06 + 0.06 + 0.25 = 0.37 seconds, which has to stay
    // short enough to count as a double click.
    void ClickAt(glm::vec2 place, int times = 1) {
        PointAt(place);
        world.Run(0.3);
        for (int click = 0; click < times; click++) {
            if (click > 0) world.Run(0.25);
            Hold(true);
            world.Run(0.06);
            Hold(false);
            world.Run(0.06);
        }
    }
    void TouchAt(glm::vec2 place) {
        world.input.TouchDown(0, place);
        world.Run(0.06);
        world.input.TouchUp(0);
        world.Run(0.06);
    }

    bool inHeadset = false;
};

// Each deed ends in the same way, whoever does it and however.

struct EachWay : Visitor, testing::WithParamInterface<Way> {
    // The laser is the one way that needs a headset. Enter reads this flag, so it has to be set
    // before a test begins.
    EachWay() { inHeadset = GetParam() == Way::Laser; }

    /// Presses a button, an answer or a mark.
    void Press(Object& object) {
        // Keys, scripts and guides need no free place on the screen and return before one is
        // looked for. A script clicks through ElementControl; an object without one is pressed as
        // a guide would do it. A fatal failure leaves only this method, so callers wrap it in
        // ASSERT_NO_FATAL_FAILURE.
        switch (GetParam()) {
        case Way::Keys: return PressWithKeys(object);
        case Way::Script:
            if (auto* element = object.Get<ElementControl>()) return void(element->Click());
            [[fallthrough]];
        case Way::Guide: return PressFromAfar(object);
        default: break;
        }
        // A mark is met at its disc.
        auto* disc = object.GetBelow<HotspotMouseHandler>();
        const Object& met = disc ? disc->GetObject() : object;
        if (inHeadset) return Shoot(met);
        std::optional<glm::vec2> place;
        // The object may still be covered or out of sight, so its place is asked for again in each
        // step, and the place that ended the waiting is the one that gets pressed.
        ASSERT_TRUE(world.StepUntil([&] { return (place = PlaceOf(met)).has_value(); })) << met.ScenePath();
        GetParam() == Way::Finger ? TouchAt(*place) : ClickAt(*place, GetParam() == Way::DoubleClick ? 2 : 1);
    }
    void Shoot(const Object& object) {
        glm::vec3 point = object.ToWorld({object.Get<Rectangle>()->Local().Centre(), 0});
        // Head and controller are both turned to the middle of the object, each from its own
        // position. The 0.3 seconds let the new poses reach the player before the trigger is
        // pulled; otherwise the shot could still go where the laser pointed before.
        Pose& head = *script->next.head;
        head.rotation = LookRotation(ControllerHandler::activeController->Parent()->ToLocal(point) - head.position);
        AimAt(point);
        world.Run(0.3);
        Tap(&ControllerControls::trigger);
    }
    void PressWithKeys(const Object& object) {
        auto isSelected = [&] {
            Object* selected = pointers.Selected();
            return selected && (selected == &object || selected->IsBelow(object));
        };
        // Tab moves the selection on until it is on the object or on something below it, which for
        // a mark is its handler. If it is there already, no Tab is struck. The limit of 30 ends
        // the search when the object can't be reached.
        for (int step = 0; step < 30 && !isSelected(); step++) Strike(Key::Tab);
        ASSERT_TRUE(isSelected()) << "Tab does not reach " << object.ScenePath();
        Strike(Key::Enter);
    }
    /// As another device's click is repeated here.
    static void PressFromAfar(Object& object) {
        // The first component found decides: a mark, then a toggle, and a plain button for the
        // rest. The methods are called by their names as text, so a renamed method has to be
        // renamed here too, and the compiler won't notice.
        if (object.Get<HotspotVR>())
            MethodTable::Call(object, "HotspotVR", "MyClick");
        else if (object.Get<VRToggle>())
            MethodTable::Call(object, "VRToggle", "OnRemoteClicked", "True");
        else
            MethodTable::Call(object, "VRButton", "OnClicked");
    }
    // For a mark at tilt 5 and pan 30 the view is Euler(-15, -30, 0).
    void LookAt(const HotspotVR& mark) {
        // A little above it: so it is free of what opens in the middle, and of the advice at the foot of the window.
        glm::quat view = Euler(-mark.tilt - 10, -mark.pan, 0);
        // Without a headset the rig's head is turned directly. With one, its pose comes from
        // script->next, and Shoot turns it there.
        if (!inHeadset) XRManager::The().rig.head->SetRotation(view);
        world.Run(1);
    }
    // Waits for a label with exactly these words and returns the selectable object above it, since
    // that is what can be pressed. If several match in one step, the last one wins. It returns
    // null when the time runs out, so callers have to check.
    Object* ButtonSaying(std::string_view words) {
        Object* found = nullptr;
        (void)world.StepUntil([&] {
            for (Label* label : World::Get().All<Label>())
                if (auto* button = label->GetObject().GetAbove<Selectable>(false); button && label->Text() == words)
                    found = &button->GetObject();
            return found != nullptr;
        });
        return found;
    }
};

TEST_P(EachWay, AMarkOpensWhatItShows) {
    struct {
        const char *node, *mark, *seen;
        /// What is seen after the same deed a second time, where the mark stays free.
        const char* then = nullptr;
    } deeds[]{{"node1", "Point05", "node1, 1 panel", "node1"}, {"node2", "Point06", "node2, 1 panel", "node2"},
              {"node2", "Point07", "node2, 1 medium"},         {"node3", "Point06", "node3, 1 page"},
              {"node3", "Point08", "node3, 1 sound", "node3"}, {"node5", "Point05", "node5, 1 medium"},
              {"node7", "Point08", "node7, tourdialog"},       {"node1", "Point01", "node2"}};
    // All deeds share one tour, and some share a node, so each has to close what it opened before
    // the next begins.
    Enter("lighthouse-point");
    for (auto& deed : deeds) {
        SCOPED_TRACE(fmt::format("{} {}", deed.node, deed.mark));
        GoTo(deed.node);
        HotspotVR& mark = *VRScript::GetElement(deed.mark)->Get<HotspotVR>();
        LookAt(mark);
        ASSERT_NO_FATAL_FAILURE(Press(mark.GetObject()));
        world.Run(2);
        // The last deed leads to another node. Sight would still name the old one if it were read
        // before that has loaded.
        ASSERT_TRUE(world.StepUntil([] { return NodeState::nodeToLoad.empty(); }));
        EXPECT_EQ(Sight(), deed.seen);
        // Where then is given, the same deed has to close what it opened; elsewhere Back has to.
        // Point01 opens nothing but leads to node2, so Sight equals the current node and neither
        // branch runs.
        if (deed.then) {
            ASSERT_NO_FATAL_FAILURE(Press(mark.GetObject()));
            world.Run(1);
            EXPECT_EQ(Sight(), deed.then);
        } else if (Sight() != NodeState::currentNodeId) {
            Back();
            EXPECT_EQ(Sight(), deed.node) << "it can be left";
        }
    }
}

TEST_P(EachWay, AQuestionIsAnswered) {
    Enter("the-keepers-test");
    HotspotVR& mark = *VRScript::GetElement("Flashes")->Get<HotspotVR>();
    LookAt(mark);
    ASSERT_NO_FATAL_FAILURE(Press(mark.GetObject()));
    world.Run(1);
    EXPECT_EQ(Sight(), "node1, 1 question");
    // Choosing, confirming and leaving are three presses. Each button is looked up just before its
    // press, because the one before may have changed what is there.
    for (auto* words : {"The keeper sneezed", "Answer", "Go on"}) {
        Object* button = ButtonSaying(words);
        ASSERT_TRUE(button) << words;
        ASSERT_NO_FATAL_FAILURE(Press(*button));
        world.Run(1);
    }
    EXPECT_EQ(Sight(), "node1");
    // The score tells a right answer from a question that merely closed.
    EXPECT_EQ(SkinVariables::GetText("score"), "1");
}

std::string NameOfWay(const testing::TestParamInfo<Way>& way) {
    // The names are picked by the number of the way, so they must stand in the order of the enum:
    // Laser is 4 and finds the fifth name. GoogleTest accepts only letters, digits and underscores
    // in them.
    return std::array{"Click", "DoubleClick", "Finger", "Keys", "Laser", "Script", "Guide"}[size_t(way.param)];
}
INSTANTIATE_TEST_SUITE_P(Player, EachWay,
                         testing::Values(Way::Click, Way::DoubleClick, Way::Finger, Way::Keys, Way::Laser, Way::Script,
                                         Way::Guide),
                         NameOfWay);

TEST_F(Visitor, KeysReachTheNeighboursOfAMarkThatHasGrownUnderTheRestingMouse) {
    Enter("lighthouse-point");
    GoTo("node8");
    // Tests know a mark by its title, but pointer and selection deal with the handler below it, so
    // that object is what gets compared.
    auto handlerOf = [](const std::string& title) -> Object* {
        for (HotspotVR* mark : World::Get().All<HotspotVR>())
            if (mark->Title() == title) return &mark->GetObject().GetBelow<HotspotMouseHandler>()->GetObject();
        return nullptr;
    };
    std::optional<glm::vec2> place;
    ASSERT_TRUE(world.StepUntil([&] { return (place = PlaceOf(*handlerOf("Below the tower"))).has_value(); }));
    PointAt(*place);
    world.Run(1);
    // The test depends on this: only a covered neighbour can show that keys reach what the pointer
    // can't.
    ASSERT_FALSE(PlaceOf(*handlerOf("The gallery"))) << "it is covered";
    // Ten Tabs have to come by all three marks, in whatever order. The set drops repeats, and a
    // null in it does no harm.
    std::set<Object*> reached;
    for (int step = 0; step < 10; step++) {
        Strike(Key::Tab);
        world.Run(0.3);
        reached.insert(pointers.Selected());
    }
    for (auto* title : {"The gallery", "The cove", "Below the tower"})
        EXPECT_TRUE(reached.contains(handlerOf(title))) << title;
}

TEST_F(Visitor, AnAnswerIsTypedOnlyWhileItIsSeen) {
    Enter("the-keepers-test");
    GoTo("node3");
    VRScript::GetElement("Species")->Click();
    world.Run(1);
    auto type = [&](const char* letters) {
        world.input.Type(letters);
        world.Step();
    };
    // No field has been clicked yet, so typing must find it by itself. This letter also begins the
    // word that is checked at the end.
    type("c");
    auto* field = pointers.Selected() ? pointers.Selected()->Get<InputField>() : nullptr;
    ASSERT_TRUE(field);
    // A guide can open all of them here.
    using Step = std::function<void()>;
    auto& tours = TourManager::The();
    // Each pair tells how something comes to lie over the question and how it goes away. The third
    // strikes Enter while the menu is up, and since the question must still be open afterwards,
    // that Enter may not answer it.
    const std::pair<Step, Step> covers[]{
        {[&] { tours.ShowTourDialog(); }, [&] { Back(); }},
        {[&] { tours.ShowTourDialog(); }, [&] { tours.HideTourDialog(); }},
        {[&] { tours.ShowMenu(true); }, [&] { Strike(Key::Enter), tours.HideMenu(); }},
        {[] { ErrorManager::ShowError({.text = "A message"}); }, [&] { Back(); }},
    };
    for (auto& [cover, leave] : covers) {
        // The number counts Steps and not pairs, so the four cases show up as 0, 2, 4 and 6.
        SCOPED_TRACE(&cover - &covers[0].first);
        cover();
        world.Run(1.5);
        // This letter has to be lost. The proof comes at the end, where "cat" has no room for any
        // of the four.
        type("x");
        leave();
        world.Run(1.5);
        ASSERT_EQ(Sight(), "node3, 1 question");
        EXPECT_TRUE(field->Active());
    }
    // A notice asks nothing, so typing goes on behind it.
    Dialogs::Get().ShowDialog("NoInternet", {}, {});
    world.Run(1);
    type("at");
    EXPECT_EQ(field->Text(), "cat");
    Strike(Key::Enter);
    world.Run(1);
    EXPECT_EQ(SkinVariables::GetText("score"), "2");
}

// Things that lie over each other close in the order in which they are seen, from the front to the back.

struct EscapeTest : Visitor {
    EscapeTest() {
        // Builds a tour of its own in which a text, a question and a picture all lie at pan 0,
        // with a skin that can put a notice over them. Both files must be written before Start
        // reads them.
        Path folder = StorageManager::internalStoragePath + "small";
        // The JSON can keep its double quotes because the attribute around it has single ones. An
        // apostrophe in any of these texts would end its attribute early.
        std::string marks =
            R"(<hotspots><hotspot id='text' pan='0' description='Seven ships, and a goat on one of them.'/>)"
            R"(<hotspot id='question' pan='0'><custompropertyvalue variablename='lumo_question' value=')"
            R"({"MultipleChoice": {"question": "?", "answers": {"a": "Four", "b": "Six"}, "answer": "a"}}'/></hotspot>)"
            R"(</hotspots><media><image id='picture' pan='0' tilt='0' fov='20' clickmode='4'>)"
            R"(<source url='face.png'/></image></media>)";
        // The marks go in right before the closing tag and so belong to the panorama.
        size_t end = tourXml.find("</panorama>");
        WriteFile(folder / "pano.xml", tourXml.insert(end, marks));
        // Elements are nested by way of rest: close is made first and then passed into notice. The
        // notice starts invisible, and a click on close hides it by its id.
        auto element = [](const char* id, const char* size, const char* rest) {
            return fmt::format("<element><id>{}</id><type>rectangle</type><x>0</x><y>0</y><width>{}</width>"
                               "<height>{}</height><anchor>4</anchor><scalex>1</scalex><scaley>1</scaley>"
                               "<alpha>1</alpha><backgroundenabled>1</backgroundenabled>{}</element>",
                               id, size, size, rest);
        };
        std::string close = element("close", "60",
                                    "<visible>1</visible><action><source>click</source><type>hide</type>"
                                    "<actiontarget>notice</actiontarget></action>");
        WriteFile(folder / "skin.xml", "<skin><version>5</version><elements>" +
                                           element("notice", "600", ("<visible>0</visible>" + close).c_str()) +
                                           "</elements></skin>");
        Start("file://" + (folder / "pano.xml").string());
    }
    // If the skin has no such element, at(0) throws instead of reading past the end.
    static SkinElement& Notice() { return *SkinGlobals::ElementsWithId("notice").at(0); }
    static void Open(const std::string& what) {
        what == "notice" ? Notice().SetVisible(true) : VRScript::GetElement(what)->Click();
    }
    // Any name but the first three is taken for the notice, so a misspelt one silently gives the
    // notice's state.
    static bool IsOpen(std::string_view what) {
        if (what == "question") return Quiz::Get().IsQuestionOpen();
        if (what == "text") return OpenPanels() > 0;
        if (what == "picture") return MediaOverlay::Foremost() != nullptr;
        return Notice().GetObject().ActiveInScene();
    }
};

TEST_F(EscapeTest, ClosesWhatLiesInFront) {
    ASSERT_TRUE(Shows("a"));
    // The first of each pair is opened first and so lies behind. Apart from picture and question,
    // each pair comes in both orders, which shows that the order of opening decides and not the
    // kind of thing.
    constexpr std::pair<std::string_view, std::string_view> cases[]{
        {"text", "picture"},     {"picture", "text"},    {"text", "notice"},
        {"notice", "text"},      {"picture", "notice"},  {"notice", "picture"},
        {"picture", "question"}, {"notice", "question"}, {"question", "notice"},
    };
    for (auto [behind, before] : cases) {
        SCOPED_TRACE(fmt::format("{} before {}", before, behind));
        Strike(Key::LeftShift); // a visitor has done something since the last way back
        for (auto thing : {behind, before}) {
            Open(std::string(thing));
            world.Run(1);
        }
        // If opening the second had closed the first, nothing could be learned from the order in
        // which they close.
        ASSERT_TRUE(IsOpen(behind) && IsOpen(before));
        Back();
        EXPECT_TRUE(IsOpen(behind) && !IsOpen(before));
        Back();
        EXPECT_FALSE(IsOpen(behind));
        // The next case starts from here, so it needs a view with nothing left open.
        ASSERT_EQ(Sight(), "a");
    }
}

// Whatever a visitor has done, the way back is always the same.

struct Walk {
    // Fixes the numbers drawn in the walk, so that a failed one can be taken again.
    unsigned seed;
    bool inHeadset = false;
};

/// Does things at random, and keeps what was done for the test's message.
struct RandomVisitor : Visitor, testing::WithParamInterface<Walk> {
    RandomVisitor() { inHeadset = GetParam().inHeadset; }

    // Gives 0 to end - 1, and end must be above zero. The C++ standard lays down the numbers of
    // mt19937 but not those of its distributions, so a plain remainder gives a seed the same
    // numbers with any library.
    int Below(int end) { return int(random() % unsigned(end)); }
    glm::vec2 Anywhere() { return {Below(Display::Size().x), Below(Display::Size().y)}; }
    /// Time passes as for a user: while something loads, no faster than it loads.
    void Pass(double seconds) {
        (void)world.StepUntil([] { return false; }, seconds);
    }
    bool ComesToRest() {
        return world.StepUntil([] {
            // The menu of all tours has no node to wait for; elsewhere the node and its extras
            // must be there. In both cases no tour may be loading and the fade must be over, or
            // else Sight might describe something that is about to change.
            bool loaded = StateManager::IsMenu() || (NodeState::extrasLoaded && NodeState::nodeToLoad.empty());
            return loaded && !StateManager::IsLoadingTourXml() && StateManager::fadeState == FadeState::Visible;
        });
    }
    // Goes by the translated words on the button. Null, as when nothing is selected, gives false.
    static bool EndsProgram(const Object* object) {
        auto* label = object ? object->GetBelow<Label>() : nullptr;
        return label && label->Text() == LanguageTools::GetTranslation("Quit/Leave");
    }

    void DoSomething() {
        // Of 100 numbers, 0 to 44 click once, 45 to 65 click twice, 66 to 74 drag, 75 to 91 strike
        // a key or button, and 92 to 99 wait.
        int kind = Below(100);
        if (kind < 66) return ClickSomething(kind < 45 ? 1 : 2);
        if (kind < 75) return Drag(Anywhere(), Anywhere());
        if (kind < 92) return StrikeSomething();
        // The exponent runs from 0 to 1, so waits go from 0.02 to 4 seconds with short ones as
        // likely as long ones: half of them stay below about 0.28 seconds.
        double seconds = 0.02 * std::pow(200, Below(1000) / 999.0);
        deeds += fmt::format("\nwait {:.2f}", seconds);
        Pass(seconds);
    }
    void ClickSomething(int times) {
        // The random place is in the list from the start, so there is something to choose even
        // when no listener can be reached, and Below never gets zero.
        std::vector<std::pair<glm::vec2, std::string>> places{{Anywhere(), "anywhere"}};
        for (PointerClick* listener : World::Get().All<PointerClick>()) {
            Object& object = dynamic_cast<Component*>(listener)->GetObject();
            if (auto place = PlaceOf(object); place && !EndsProgram(&object)) places.push_back({*place, object.Name()});
        }
        auto& [place, name] = places[size_t(Below(int(places.size())))];
        // Each deed is noted before it is done, so the message also holds the one that went wrong.
        deeds += fmt::format("\n{} clicks at {:.0f}, {:.0f}: {}", times, place.x, place.y, name);
        ClickAt(place, times);
    }
    void Drag(glm::vec2 from, glm::vec2 to) {
        deeds += fmt::format("\ndrag {:.0f}, {:.0f} to {:.0f}, {:.0f}", from.x, from.y, to.x, to.y);
        if (inHeadset) {
            // A drag of 400 pixels across and 100 down turns the head by 100 and tilts it by 2.
            // Even over the full height of 720 the tilt stays below 15, so the walk keeps looking
            // near the horizon.
            script->next.head->rotation = Euler((to.y - from.y) / 50, (to.x - from.x) / 4, 0);
            return Pass(1); // panels follow the head
        }
        // One frame at the start makes sure that the press lands there. After that each small move
        // gets a frame of its own, so the player sees a drag and not a jump.
        PointAt(from);
        world.Step();
        Hold(true);
        for (float part = 0; part <= 1; part += 0.1f) {
            PointAt(glm::mix(from, to, part));
            world.Step();
        }
        Hold(false);
    }
    void StrikeSomething() {
        // Tab stands here twice, so it comes up in two of seven draws.
        static const std::pair<const char*, Key> keys[]{
            {"Tab", Key::Tab},       {"Tab", Key::Tab},   {"Enter", Key::Enter}, {"Space", Key::Space},
            {"Escape", Key::Escape}, {"Left", Key::Left}, {"M", Key::M}};
        static const std::pair<const char*, std::optional<bool> ControllerControls::*> buttons[]{
            {"back", &ControllerControls::secondary},
            {"first button", &ControllerControls::primary},
            {"grip", &ControllerControls::squeeze}};
        if (inHeadset) {
            auto& [name, button] = buttons[Below(std::size(buttons))];
            deeds += fmt::format("\n{}", name);
            return Tap(button);
        }
        auto& [name, key] = keys[Below(std::size(keys))];
        // Enter on the button that ends the program would end the walk, so this deed is left out
        // and not noted either.
        if (key == Key::Enter && EndsProgram(pointers.Selected())) return;
        deeds += fmt::format("\n{}", name);
        Strike(key);
    }

    /// Whether nothing lies before the place but a menu.
    static bool IsAtTheDoor() {
        // The whole line has to match, so a node with a panel still open under the dialog does not
        // count.
        std::string seen = Sight();
        return seen == "all tours" || seen == NodeState::currentNodeId + ", tourdialog";
    }
    /// Back closes all that is open, a tour's own panels too, then brings the menu, and closes that.
    void FindBack() {
        // With nothing open on node1, the first Back brings "node1, tourdialog" and the next leads
        // to "node1" again. With a panel open, one more Back comes before these. Both loops are
        // bounded, so a view that won't close fails the test instead of hanging it.
        ASSERT_TRUE(ComesToRest()) << Sight();
        std::string before = Sight();
        constexpr int mostOpen = 8;
        for (int step = 0; step < mostOpen && !IsAtTheDoor(); step++) Back();
        ASSERT_TRUE(IsAtTheDoor()) << "Back leads from \"" << before << "\" to \"" << Sight() << '"';
        // In the menu of all tours, each step first closes a panel of its own.
        for (int step = 0; step < mostOpen && Sight() != NodeState::currentNodeId; step++) Back();
        ASSERT_EQ(Sight(), NodeState::currentNodeId) << "The menu stays";
    }

    // All choices of a walk draw from this one in turn, so a single draw more or less changes
    // everything after it.
    std::mt19937 random{GetParam().seed};
    std::string deeds;
};

TEST_P(RandomVisitor, AlwaysFindsBack) {
    constexpr int checks = 8, deedsBetween = 5;
    Enter("lighthouse-point");
    const std::string home = TourState::currentTourXml;
    // A failed ASSERT inside FindBack leaves only FindBack, so the loop itself has to ask whether
    // to go on. Without a failure a walk has 8 times 5, that is 40 deeds.
    for (int check = 0; check < checks && !HasFailure(); check++) {
        for (int deed = 0; deed < deedsBetween; deed++) DoSomething();
        ASSERT_FALSE(World::Get().Quitting()) << deeds;
        FindBack();
        // The menu of all tours leads to others.
        if (TourState::currentTourXml == home) continue;
        // The next deeds should start from the same tour again, so a walk that has strayed is
        // brought home first.
        Session().StartTour(Address::OfTour(home), TourType::Storage, true);
        Pass(2);
    }
    // Fails once more after any failure, just to add the list of deeds to the message.
    EXPECT_FALSE(HasFailure()) << "This was done:" << deeds;
}

std::string NameOfWalk(const testing::TestParamInfo<Walk>& walk) {
    // Walk{4, true} becomes "InAHeadset4" and Walk{1} becomes "1". Names must differ, so no two
    // walks may share both seed and headset.
    return fmt::format("{}{}", walk.param.inHeadset ? "InAHeadset" : "", walk.param.seed);
}
INSTANTIATE_TEST_SUITE_P(Player, RandomVisitor,
                         testing::Values(Walk{1}, Walk{2}, Walk{3}, Walk{4, true}, Walk{5, true}), NameOfWalk);

} // namespace
} // namespace lumora
