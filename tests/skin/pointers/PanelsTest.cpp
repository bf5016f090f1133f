#include "skin/pointers/HeardSkin.h"

#include "foundation/edition/LumoraConfig.h"
#include "skin/pointers/SkinPointerCatcher.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

struct DraggedPanels : HeardSkin {
    /// A panel straight ahead that consists of two halves.
    void WearPanel(std::string_view modes, std::string_view leftClasses) {
        Wear(Xml("panel", "container",
                 fmt::format("<anchor>4</anchor><width>200</width><cssstyles>{}</cssstyles>", modes) +
                     Box("left", 0, 0, fmt::format("<cssclasses>{}</cssclasses>", leftClasses)) +
                     Box("right", 100, 0)));
        world.Run(0.1);
    }
    /// The pitch and yaw of the element's middle.
    glm::vec2 DirectionOf(std::string_view id) const {
        glm::vec3 middle = Element(id).scaleTransform->GetObject().Position();
        glm::vec3 angles = EulerAngles(LookRotation(middle - rig.head->Position()));
        return {std::remainder(angles.x, 360.0f), std::remainder(angles.y, 360.0f)};
    }
    /// Drags an element with a laser that starts between the eyes.
    void Swing(std::string_view id, glm::vec2 by) {
        ControllerState& controller = *script->next.controllers.right;
        glm::vec2 from = DirectionOf(id);
        for (auto [part, pressed] : {std::pair{0.0f, false}, {0, true}, {0.5f, true}, {1, true}, {1, false}}) {
            controller.aim = Pose{script->next.head->position, Euler(from.x + part * by.x, from.y + part * by.y, 0)};
            controller.trigger = pressed;
            world.Run(0.5);
        }
    }
};

TEST_F(DraggedPanels, AHandleMovesItsCanvasUntilAnotherNodeOpens) {
    Use(Way::Laser);
    WearPanel("vr-pan-mode: world; vr-tilt-mode: view", "draghandle");
    Swing("left", {20, -40});
    EXPECT_NEAR(glm::distance(DirectionOf("panel"), {0, -40}), 0, 0.5);
    SkinEvents::InvokeEvent("nodechanged");
    world.Step();
    EXPECT_NEAR(glm::length(DirectionOf("panel")), 0, 0.1);
}

TEST_F(DraggedPanels, WhatIsPulledOutStaysWhileItsCanvasFollowsTheHead) {
    Use(Way::Laser);
    WearPanel("vr-pan-mode: view; vr-tilt-mode: world", "draggable draghandle");
    glm::vec2 left = DirectionOf("left"), right = DirectionOf("right");
    Swing("left", {-10, -30});
    script->next.head->rotation = Euler(0, 20, 0);
    world.Run(0.1);
    EXPECT_NEAR(glm::distance(DirectionOf("left"), left + glm::vec2(-10, -30)), 0, 0.5);
    EXPECT_NEAR(glm::distance(DirectionOf("right"), right + glm::vec2(0, 20)), 0, 0.5);
}

TEST_F(DraggedPanels, OnAScreenItFollowsTheMouse) {
    WearPanel("", "draggable draghandle");
    Drag(Pixel(590, 360), Pixel(200, 100));
    LetGo();
    world.Step();
    EXPECT_EQ(pointers.Under(PointerId::Mouse)->object->GetAbove<SkinElement>(), &Element("left"));
}

TEST_F(DraggedPanels, TwoLasersAreKnownApart) {
    preferences.useDualControllers.SetForThisRun(true);
    Use(Way::Laser);
    WearPanel("", "");
    for (auto [side, id] :
         {std::pair{&script->next.controllers.left, "left"}, {&script->next.controllers.right, "right"}})
        side->emplace().aim = Pose{script->next.head->position, Euler(0, DirectionOf(id).y, 0)};
    world.Run(2);
    EXPECT_TRUE(Element("left").mouseOver && Element("right").mouseOver);
    EXPECT_NE(SkinPointerCatcher::GetPrimaryController(Element("left")),
              SkinPointerCatcher::GetPrimaryController(Element("right")));
    script->next.controllers.right->aim->rotation = Euler(80, 0, 0);
    world.Run(0.5);
    EXPECT_TRUE(Element("panel").mouseOver);
    EXPECT_EQ(SkinPointerCatcher::GetPrimaryController(Element("panel")),
              ControllerHandler::The().leftController.Get());
}

