#include "editions/extras/CardLayouts.h"

#include "library/CardGrid.h"
#include "library/EasyUrl.h"
#include "library/LibraryWorld.h"
#include "xr/devices/XRManager.h"

namespace lumora {
namespace {

struct CardLayoutsTest : testing::Test {
    CardLayoutsTest() { XRManager::vrActive = true; }
    ~CardLayoutsTest() override { XRManager::vrActive = false; }
    Object& Add(CardSlots& layout, std::string name = "card") {
        Object& card = Rectangle::Create(std::move(name), room, {270, 224}).GetObject();
        layout.AddCard(card);
        return card;
    }
    /// Relative to the middle of the rows, which is a little below eye level.
    static glm::vec2 Metres(const Object& card) {
        return glm::vec2(card.LocalPosition()) * CardGrid::unitSize + glm::vec2(0, 0.25f);
    }
    FreshDevice device;
    Rectangle& room = Rectangle::Create("Room", Object::Create("Menu"), {1152, 472});
};

TEST_F(CardLayoutsTest, EachCardHasItsPlaceOnTheWall) {
    auto& wall = Object::Create("Wall").Add<KestraneCardPositioner>();
    EXPECT_EQ(Customization::Get().appSettings.menuCardPositioner, &wall.GetObject());
    wall.cardPositionScale = 1.5f;
    wall.PrepareLayout(8);
    Object &note = Add(wall, "EmptyCard"), &first = Add(wall), &second = Add(wall);
    EXPECT_EQ(note.LocalPosition(), glm::vec3(0));
    EXPECT_LT(glm::distance(Metres(first), {-3.3f, 1.8f}), 0.01f);
    // The next card gets the place that has become free.
    wall.RemoveCard(first);
    EXPECT_LT(glm::distance(Metres(Add(wall)), {-3.3f, 1.8f}), 0.01f);
    EXPECT_LT(glm::distance(Metres(second), {0, 1.8f}), 0.01f);
    for (int i = 0; i < 7; i++) EXPECT_TRUE(Add(wall).Active());
    EXPECT_FALSE(Add(wall).Active()) << "there is no tenth place";

    wall.ResetCards();
    wall.cardPositionScale = 1;
    wall.PrepareLayout(7);
    EXPECT_LT(glm::distance(Metres(Add(wall)), {-1.2f, 1.2f}), 0.01f);

    // On a screen, all cards are scaled to fit into the menu.
    XRManager::vrActive = false;
    for (int i = 0; i < 6; i++) Add(wall);
    device.Step();
    for (Object* card : room.GetObject().Children())
        if (card->Name() == "card") {
            glm::vec2 edge = glm::abs(glm::vec2(card->LocalPosition())) +
                             glm::vec2(card->LocalScale()) * card->Get<Rectangle>()->Size() / 2.f;
            EXPECT_TRUE(edge.x <= 576 && edge.y <= 236) << edge.x << " " << edge.y;
        }
}

TEST_F(CardLayoutsTest, TheFanStandsEvenlyAroundTheViewer) {
    auto& fan = Object::Create("Fan").Add<TeskLearningCardPositioner>();
    Object &first = Add(fan), &second = Add(fan), &third = Add(fan);
    auto yaw = [&](Object& card) { return WrapSigned(EulerAngles(card.LocalRotation()).y) / fan.cardAngle; };
    EXPECT_NEAR(yaw(first), -0.5f, 0.01f);
    EXPECT_NEAR(yaw(second), -0.5f, 0.01f);
    EXPECT_NEAR(yaw(third), 0.5f, 0.01f);
    EXPECT_NEAR(Metres(second).y, -0.6f, 0.01f);
    for (int i = 0; i < 9; i++) Add(fan);
    EXPECT_NEAR(yaw(first), -2.5f, 0.01f);
}

TEST_F(CardLayoutsTest, TheMenusSettingsMayStandBeforeTheCardsOrAfterThem) {
    auto grid = [](bool settingsFirst) {
        Object& object = Object::Create("Menu");
        if (settingsFirst) object.Add<TeskMenuSettings>();
        object.Add<TeskLearningCardPositioner>();
        if (!settingsFirst) object.Add<TeskMenuSettings>();
        return std::pair(CardGrid::gridRowHeight, CardGrid::gridPagingPosition.y);
    };
    auto before = std::pair(CardGrid::gridRowHeight, CardGrid::gridPagingPosition);
    EXPECT_EQ(grid(true), grid(false));
    std::tie(CardGrid::gridRowHeight, CardGrid::gridPagingPosition) = before;
}

struct CardLayoutInMenuTest : LibraryWorld {
    ~CardLayoutInMenuTest() override { XRManager::vrActive = false; }
    static float HeightOf(const std::string& path) { return World::Get().FindByPath(path)->Position().y; }
    KestraneCardPositioner& wall = Object::Create("Wall").Add<KestraneCardPositioner>();
};

TEST_F(CardLayoutInMenuTest, InAHeadsetTheHeaderStandsAboveAllRows) {
    Store("one", "One");
    XRManager::vrActive = true;
    OpenMenu("Storage");
    ASSERT_TRUE(Shows("One"));
    float apart = HeightOf(sheet + "Header") - Cards()[0]->GetObject().Position().y;
    EXPECT_GT(apart, (PreviewCard::size.y + MenuSheet::barHeight) / 2 * CardGrid::unitSize);
}

TEST_F(CardLayoutInMenuTest, ATourThatWasAskedForStandsBelowThePanel) {
    Store("../else where", "Found");
    OpenMenu();
    Work(sheet + "Tools/AddTour");
    EasyUrl::The().ExecuteInput((content / "../else where").string());
    ASSERT_TRUE(Shows("Found"));
    EXPECT_LT(Cards()[0]->GetObject().Position().y, HeightOf(sheet + "PanelPlace"));
}

} // namespace
} // namespace lumora
