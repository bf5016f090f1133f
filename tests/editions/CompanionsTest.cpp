#include "editions/extras/AnimalController.h"
#include "editions/extras/BubbleManager.h"
#include "xr/PointingViewer.h"

namespace lumora {
namespace {

struct CompanionsTest : testing::Test, PointingViewer {
    static float Between(const Object& one, const Object& other) {
        return glm::distance(one.Position(), other.Position());
    }
};

TEST_F(CompanionsTest, APigComesAlongWhenItsFriendIsFarAway) {
    Object &pig = Object::Create("Pig"), &friendly = Object::Create("Eyes");
    pig.Add<AnimalController>().followTarget = friendly;
    friendly.SetPosition({0, 1.65f, 4});
    device.Step();
    auto* creature = pig.Get<Creature>();
    device.Run(1);
    EXPECT_EQ(creature->behaviour, Creature::Behaviour::Passive);
    friendly.SetPosition({0, 1.65f, 12});
    device.Run(30);
    EXPECT_LT(Between(pig, friendly), 4);
    EXPECT_EQ(creature->behaviour, Creature::Behaviour::Passive) << "it has arrived";
    EXPECT_EQ(pig.Position().y, 0);
    // The menu is in another place of the scene, with no way to it.
    friendly.SetPosition({2000, 1.65f, 12});
    device.Run(30);
    EXPECT_LT(pig.Position().x, 10);
}

TEST_F(CompanionsTest, AYoungOneRunsToItsMother) {
    Object &mother = Object::Create("Mother"), &child = Object::Create("Child");
    child.SetPosition({8, 0, 0});
    child.Add<PiggyAIBehavior>().mommaPigTransform = mother;
    device.Run(25);
    EXPECT_LT(Between(mother, child), 4.5f);
    EXPECT_FALSE(child.Get<Creature>()->currentTarget);
}

TEST_F(CompanionsTest, ClicksMakeAPigJumpAndAFishBubble) {
    Object &pig = Object::Create("Pig"), &fish = Object::Create("Fish");
    pig.SetPosition({0, -0.3f, 4});
    pig.Add<AnimalController>().emoteAnimationID = 0;
    fish.SetPosition({2, 0, 4});
    fish.Add<FishBubbles>();
    Object& mouth = Object::Create("Mouth", fish);
    Object& pond = Object::Create("Pond");
    pond.Add<BubbleManager>();
    device.Run(0.1);
    Click();
    EXPECT_TRUE(pig.Get<Creature>()->Emoting());
    Click(Camera::Main()->WorldToScreen(fish.Position()));
    Object& bubbles = *pond.Child("Bubbles");
    ASSERT_TRUE(bubbles.Active());
    mouth.SetPosition({1, 1, 1});
    device.Run(1);
    EXPECT_EQ(bubbles.Position(), mouth.Position());
    device.Run(6);
    EXPECT_FALSE(bubbles.Active());
}

} // namespace
} // namespace lumora
