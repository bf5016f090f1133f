/*
 * Works out where a panel goes so that it stays in view and off its mark. The constructor measures
 * the mark, the visible part of the canvas and the viewer's eyes once, so a PanelPlace has to be
 * made anew when the view changes. Rooms and MostHeight tell how large a panel may be; Find takes
 * the chosen size, tries the sides with On and corrects the place with WayIntoView or ShiftToEyes.
 */
#include "hotspots/opened/PanelPlace.h"

#include "engine/graphics/Camera.h"
#include "hotspots/marks/FacingCanvas.h"
#include "hotspots/marks/HotspotCustomImage.h"
#include "xr/devices/XRManager.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace lumora {

namespace {

constexpr float fromEdge = 12, noticeable = 1;

/// An author's own picture may be larger than our disc.
glm::vec2 RoomOfMark(const HotspotVR& hotspot) {
    // An own picture 100 wide gives 100 * 1.15 / 2 + 5 = 62.5 from the middle; one 40 wide gives
    // 28, which is raised to 33.
    constexpr float least = 33, gap = 5, litScale = 1.15f;
    auto* own = hotspot.Get<HotspotCustomImage>();
    return glm::max((own ? own->Size() : glm::vec2(0)) * litScale / 2.f + gap, least);
}

float HeightOfEyes(const Object& canvas) {
    const Camera* camera = Camera::Main();
    float above = camera ? canvas.Position().y - camera->GetObject().Position().y : 0;
    // Dividing by the scale turns world units into canvas units. The floor of 0.1 keeps the result
    // within bounds for a canvas that lies almost flat.
    return -above / (std::max(canvas.Up().y, 0.1f) * canvas.LocalScale().y);
}

} // namespace

PanelPlace::PanelPlace(const HotspotVR& hotspot, const FacingCanvas& canvas, bool standsFree)
    : free(standsFree), wished(hotspot.imageAlignment), fromMark(RoomOfMark(hotspot)), view(canvas.Sight()),
      menuCorner(XRManager::vrActive ? fromEdge : 84), eyes(HeightOfEyes(canvas.GetObject())) {}

std::array<glm::vec2, 2> PanelPlace::Rooms() const {
    if (!view) return {glm::vec2(std::numeric_limits<float>::max()), glm::vec2(0)};
    glm::vec2 whole = view->size - 2 * fromEdge, most = view->Max(), least = -view->min - fromEdge;
    // With a mark reaching 33 in a view from -400,-300 to 600,300 on a screen, beside is 555 by
    // 504 and above is 976 by 255.
    glm::vec2 beside(std::max(most.x - fromEdge, least.x) - fromMark.x, view->size.y - fromEdge - menuCorner);
    glm::vec2 above(whole.x, std::max(most.y - menuCorner, least.y) - fromMark.y);
    return {glm::min(beside, whole), glm::min(above, whole)};
}

float PanelPlace::MostHeight(float width) const {
    auto [beside, above] = Rooms();
    return free || beside.x >= width ? std::max(beside.y, above.y) : above.y;
}

PanelPlace::Corner PanelPlace::Find(glm::vec2 size) const {
    using enum ImageAlignment;
    if (free) return {.place = WayIntoView({-size / 2.f, size})};
    Corner best;
    float least = std::numeric_limits<float>::max();
    for (ImageAlignment side : {wished, Right, Left, Top, Bottom}) {
        if (side == Center) continue;
        bool beside = side == Left || side == Right;
        Corner corner = On(side, size);
        Rect panel{corner.place - corner.pivot * size, size};
        glm::vec2 shift = WayIntoView(panel);
        // This is how far the panel would be pushed over its mark.
        float covering = std::abs(beside ? shift.x : shift.y);
        // A later side has to do better by at least 1, so tiny differences don't move the panel
        // off the wished side, and trying that side a second time changes nothing.
        if (covering > least - noticeable) continue;
        least = covering;
        shift = XRManager::vrActive ? ShiftToEyes(panel, beside) : IsAway(panel) ? glm::vec2(0) : shift;
        best = {corner.pivot, corner.place + shift, glm::length(shift) < 20};
    }
    return best;
}

PanelPlace::Corner PanelPlace::On(ImageAlignment side, glm::vec2 size) const {
    auto roomier = [&](int axis) {
        // The panel extends to the right or upward from the mark unless it lacks room there and
        // the other way has more.
        return view && view->Max()[axis] < size[axis] + fromEdge && -view->min[axis] > view->Max()[axis];
    };
    bool left = roomier(0), down = roomier(1);
    switch (side) {
    case ImageAlignment::Top: return {{left, 0}, {0, fromMark.y}};
    case ImageAlignment::Bottom: return {{left, 1}, {0, -fromMark.y}};
    case ImageAlignment::Left: return {{1, down}, {-fromMark.x, 0}};
    default: return {{0, down}, {fromMark.x, 0}};
    }
}

/// Whether the panel is out of sight together with its mark: then it stays there.
bool PanelPlace::IsAway(const Rect& panel) const {
    if (!view || view->Contains({0, 0})) return false;
    glm::vec2 common = glm::min(view->Max(), panel.Max()) - glm::max(view->min, panel.min);
    return common.x <= 0 || common.y <= 0;
}

/// How far a panel has to move to be fully visible.
glm::vec2 PanelPlace::WayIntoView(const Rect& panel) const {
    if (!view) return {0, 0};
    glm::vec2 back = glm::min(view->Max() - fromEdge - panel.Max(), 0.0f);
    if (panel.Max().x > view->Max().x - menuCorner) back.y = std::min(view->Max().y - menuCorner - panel.Max().y, 0.0f);
    // The left and lower edges are applied last, so they win when the panel is larger than the
    // view.
    return glm::max(back, view->min + fromEdge - panel.min);
}

/// In a headset a panel would hang overhead or far to the side: it is moved to where the viewer looks, as far as its
/// mark allows.
glm::vec2 PanelPlace::ShiftToEyes(const Rect& panel, bool beside) const {
    glm::vec2 half = panel.size / 2.f;
    // For a panel 400 high with the eyes at 300, the middle goes to 200: the lower edge is then
    // level with the middle of the mark.
    if (beside) return {0, std::clamp(eyes, 0.0f, half.y) - panel.Centre().y};
    return {(view ? std::clamp(view->Centre().x, -half.x, half.x) : 0) - panel.Centre().x, 0};
}

} // namespace lumora
