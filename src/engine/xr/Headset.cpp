/*
 * Runs a headset device and mirrors its state for the engine. The constructor hooks into the
 * world's stages: at Input, BeginFrame takes the whole state and tells what has changed; at
 * Render, BeforeRender reads fresh poses and hands out the pictures, and handIn ends the device's
 * frame. Start only begins the wait, and running is set in BeginFrame once the device has
 * answered.
 */
#include "engine/xr/Headset.h"

#include "engine/scene/World.h"

namespace lumora {

static Headset* instance = nullptr;

Headset::Headset(std::shared_ptr<HeadsetDevice> device)
    : device(std::move(device)), beginFrame(World::Get().At(Stage::Input, [this] { BeginFrame(); })),
      beforeRender(World::Get().At(
          Stage::Render, [this] { BeforeRender(); }, -1)) {
    instance = this;
    auto handIn = [this] {
        if (running) this->device->EndFrame();
    };
    afterRender = World::Get().At(Stage::Render, handIn, 2);
}

Headset::~Headset() {
    if (running || starting) device->Stop();
    if (instance == this) instance = nullptr;
}

Headset& Headset::Get() { return *instance; }

std::string Headset::Name() const { return device ? device->Name() : std::string(); }

void Headset::Start() {
    if (device && !running && !starting) starting = device->Start();
}

void Headset::Stop() {
    if (!running && !starting) return;
    starting.reset();
    running = false;
    device->Stop();
    // Taking an empty state reports each controller and hand that was there as gone.
    Take({});
}

void Headset::Recentre() {
    if (!running) return;
    device->Recentre();
    ReadPoses();
}

Pose Headset::Eye(Side side) const {
    constexpr float halfDistance = 0.063f / 2;
    // Without a pose from the device, each eye lies 0.0315 to its side of the middle.
    return state.eyes[side].value_or(Pose{{side == Side::Left ? -halfDistance : halfDistance, 0, 0}});
}

void Headset::BeginFrame() {
    if (starting && starting->Ready()) {
        running = starting->Value();
        starting.reset();
    }
    if (!running) return;
    if (!device->BeginFrame()) {
        // Stopped before onLost is raised, so that a listener can call Start again, which does
        // nothing while running is set.
        Stop();
        return onLost();
    }
    Take(device->Read());
    TellPoses();
}

void Headset::BeforeRender() {
    if (!running) return;
    ReadPoses();
    if (HasScreens()) onPictures(device->BeginPictures());
}

void Headset::ReadPoses() {
    // What is pressed, and which devices are there, stays the same for the whole frame.
    HeadsetState now = device->Read();
    if (now.head) state.head = now.head;
    state.eyes = now.eyes;
    for (Side side : bothSides) {
        // Poses change only where both readings have the controller. One that has come or gone
        // since BeginFrame waits for the next Take, which raises its event.
        if (auto& controller = state.controllers[side]; controller && now.controllers[side]) {
            controller->grip = now.controllers[side]->grip;
            controller->aim = now.controllers[side]->aim;
        }
        if (auto& hand = state.hands[side]; hand && now.hands[side]) {
            hand->aim = now.hands[side]->aim;
            hand->joints = now.hands[side]->joints;
        }
    }
    state.centrings = now.centrings;
    TellPoses();
}

void Headset::TellPoses() {
    onPoses();
    if (std::exchange(toldCentrings, state.centrings) != state.centrings) onCentred();
}

void Headset::Take(HeadsetState next) {
    HeadsetState before = std::exchange(state, std::move(next));
    if (before.worn != state.worn) onWorn(state.worn);
    for (Side side : bothSides) {
        bool controller = state.controllers[side].has_value(), hand = state.hands[side].has_value();
        if (before.controllers[side].has_value() != controller) onController(side, controller);
        if (before.hands[side].has_value() != hand) onHand(side, hand);
    }
}

} // namespace lumora
