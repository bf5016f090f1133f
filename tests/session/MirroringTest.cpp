#include "LUMO-Skin-Core/SealedText.h"
#include "engine/scene/MethodTable.h"
#include "engine/sound/SoundMixer.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuestionFlow.h"
#include "learning/quiz/QuizWorld.h"
#include "media/overlays/MediaOverlay.h"
#include "panorama/LoadTourData.h"
#include "session/SessionWorld.h"
#include "session/UserLinks.h"
#include "session/mirroring/CamSynchronizer.h"
#include "session/mirroring/RemoteViewer.h"
#include "session/mirroring/SyncStateManager.h"
#include "session/mirroring/TourBeginning.h"
#include "skin/SkinWorld.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinTriggers.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeObjects.h"
#include "ui/canvases/Fades.h"
#include "ui/widgets/OrderSynchronizer.h"

namespace lumora {
namespace {

TEST(OrderSynchronizerTest, ListsKeepTheOrderOfOtherDevices) {
    FreshDevice world;
    RecordedSession session;
    Object& list = Object::Create("List");
    for (auto* name : {"A", "B", "C"}) Object::Create(name, list);
    Object::CreateInactive("Hidden", &list);
    list.Add<OrderSynchronizer>();
    auto order = [&] {
        std::string names;
        for (Object* child : list.Children()) names += child->Name().substr(0, 1);
        return names;
    };
    world.Run(0.1);
    ASSERT_EQ(session.clicks.size(), 1u);
    list.Child("C")->SetSiblingIndex(0);
    world.Run(0.1);
    ASSERT_EQ(session.clicks.size(), 2u);
    EXPECT_EQ(session.clicks.back().parameter, "C,A,B,Hidden");

    struct Case {
        std::string_view received, order;
    };
    for (auto& [received, wanted] : {Case{"B, A ,C", "BACH"}, Case{"C,C,A", "BACH"}, Case{"C,D", "BACH"},
                                     Case{"Hidden,C", "BACH"}, Case{"", "BACH"}}) {
        MethodTable::Call(list, "OrderSynchronizer", "OrderChildrenByName", received);
        EXPECT_EQ(order(), wanted) << received;
        world.Run(0.1);
    }
    EXPECT_EQ(session.clicks.size(), 2u) << "what came from others is no news to them";
}

TEST(CamSynchronizerTest, FollowsWithoutTheSmallestMovements) {
    FreshDevice world;
    Object &camera = Object::Create("Camera"), &follower = Object::Create("Follower");
    auto& sync = follower.Add<CamSynchronizer>();
    sync.sourceCamera = camera;
    sync.stabilization = 0;
    camera.SetPosition({0.0005f, 0, 0});
    camera.SetRotation(Euler(0, 0.05f, 0));
    world.Step();
    EXPECT_EQ(follower.Position(), glm::vec3(0));
    EXPECT_EQ(follower.Rotation(), glm::quat(1, 0, 0, 0));
    camera.SetPosition({1, 0, 0});
    world.Step();
    EXPECT_EQ(follower.Position(), camera.Position());
    EXPECT_EQ(follower.Rotation(), glm::quat(1, 0, 0, 0)) << "it has hardly turned";
    sync.stabilization = 1;
    camera.SetPosition({2, 0, 0});
    world.Step(0.5);
    EXPECT_NEAR(follower.Position().x, 2 - std::exp(-1), 0.001f);
}

using SyncStateTest = SessionWorld;

TEST_F(SyncStateTest, WhoeverIsViewedInTheSamePlaceIsAskedHowTheyStand) {
    auto anna = Join("Anna"), ben = Join("Ben", "S-2");
    NodeState::Complete();
    for (LightVisitor* visitor : {anna.get(), ben.get()}) {
        LiveView::The().ViewUser(User(*visitor));
        EXPECT_TRUE(Until([&] { return visitor->Last<SyncStateManager::StateMessage>().has_value(); },
                          {anna.get(), ben.get()}));
    }
    auto isAsked = [&](bool asked) {
        return Until([&] { return SyncStateManager::Instance()->IsAwaitingState() == asked; }, {anna.get(), ben.get()});
    };
    ben->Send(SyncStateManager::StateMessage{ben->id, "", "Quiz", "QuizManager", R"({"userScore": 1})"});
    ASSERT_TRUE(isAsked(false));
    ben->Send(LiveView::LiveClick{ben->id, "", "TourHolder/Panel", "VRButton", "OnClicked", ""});
    EXPECT_TRUE(isAsked(true)) << "he has something open that is missing here";
    ben->Send(SyncStateManager::StateMessage{ben->id, "", "Quiz", "QuizManager", R"({"userScore": 1})"});
    ASSERT_TRUE(isAsked(false));
    Control().ToggleLockControls();
    EXPECT_TRUE(isAsked(true)) << "what he had open has closed";
}

/// A tour whose skin has some variables, and whose question saves into one of them.
struct LockTest : SessionWorld {
    LockTest() {
        Question asked;
        asked.savetovariable = "pet";
        QuizManager::The().questions.Add(asked.ToRuntime());
        for (auto* name : {"panel", "list", "pet", "username"}) SkinVariables::CreateVariable(name, "text", "first");
        SkinVariables::CreateForUser("field", "text", ""); // as the tour's empty input fields do
        NodeState::Complete();
        EventManager::onTourExtrasLoaded("", "");
    }
    static void Set(std::string_view name, std::string_view value) {
        SkinVariables::SetVariableValue(name, VariableOperation::Set, value);
    }
    using State = SyncStateManager::StateMessage;
    static bool Has(const LightVisitor& visitor, std::string_view text) {
        return std::ranges::any_of(visitor.All<State>(), [&](auto& state) {
            return (state.stateType + state.stateString).find(text) != std::string::npos;
        });
    }
};

TEST_F(LockTest, WhoeverIsLockedGetsWhatTheGuideHasChangedWithoutTheGuidesAnswers) {
    for (auto* name : {"panel", "pet", "username"}) Set(name, "theirs");
    auto ben = Join("Ben", "S-2");
    Control().ToggleLockControls();
    auto anna = Join("Anna");
    for (LightVisitor* visitor : {ben.get(), anna.get()}) {
        ASSERT_TRUE(Until([&] { return Has(*visitor, "panel"); }, {anna.get(), ben.get()}));
        EXPECT_EQ(visitor->All<State>().front().stateType, "NothingOpen");
        for (auto* own : {"list", "pet", "username", "field"}) EXPECT_FALSE(Has(*visitor, own)) << own;
    }
}

TEST_F(LockTest, WhatOnlyALockedUserHasChangedGoesBackExceptTheOwnAnswers) {
    auto anna = Join("Anna");
    for (auto* name : {"panel", "list", "pet", "username"}) Set(name, "own");
    Host().isLockedBy = User(*anna);
    auto tell = [&](const State& state) { Manager().SendTo(*Host().Owner(), state); };
    auto part = [](std::string_view name) {
        return fmt::format(R"({{"customVariables": {{"{}": {{"type": "text", "value": "theirs"}}}}}})", name);
    };
    // No class is as old as a station may say.
    for (auto* secondsAgo : {"1e300", "-1e9", "nan", ""}) tell({.stateType = "NothingOpen", .stateString = secondsAgo});
    for (auto* name : {"panel", "username"})
        tell({.objectName = "Quiz", .stateType = "QuizSnapshot", .stateString = part(name)});
    ASSERT_TRUE(Until([] { return SkinVariables::GetText("panel") == "theirs"; }, {anna.get()}));
    EXPECT_EQ(SkinVariables::GetText("list"), "first");
    EXPECT_EQ(SkinVariables::GetText("pet"), "own");
    EXPECT_EQ(SkinVariables::GetText("username"), "own") << "nobody else's name stands in a user's reports";
}

TEST_F(LockTest, AnotherDevicesTextIsFormattedAndOtherwiseMeansNothing) {
    auto anna = Join("Anna");
    Host().isLockedBy = User(*anna);
    struct Case {
        std::string sent;
        /// With a star for each sealed part.
        std::string_view open;
    };
    for (auto& [sent, open] :
         {Case{"Salt. <b>Take the bench</b>,<BR/>it's free", "*<b>*</b>*<BR/>*"},
          Case{"<p>One</p>\n<p>Two</p>", "<p>*</p>\n<p>*</p>"},
          Case{"<size=120%>Two rooms</size>\nOne teapot", "<size=120%>*</size>\n*"},
          Case{"<link=\"https://else.where\"><u>Page</u></link>", "*<u>*</u>*"},
          Case{"<a href='https://else.where'>Page</a> <img src=x> <b class=x> <iframe src=x> <web>", "*"},
          Case{"$(*li<b></b>st) <size=9000%>", "*<b></b>*"}, Case{"1 < 2", "*"}, Case{"", ""}}) {
        QuizSnapshot theirs{.savedAt = Time::Wall()};
        theirs.customVariables["panel"] = {"text", sent};
        QuizManager::The().TakePart(theirs.ToJson(true));
        EXPECT_EQ(SkinVariables::GetText("panel"), sent);
        EXPECT_EQ(Unseal(SkinVariables::GetSealedValue("panel"), [](auto) { return "*"; }), open);
    }
}

TEST_F(LockTest, ClicksBeforeTheToursFirstPlaceStandsAreNoPartOfItsBeginning) {
    SkinGlobals::Build();
    SkinLoader::Load({.xml = "<skin><elements>" + SkinWorld::Xml("button", "rectangle", R"(<action>
        <source>click</source><type>setvariablevalue</type><actiontarget>panel</actiontarget>
        <actionvalue>0</actionvalue><actionvalue2>open</actionvalue2></action>)") +
                             "</elements></skin>"});
    ASSERT_TRUE(world.StepUntil([] { return SkinLoadState::skinLoaded; }));
    TourState::SetTour(Address::OfTour(Store("one", "One")));
    TourState::currentTourStart = Time::Wall();
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    auto click = [&](const Object& target, const char* component, const char* method) {
        anna->Send(LiveView::LiveClick{anna->id, "", target.ScenePath(), component, method, ""});
    };
    auto panelIs = [&](std::string_view value) {
        return Until([=] { return SkinVariables::GetText("panel") == value; }, {anna.get()});
    };
    const Object& tours = TourManager::The().GetObject();
    auto clickOnTheWay = [&] {
        EventManager::onTourConfigLoaded("", "");
        NodeState::AskFor("first");
        StateManager::appState = AppState::Tour;
        click(tours, "TourManager", "ShowMenu");
        EXPECT_TRUE(Until(StateManager::IsMenu, {anna.get()})) << "the guide may be back before the place stands";
        click(SkinWorld::Element("button").GetObject(), "SkinElement", "OnRemoteClick");
        for (int i = 0; i < 5; i++) anna->Step(), world.Run(0.1);
        EXPECT_EQ(SkinVariables::GetText("panel"), "first");
    };
    clickOnTheWay();
    NodeState::Open(), NodeState::Complete();
    EventManager::onTourExtrasLoaded("", "");
    EXPECT_TRUE(panelIs("open"));
    Manager().SendTo(*Host().Owner(), State{.stateType = "NothingOpen"});
    EXPECT_TRUE(panelIs("first")) << "the guide has closed it";

    clickOnTheWay();
    EventManager::onTourFailed("");
    NodeState::Open(), NodeState::Complete();
    for (int i = 0; i < 5; i++) anna->Step(), world.Run(0.1);
    EXPECT_EQ(SkinVariables::GetText("panel"), "first") << "the menu stays as the message has found it";

    clickOnTheWay();
    bool isAnew = false;
    Subscription start = EventManager::onTourStart.Add([&] { isAnew = true; });
    click(tours, "TourManager", "RestartTour");
    EXPECT_TRUE(Until([&] { return isAnew; }, {anna.get()})) << "the place may never come";
    LoadTourData::ResetTour();
    SkinGlobals::ResetSkin();
    SkinLoadState::ResetSkin();
}

TEST_F(LockTest, WhatATimerOfTheTourHasShownStaysForWhoeverIsLocked) {
    SkinGlobals::Build();
    auto shownBy = [](std::string_view variable) {
        return fmt::format(R"(<visible>0</visible><logicblock><logicproperty>visible</logicproperty><expression>
            <newvalue>true</newvalue><condition><logictrigger>variable</logictrigger><variablename>{}</variablename>
            <logiccomparison>equal</logiccomparison><comparevalue>shown</comparevalue></condition></expression>
            </logicblock>)",
                           variable);
    };
    SkinLoader::Load({.xml = "<skin><elements>" + SkinWorld::Xml("toolbar", "rectangle", shownBy("list")) +
                             SkinWorld::Xml("popup", "rectangle", shownBy("panel")) +
                             SkinWorld::Xml("timer", "timer", R"(<timertype>init</timertype>
        <timerrepeat>oneshot</timerrepeat><timeout>1000</timeout><action><source>deactivate</source>
        <type>setvariablevalue</type><actiontarget>list</actiontarget><actionvalue>0</actionvalue>
        <actionvalue2>shown</actionvalue2></action>)") +
                             "</elements></skin>"});
    ASSERT_TRUE(world.StepUntil([] { return SkinLoadState::skinLoaded; }));
    SkinEvents::RunSkin();
    EventManager::onTourExtrasLoaded("", "");
    SkinElement &toolbar = SkinWorld::Element("toolbar"), &popup = SkinWorld::Element("popup");
    EXPECT_FALSE(toolbar.appearance.visible);
    TourBeginning beginning;
    beginning.Note(), beginning.NoteVariables();
    ASSERT_TRUE(world.StepUntil([&] { return toolbar.appearance.visible; }));
    Set("panel", "shown");
    EXPECT_TRUE(popup.appearance.visible);

