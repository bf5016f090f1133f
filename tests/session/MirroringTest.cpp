#include "engine/scene/MethodTable.h"
#include "engine/sound/SoundMixer.h"
#include "session/SessionWorld.h"
#include "session/mirroring/CamSynchronizer.h"
#include "session/mirroring/RemoteViewer.h"
#include "session/mirroring/SyncStateManager.h"
#include "state/skin/SkinVariables.h"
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
}

TEST_F(SyncStateTest, WhoComesLateGetsTheVariablesThatClicksHaveChangedAndNoOthers) {
    SkinVariables::CreateVariable("panel", "boolean", "false");
    SkinVariables::CreateVariable("width", "number", "640"); // as the guide's window has it
    NodeState::Complete();
    EventManager::onTourExtrasLoaded("", "");
    SkinVariables::SetVariableValue("panel", VariableOperation::Set, "true");
    auto ben = Join("Ben", "S-2");
    Control().ToggleLockControls();
    auto anna = Join("Anna");
    auto last = [&] { return anna->Last<SyncStateManager::StateMessage>(); };
    ASSERT_TRUE(Until([&] { return last() && last()->stateType == "QuizSnapshot"; }, {anna.get(), ben.get()}));
    EXPECT_HAS(last()->stateString, "panel");
    EXPECT_FALSE(ben->Last<SyncStateManager::StateMessage>()) << "who was there has seen the clicks";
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
