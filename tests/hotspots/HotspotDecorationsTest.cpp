#include "hotspots/marks/HotspotDecorations.h"

#include "ui/InterfaceWorld.h"

namespace lumora {
namespace {

using Decorations = InterfaceWorld;

TEST_F(Decorations, AClickOnAMarkInTheSceneIsRepeatedOnOtherDevices) {
    Object& place = Object::Create("Mark");
    place.SetPosition(rig.head->Position() + glm::vec3(0, 0, 2));
    int clicks = 0;
    place.Add<HotspotSimple>().ClickHotspot.Add(place, [&] { clicks++; });
    world.Step();
    Work("Mark/Canvas/Button");
    EXPECT_EQ(clicks, 1);
    ASSERT_EQ(session.clicks.size(), 1u);
    EXPECT_TRUE(RecordedSession::Repeat(session.clicks.front()));
    EXPECT_EQ(clicks, 2);
}

} // namespace
} // namespace lumora