    auto anna = Join("Anna");
    Host().isLockedBy = User(*anna);
    // Her place has stood only after the timer: so she doesn't send what it has changed.
    Manager().SendTo(*Host().Owner(), State{.stateType = "NothingOpen"});
    EXPECT_TRUE(Until([&] { return !popup.appearance.visible; }, {anna.get()}));
    EXPECT_TRUE(toolbar.appearance.visible);
    beginning.ShowFirstVariables(), beginning.ShowAll(), beginning.FollowVariables();
    EXPECT_EQ(beginning.ChangesSince().size(), 1u) << "whoever looks into this device later begins without it";
    SkinGlobals::ResetSkin();
    SkinLoadState::ResetSkin();
}

TEST_F(LockTest, WhatASavedQuizHasBroughtBackIsSentAndGoesBackAsIfItHadJustChanged) {
    TourState::currentTourStart = Time::Wall();
    SkinVariables::CreateVariable("timer", "text", "first");
    for (auto* name : {"panel", "timer"}) Set(name, "saved");
    Set("list", Seal("Hello Ben"));
    QuizManager::The().PutAside();
    QuizManager::The().TakeBack(); // as from a file
    SkinGlobals::Build();
    SkinLoader::Load({.xml = "<skin><elements>" + SkinWorld::Xml("toolbar", "rectangle") +
                             SkinWorld::Xml("panel", "rectangle", R"(<visible>0</visible>
        <logicblock><logicproperty>visible</logicproperty><expression><newvalue>true</newvalue><condition>
        <logictrigger>variable</logictrigger><variablename>panel</variablename><logiccomparison>equal</logiccomparison>
        <comparevalue>saved</comparevalue></condition></expression></logicblock>)") +
                             SkinWorld::Xml("marks", "rectangle", R"(<visible>0</visible>
        <logicblock><logicproperty>visible</logicproperty><expression><newvalue>true</newvalue><condition>
        <logictrigger>numpoinths</logictrigger><logiccomparison>greater</logiccomparison><comparevalue>0</comparevalue>
        </condition></expression></logicblock>)") +
                             "</elements></skin>"});
    ASSERT_TRUE(world.StepUntil([] { return SkinLoadState::skinLoaded; }));
    SkinEvents::RunSkin();
    EventManager::onTourExtrasLoaded("", "");
    auto anna = Join("Anna");
    Control().ToggleLockControls();
    EXPECT_TRUE(Until([&] { return Has(*anna, "saved"); }, {anna.get()}));
    Control().ToggleLockControls();

    SkinElement &panel = SkinWorld::Element("panel"), &toolbar = SkinWorld::Element("toolbar");
    EXPECT_TRUE(panel.appearance.visible);
    Set("panel", "closed");
    {
        GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
        Set("timer", "over");
    }
    toolbar.SetVisible(false); // as an action does
    SkinTriggers::data.numpoinths = 1;
    SkinEvents::InvokeEvent("numpoinths"); // as in another place
    EXPECT_TRUE(SkinWorld::Element("marks").appearance.visible);
    Host().isLockedBy = User(*anna);
    Manager().SendTo(*Host().Owner(), State{.stateType = "NothingOpen"});
    EXPECT_TRUE(Until([] { return SkinVariables::GetText("panel") == "first"; }, {anna.get()}));
    EXPECT_EQ(SkinVariables::GetText("list"), "Hello Ben") << "the tour has greeted its user";
    EXPECT_TRUE(toolbar.appearance.visible && !panel.appearance.visible);
    EXPECT_FALSE(SkinWorld::Element("marks").appearance.visible) << "this place is no beginning";

    Set("panel", "closed");
    Manager().SendTo(*Host().Owner(), State{.stateType = "NothingOpen"});
    EXPECT_TRUE(Until([] { return SkinVariables::GetText("panel") == "first"; }, {anna.get()}));
    EXPECT_EQ(SkinVariables::GetText("timer"), "over") << "it runs but once, so no guide may send it";
    SkinTriggers::data = {};
    SkinGlobals::ResetSkin();
    SkinLoadState::ResetSkin();
}

TEST_F(LockTest, WhatAScriptHasYetToShowIsNotHiddenWhereItHasDoneSo) {
    for (auto* name : {"supper", "sail", "secret"}) {
        auto& mark = Object::Create(name);
        NodeObjects::Place(mark);
        VRScript::SetElementId(mark, name, "Hotspot").Hide();
    }
    VRScript::ExecuteCommands(nullptr, "wait(100); show(supper); lumo.showImage('sail', 2)");
    auto anna = Join("Anna");
    Control().ToggleLockControls();
    auto hides = [&](std::string_view name) {
        return std::ranges::any_of(anna->All<State>(), [&](auto& state) { return state.objectName.ends_with(name); });
    };
    ASSERT_TRUE(Until([&] { return hides("secret"); }, {anna.get()}));
    EXPECT_FALSE(hides("supper") || hides("sail"));
}

TEST_F(LockTest, AGuideElsewhereIsAskedForThoseWhoComeLate) {
    auto anna = Join("Anna");
    Control().ToggleGuideMode(*User(*anna));
    SetLock(*User(*anna), true);
    auto ben = Join("Ben", "S-2"), cem = Join("Cem", "S-3");
    auto all = {anna.get(), ben.get(), cem.get()};
    auto isAskedFor = [&](uint32_t user) {
        return std::ranges::any_of(anna->All<State>(), [&](auto& state) {
            return state.stateType == "RequestForLed" && state.fromPlayerId == user;
        });
    };
    ASSERT_TRUE(Until([&] { return isAskedFor(ben->id) && isAskedFor(cem->id); }, all));
    EXPECT_TRUE(isAskedFor(Host().Id())) << "the station's screen is often the one that all see";
    using LeadersState = SyncStateManager::LeadersState;
    cem->Send(LeadersState{ben->id, {.stateType = "Forged"}});
    anna->Send(LeadersState{ben->id, {.stateType = "NothingOpen"}});
    anna->Send(LeadersState{ben->id, {.stateType = "Hers"}});
    ASSERT_TRUE(Until([&] { return Has(*ben, "Hers"); }, all));
    EXPECT_FALSE(Has(*ben, "Forged"));

    // An older device does not answer: then the station tells what it has itself.
    Set("panel", "the station's");
    EXPECT_TRUE(Until([&] { return Has(*cem, "the station's"); }, all));
    EXPECT_FALSE(Has(*ben, "the station's"));
}

TEST_F(LockTest, WhoeverIsAskedBeforeTheOwnUserIsThereAnswersThen) {
    auto anna = Join("Anna");
    Control().ToggleLockControls();
    auto hasAll = [&] { return Has(*anna, "NothingOpen"); };
    ASSERT_TRUE(Until(hasAll, {anna.get()}));
    anna->Forget<State>();
    auto& states = SyncStateManager::The();
    states.localPlayer = nullptr;
    Manager().SendTo(*Host().Owner(), State{.fromPlayerId = anna->id, .stateType = "RequestForLed"});
    world.Run(0.1);
    states.localPlayer = Host();
    EXPECT_TRUE(Until(hasAll, {anna.get()}));
}

TEST_F(LockTest, OnlyThoseWhoWereLedBeforeHearOnComingBackThatTheTourWasBegunAnew) {
    auto anna = Join("Anna");
    auto hears = [&](LightVisitor& visitor) {
        EXPECT_TRUE(Until([&] { return Has(visitor, "NothingOpen"); }, {&visitor}));
        return ReadNumber(visitor.All<State>().front().stateString).value_or(0);
    };
    Control().ToggleLockControls();
    EXPECT_EQ(hears(*anna), 0);
    Manager().Disconnect(*User(*anna)->Owner());
    GuidedSession::Get().SendClick("Escape", TourManager::The().GetObject(), "TourManager", "RestartTour");
    world.Run(20);
    EXPECT_NEAR(hears(*Join("Anna")), 20, 5);
    for (int time = 0; time < 2; time++) EXPECT_EQ(hears(*Join("Ben", "S-2")), 0) << "his own quiz goes on";
}

using StateKindsTest = QuizWorld;

TEST_F(StateKindsTest, WhatLiesBesideAQuestionStandsAsItsUserHasLeftIt) {
    struct Case {
        const char *file, *left;
    };
    const Case cases[] = {{"leaflet.pdf", R"({"popped":false,"page":1})"},
                          {"evening-comes.mp4", R"({"popped":false,"playing":false,"seconds":2.5})"}};
    for (auto& [file, left] : cases) {
        Ask(file, "Text", "'answer': 'a'");
        hotspots.back().Set("x_url", "file://" + (Folders::Assets() / "tours/lighthouse-point/media" / file).string());
    }
    Begin();
    auto medium = [this] { return quiz.ActiveView()->GetObject().GetBelow<MediaOverlay>(); };
    auto whenLoaded = [&] {
        EXPECT_TRUE(world.StepUntil([&] { return !medium()->GetObject().FindBelow("Loader"); }));
        return medium()->GetState();
    };
    for (size_t mark = 0; mark < std::size(cases); mark++) {
        NodeObjects::All<HotspotVR>().at(mark)->MyClick();
        medium()->SetState(cases[mark].left);
        EXPECT_EQ(whenLoaded(), cases[mark].left);
        for (StateReader reader : {StateReader::Watcher, StateReader::Led, StateReader::Self}) {
            TourBeginning beginning;
            const auto states = WriteStates(reader, beginning);
            quiz.ActiveView()->CancelQuestion();
            world.Step();
            for (auto& state : states) ShowState(state, beginning);
            ASSERT_TRUE(quiz.ActiveView());
            EXPECT_EQ(whenLoaded(), cases[mark].left);
        }
    }
}

TEST_F(StateKindsTest, AHalfAnsweredQuestionGivesWayToTheOneOfAWatchedUserAndComesBack) {
    Ask("Flag", "Text", "'answer': 'red'");
    Begin();
    NodeObjects::All<HotspotVR>().front()->MyClick();
    auto& question = dynamic_cast<QuestionFlow&>(*quiz.ActiveView());
    question.Choose({"theirs"});
    const std::string watched = question.GetState();
    question.Choose({"own"});
    const std::string own = question.GetState();
    quiz.PutAside();
    question.SetState(watched);
    EXPECT_EQ(question.GetState(), watched);
    quiz.TakeBack();
    question.SetState(own);
    EXPECT_EQ(question.GetState(), own);
}

using RemoteViewerTest = SessionWorld;

TEST_F(RemoteViewerTest, HoldsTheViewWhileItIsOn) {
    Object& holder = Object::CreateInactive("Holder");
    holder.Add<RemoteViewer>();
    holder.SetActive(true);
    EXPECT_TRUE(RemoteViewer::timeFrozen);
    EXPECT_EQ(SoundMixer::Get().masterVolume, 0);
    FadeFromBlack(0);
    SoundMixer::Get().masterVolume = 1;
    world.Step();
    EXPECT_TRUE(SoundMixer::Get().masterVolume == 0 && StateManager::fadeState == FadeState::Black) << "after a tour";
    holder.SetActive(false);
    EXPECT_FALSE(RemoteViewer::timeFrozen);
    EXPECT_EQ(SoundMixer::Get().masterVolume, 1);
    NodeState::Begin("a", 0);
    EXPECT_HAS(RemoteViewer::CreateBaseString().c_str(), "|NO=a:0|");
    EXPECT_TRUE(RemoteViewer::CreateBaseString().starts_with("SB|PC=School|ID="));
}

} // namespace
} // namespace lumora
