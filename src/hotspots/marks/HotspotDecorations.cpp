/*
 * Builds marks that stand beside a tour's own hotspots: spreading rings, two kinds of button and a
 * compass on the ground. The rings are recomputed from a running time at each update, while the
 * buttons are made once in Start on a FacingCanvas and act through their click. The compass is
 * rebuilt by each call of Create.
 */
#include "hotspots/marks/HotspotDecorations.h"

#include "engine/base/Clock.h"
#include "foundation/preferences/Preferences.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/FacingCanvas.h"
#include "scripts/VRScript.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "ui/look/Look.h"

namespace lumora {

void HotspotFadingCircles::Update() {
    constexpr int points = 48, mostRings = 16;
    seconds += Time::Delta();
    // The pause has a lower limit so that a tiny setting can't demand endless rings. With the
    // defaults it stays 0.9 seconds, and 1.5 / 0.9 calls for two line drawers.
    double pause = std::max(timeBetweenCircles, circleLifetime / mostRings);
    if (Camera* camera = Camera::Main()) GetObject().SetRotation(camera->GetObject().Rotation());
    for (int i = 0, newest = int(seconds / pause); i < circleLifetime / pause; i++) {
        if (size_t(i) == lineDrawers.size()) {
            auto& line = Object::Create(fmt::format("Ring{}", i), GetObject()).Add<LineRenderer>();
            std::vector<glm::vec3> circle;
            for (int k = 0; k < points; k++)
                circle.push_back(Euler(0, 0, 360.f * float(k) / points) * glm::vec3(1, 0, 0));
            line.SetPoints(std::move(circle));
            line.closed = true;
            line.width = 0.05f;
            lineDrawers.emplace_back(line);
        }
        LineRenderer& line = *lineDrawers[size_t(i)];
        // Drawer 0 holds the newest ring, the next one the ring before it. After 2 seconds with
        // the defaults, ring 2 has the age 0.13 and ring 1 the age 0.73. Rings before the first
        // are disabled.
        float age = float((seconds - (newest - i) * pause) / circleLifetime);
        line.SetEnabled(i <= newest && age < 1);
        line.GetObject().SetLocalScale(maxRadius * age);
        // The colour follows the ring's running number, not its drawer, so a ring keeps its colour
        // when a newer one moves it to the next drawer.
        line.startColour = line.endColour = ((newest - i) % 2 ? color2 : color1) * Colour(1, 1, 1, 1 - age);
    }
}

void HotspotSimple::Start() {
    Rectangle& canvas = FacingCanvas::Create("Canvas", GetObject());
    VRButton& button = *Look::AddButton("Button", canvas, title, Look::Icon::command).button;
    button.sendToRemote = true;
    button.onClick.Add(*this, [this] {
        // Listeners are told before the script runs, and also when there is no script.
        ClickHotspot();
        if (!script.empty()) VRScript::ExecuteCommands(nullptr, script, 0, GetObject().Name());
    });
}

void HotspotListener::Start() {
    Rectangle& canvas = FacingCanvas::Create("Canvas", GetObject());
    Look::AddButton("Button", canvas, targetTitle, Look::Icon::nextPlace).button->onClick.Add(*this, [this] {
        // Clicks are ignored while nodeToLoad is set.
        if (NodeState::nodeToLoad.empty()) Navigator::Get().OpenPanorama(targetNodeId, targetNodePan);
    });
}

void HotspotCompass::Create() {
    constexpr float below = 1.4f, unit = 0.0025f, across = 400, sign = 44;
    // The old ring goes before the preference is checked, so a compass that was switched off
    // disappears at the next call.
    if (Object* old = NodeObjects::DummyBoth ? NodeObjects::DummyBoth->Child("HotspotCompass") : nullptr)
        old->Destroy();
    if (!preferences.showCompass.Get()) return;
    // 400 units of 0.0025 make a ring 1 metre across, laid flat 1.4 metres below its parent's
    // origin.
    Rectangle& ground = Canvas::CreateInWorld("HotspotCompass", glm::vec2(across), unit, NodeObjects::DummyBoth.Get());
    ground.GetObject().SetLocalPosition({0, -below, 0});
    ground.GetObject().SetLocalRotation(Euler(90, NodeState::currentNorthPan, 0));
    Ring& ring = ground.GetObject().Add<Ring>().SetThickness(4);
    ring.SetTint(Look::white);
    ring.pointerTarget = false;

    const char* directions[] = {"North", "East", "South", "West"};
    for (int i = 0; i < 4; i++) {
        // Each letter stands upright for a viewer who looks that way.
        glm::quat turned = Euler(0, 0, -90.f * float(i));
        Rectangle& place = Rectangle::Create(directions[i], ground, glm::vec2(sign));
        // The same turn places the letter and rotates it: for East, -90 degrees take the point (0,
        // 200) to (200, 0).
        place.SetPosition(glm::vec2(turned * glm::vec3(0, across / 2, 0))).GetObject().SetLocalRotation(turned);
        bool north = i == 0;
        Look::AddPlate(place, sign / 2, north ? Look::white : Look::ink, 2, north ? Look::ink : Look::white)
            .pointerTarget = false;
        Look::AddText("Letter", place, fmt::format("Compass/{}", directions[i]), Look::heading,
                      north ? Look::ink : Look::white, AlignX::Centre);
    }
    NodeObjects::Place(ground.GetObject());
}

} // namespace lumora
