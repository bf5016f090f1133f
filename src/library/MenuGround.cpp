#include "library/MenuGround.h"

#include "engine/graphics/Renderer.h"
#include "foundation/ports/ViewDistances.h"
#include "state/tour/TourState.h"
#include "ui/look/Look.h"
#include "xr/devices/XRManager.h"

namespace lumora {

/// Makes a screen that is larger than any real one.
static Object& BuildMenuScreen(Rectangle& parent) {
    constexpr glm::vec2 half{20000, 10000};
    Rectangle& screen = Rectangle::Create("Screen", parent);
    Look::AddPlate(Rectangle::Create("Sky", screen, half).SetPosition({0, half.y / 2}), 0, Look::ink);
    Look::AddPlate(Rectangle::Create("Floor", screen, half).SetPosition({0, -half.y / 2}), 0, Look::deep);
    return screen.GetObject();
}

/// Two pyramids that meet at the height of the viewer's eyes.
static Object& BuildMenuRoom(std::string name) {
    Object& room = Object::CreateInactive(std::move(name));
    room.SetPosition(ViewDistances::menuPosition);
    room.SetLocalScale(500);
    for (float up : {1.f, -1.f}) {
        auto& half = Object::Create(up > 0 ? "Sky" : "Floor", room).Add<MeshRenderer>();
        half.mesh = std::make_shared<Mesh>(Mesh::Data{.attributes = {3},
                                                      .vertices = {0, up, 0, 1, 0, 0, 0, 0, 1, -1, 0, 0, 0, 0, -1},
                                                      .indices = {0, 1, 2, 0, 2, 3, 0, 3, 4, 0, 4, 1}});
        half.material = std::make_shared<Material>("colour");
        half.material->Set("_Colour", up > 0 ? Look::ink : Look::deep);
        half.material->queue = 1000;
        half.material->writeDepth = false;
    }
    return room;
}

MenuGround& MenuGround::Create(Rectangle& parent) {
    Rectangle& place = Rectangle::Create("Ground", parent);
    auto& ground = place.GetObject().Add<MenuGround>();
    ground.screen = BuildMenuScreen(place);
    ground.room = BuildMenuRoom(parent.GetObject().Name() + "Room");
    ground.Follow();
    return ground;
}

void MenuGround::Follow() {
    if (!screen || !room) return;
    // Flares and scenery stand in the world, and a ground over the screen would hide them.
    bool inRoom = XRManager::vrActive || scenery || !TourState::menuFlaresDict.empty();
    screen->SetActive(!inRoom);
    room->SetActive(inRoom && GetObject().ActiveInScene());
}

void MenuGround::OnDisable() {
    if (room) room->SetActive(false);
}

void MenuGround::OnDestroy() {
    if (room) room->Destroy();
}

} // namespace lumora