struct Fader : HeardSkin {
    void WearFader(std::string_view more = {}) {
        std::string whole = "<width>100</width><wunit>percent</wunit><height>100</height><hunit>percent</hunit>";
        Wear(Box("toolbar", 0, 0, "<backgroundcolor>#0000ff</backgroundcolor>") +
             Box("fader", 0, 0,
                 fmt::format("{}<visible>0</visible><backgroundcolor>#ff0000,128</backgroundcolor>{}{}", whole,
                             Notes("fader", {"click"}), more)) +
             Box("popup", 0, 0, "<anchor>4</anchor><backgroundcolor>#00ff00</backgroundcolor>"));
    }
    ~Fader() override { LumoraConfig::Get().enableFaderOverlay = false; }
    void ShowFader(bool shown) {
        Element("fader").SetVisible(shown);
        world.Run(0.05);
    }
    static bool Seen(std::string_view id) { return CanvasGroup::On(Element(id).GetObject()).alpha > 0; }
    static glm::ivec3 ColourAt(int x, int y) {
        Image seen = Display::Capture();
        const uint8_t* pixel = &seen.pixels[size_t(y * seen.width + x) * 4];
        return {pixel[0], pixel[1], pixel[2]};
    }
};

TEST_F(Fader, InAHeadsetItFillsTheViewBehindItsPopupsAndTakesClicks) {
    WearFader();
    ShowFader(true);
    EXPECT_TRUE(Seen("toolbar"));
    Use(Way::Laser);
    EXPECT_FALSE(Seen("toolbar"));
    EXPECT_EQ(ColourAt(640, 360), glm::ivec3(0, 255, 0));
    EXPECT_NEAR(ColourAt(5, 5).r, 128, 20);
    EXPECT_EQ(ColourAt(640, 450), ColourAt(5, 5));

    ControllerState& controller = *script->next.controllers.right;
    controller.aim = Pose{script->next.head->position, Euler(20, 0, 0)};
    for (bool trigger : {false, true, false}) {
        controller.trigger = trigger;
        world.Run(0.3);
    }
    EXPECT_EQ(Heard(), "fader:click ");
    ShowFader(false);
    EXPECT_TRUE(Seen("toolbar"));
    EXPECT_LT(ColourAt(5, 5).r, 50);
}

TEST_F(Fader, APermeableOneBlursThePanoramaAndHidesNothing) {
    // A white area above the middle of the view.
    Rectangle& sky = Canvas::CreateInWorld("Sky", {100, 100}, 1);
    sky.GetObject().Add<Plate>();
    sky.GetObject().SetLayer(Layer::BothEyes);
    sky.GetObject().SetPosition(rig.head->Position() + glm::vec3(0, 50, 10));
    LumoraConfig::Get().enableFaderOverlay = true;
    WearFader("<permeable>1</permeable><backgroundenabled>0</backgroundenabled>"
              "<cssstyles>backdrop-filter: blur(20px)</cssstyles>");
    int dark = ColourAt(100, 345).g;
    ShowFader(true);
    EXPECT_TRUE(Seen("toolbar"));
    EXPECT_GT(ColourAt(100, 345).g, dark + 20);
    EXPECT_GT(ColourAt(100, 500).g, 250);
    EXPECT_EQ(ColourAt(100, 200).g, dark);
}

TEST_F(Fader, WhatItBlursIsSeenThroughItAndTakesNoClicks) {
    LumoraConfig::Get().enableFaderOverlay = true;
    WearFader("<cssstyles>backdrop-filter: blur(20px)</cssstyles>");
    for (Way way : {Way::Mouse, Way::Laser}) {
        Use(way);
        world.Run(0.1);
        auto place = pointers.MiddleOf(Element("toolbar").scaleTransform->GetObject());
        ASSERT_TRUE(place);
        auto seen = [&] { return glm::vec3(ColourAt(int(place->x), int(place->y))); };
        ShowFader(true);
        EXPECT_FALSE(CanvasGroup::On(Element("toolbar").GetObject()).blocksRays);
        glm::vec3 with = seen();
        Element("toolbar").SetVisible(false);
        world.Run(0.05);
        EXPECT_GT(glm::distance(seen(), with), 20);
        Element("toolbar").SetVisible(true);
        ShowFader(false);
    }
}

} // namespace

} // namespace lumora
