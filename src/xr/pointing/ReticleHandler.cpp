#include "xr/pointing/ReticleHandler.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "engine/xr/Headset.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"
#include "xr/devices/ScreenUnit.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/GazeControl.h"

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// Measures of the name at a pointer, in units.
constexpr float textAside = 20, textInset = 15, textAbove = 5, textFromEdge = 8;

/// The distance of a reticle along its pointer. The mouse has no ray.
float DistanceAlong(const PointerRay* ray) {
    if (!ray) {
        // With two eyes, the reticle must lie on its object, or it would be seen double.
        auto hit = Headset::Get().HasScreens() ? Pointers::Get().Under(PointerId::Mouse) : std::nullopt;
        return hit ? hit->distance : 2;
    }
    if (ray->pointer != PointerId::Gaze) return ray->Length();
    // In the air the reticle stands no further away than gaze targets can be.
    float free = std::min(preferences.gazeDistance.Get(), ViewDistances::defaultReticleDistance);
    return std::clamp(GazeControl::gazeObject ? ray->Length() : free, 0.5f, 10.0f);
}

/// The size of a unit in metres, one metre before the eyes. On a flat screen a unit keeps its number of pixels at any
/// zoom.
float UnitSize(const Camera& camera) {
    if (XRManager::vrActive) return ViewDistances::headsetUnit;
    return 2 * std::tan(glm::radians(camera.fieldOfView) / 2) * PixelsPerUnit(camera) /
           std::max(camera.PixelSize().y, 1.0f);
}

} // namespace

void ReticleHandler::LateUpdate() {
    Camera* camera = Camera::Main();
    if (!camera) return;
    auto* ray = GetObject().GetAbove<PointerRay>();
    Place(ray, *camera);
    reticleCanvas->alpha = ControllerHandler::ReticlesVisible() ? 1 : 0;
    // The mouse needs a dot only in a headset, where the desktop's own arrow does not show.
    reticleDot->SetActive(ray ? ray->Enabled() : Headset::Get().HasScreens());
    loaderTrack->SetActive(reticleLoader->Fill() > 0);
    ShowText(*camera);
}

void ReticleHandler::OnDisable() {
    if (!reticleCanvas) return;
    // Hidden until the reticle has been placed again.
    reticleCanvas->alpha = 0;
    reticleLoader->SetFill(0);
    reticleText->SetText({});
}

void ReticleHandler::Place(const PointerRay* ray, const Camera& camera) {
    Object& object = GetObject();
    const Object& eye = camera.GetObject();
    object.SetLocalPosition({0, 0, DistanceAlong(ray)});
    glm::vec3 way = object.Position() - eye.Position();
    if (XRManager::vrActive) {
        // The reticle stays upright, however the head leans.
        object.SetRotation(LookRotation(way));
        object.SetLocalScale(glm::length(way));
    } else {
        // Parallel to the screen: otherwise the reticle would be distorted towards the edges.
        object.SetRotation(eye.Rotation());
        object.SetLocalScale(glm::dot(way, eye.Forward()));
    }
    reticleCanvas->GetObject().SetLocalScale(UnitSize(camera));
}

/// Shows the name of the object. Between two names, two frames without text make the change visible.
void ReticleHandler::ShowText(const Camera& camera) {
    const std::string& text = reticleText->Text();
    if (!text.empty() && text != lastText) {
        lastText = text;
        textShownFrom = Time::Frame() + 2;
    }
    bool shown = !text.empty() && Time::Frame() >= textShownFrom;
    glm::vec2 units = camera.PixelSize() / PixelsPerUnit(camera);
    bool resized = std::exchange(screen, units) != units;
    if (shown && (resized || !textPlate->GetObject().Active())) FitText();
    textPlate->GetObject().SetActive(shown);
    if (shown) PlaceText(glm::vec2(camera.WorldToScreen(GetObject().Position())) / PixelsPerUnit(camera));
}

/// A long name is broken into lines, which fit on one side of the pointer wherever that is.
void ReticleHandler::FitText() {
    float widest = 400;
    if (!XRManager::vrActive) widest = std::min(widest, screen.x / 2 - textAside - 2 * textInset - textFromEdge);
    glm::vec2 text = glm::ceil(reticleText->SizeFor(0));
    if (text.x > widest) text = glm::ceil(reticleText->SizeFor(widest));
    text.x += 1; // a rounding error must not cause a line break
    textPlate->SetSizeOffset(text + 2.f * glm::vec2(textInset, textAbove));
    reticleText->Place().Fill(textInset, 0, textInset, 0);
}

/// The name stands to the right of the pointer, or to the left where the screen ends.
void ReticleHandler::PlaceText(glm::vec2 pointer) {
    glm::vec2 size = textPlate->Size();
    bool left = false;
    float up = 0;
    if (!XRManager::vrActive) {
        float half = size.y / 2 + textFromEdge;
        left = pointer.x + textAside + size.x + textFromEdge > screen.x && pointer.x > screen.x / 2;
        up = std::clamp(pointer.y, half, std::max(screen.y - half, half)) - pointer.y;
    }
    textPlate->SetPivot({left ? 1 : 0, 0.5f}).SetPosition({left ? -textAside : textAside, up});
}

} // namespace lumora
