#include "engine/graphics/Collider.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"
#include "ui/InterfaceWorld.h"
#include "ui/switches/SceneSwitches.h"
#include "ui/widgets/MeshButtonDefault.h"

namespace lumora {

using MeshButtonTest = InterfaceWorld;

TEST_F(MeshButtonTest, ClicksCountAfterAPauseAndUnderALockOnlyFromTheGuide) {
    struct Session : GuidedSession {
        Session() { PlugIn(); }
        SessionStatus Status() const override { return {.available = true, .joined = true, .locked = locked}; }
        void TakeClick(std::string_view, const Object&, std::string_view component, std::string_view method,
                       std::string_view) override {
            sent = {std::string(component), std::string(method)};
        }
        bool locked = false;
        std::pair<std::string, std::string> sent;
    } session;
    Object& eye = Object::Create("Camera");
    eye.tag = "MainCamera";
    eye.Add<Camera>();
    Object& box = Object::Create("Box");
    box.SetPosition({0, 0, 5});
    box.Add<BoxCollider>();
    auto& button = box.Add<MeshButtonDefault>();
    int clicks = 0;
    button.OnClick.Add(button, [&] { clicks++; });

    for (double pause : {0.1, 0.1, 0.3}) {
        Click(box);
        world.Step(pause);
    }
    EXPECT_EQ(clicks, 1);

    session.locked = true;
    Click(box);
    EXPECT_EQ(clicks, 1);
    Object& lamp = Object::Create("Lamp");
    box.Add<ToggleObject>().toggleObject = lamp;
    world.Step(0.3);
    EXPECT_TRUE(MethodTable::Call(box, session.sent.first, session.sent.second));
    EXPECT_EQ(clicks, 2);
    EXPECT_TRUE(lamp.Active());
}

} // namespace lumora
