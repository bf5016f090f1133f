/*
 * Darkens and reveals the view with one black overlay, and places the camera rig while doing so.
 * FadeToBlack and FadeFromBlack tween the overlay's alpha and publish the progress in
 * StateManager::fadeState, which gets its final value when the tween is done. BuildFadeOverlay
 * must run first for anything to be seen; before that the fades just set the final state.
 * RevealPanorama decides between the void and the tour, and ReorientRig turns the rig.
 */
#include "ui/Fades.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/scene/Tween.h"
#include "foundation/Customization.h"
#include "foundation/EventManager.h"
#include "foundation/StateManager.h"
#include "foundation/ViewDistances.h"
#include "tour/state/NodeObjects.h"
#include "tour/state/NodeState.h"
#include "ui/Look.h"

namespace lumora {

namespace {

/// The black view: a group that fades, and the edition's pictures on it.
struct FadeOverlay {
    Ref<CanvasGroup> group;
    Ref<Picture> picture;
    TexturePtr generic, pano;
} overlay;

// Every option but "pano" takes the generic picture. Without a texture the picture is switched off
// and the plain black plate remains.
void ShowPicture(std::string_view option) {
    const TexturePtr& texture = option == "pano" ? overlay.pano : overlay.generic;
    overlay.picture->SetTexture(texture);
    overlay.picture->SetEnabled(texture != nullptr);
}

/// Starts in the middle when the view is half dark already.
void Fade(float to, float seconds, float delay, FadeState atEnd) {
    CanvasGroup& group = *overlay.group;
    group.GetObject().SetActive(true);
    float from = group.alpha;
    // The time shrinks with the way that is left: from alpha 0.5 to 1 with 2 seconds given, the
    // fade takes 1 second.
    Tween::Float(group, "alpha", from, to,
                 {.seconds = seconds * std::abs(to - from),
                  .delay = delay,
                  .done =
                      [to, atEnd] {
                          StateManager::fadeState = atEnd;
                          // A clear overlay is switched off; FadeToBlack relies on this when it
                          // asks whether the overlay is active.
                          if (to == 0) overlay.group->GetObject().SetActive(false);
                      }},
                 [&group](float alpha) { group.alpha = alpha; });
}

} // namespace

TexturePtr LoadEditionPicture(const std::string& file) {
    Path path = Customization::Get().File(file);
    // An edition without this picture is no error, so nothing is logged.
    if (path.empty()) return nullptr;
    std::string error;
    auto data = ReadFile(path, &error);
    TexturePtr texture;
    if (data)
        Guarded("[Fades] " + path.string(), [&] { texture = Texture::Create(DecodeImage(*data, 4096)); });
    else
        Log::Error("[Fades] {}", error);
    return texture;
}

void BuildFadeOverlay() {
    Rectangle& canvas = Canvas::CreateOnScreen("Fade", Look::ScreenOrder::Black);
    overlay.group = canvas.GetObject().Add<CanvasGroup>();
    Look::AddPlate(canvas, 0, Colour(0, 0, 0, 1));
    overlay.picture = Rectangle::Create("Picture", canvas).Fill().GetObject().Add<Picture>().SetCover(true);
    auto& graphics = Customization::Get().appGraphics;
    overlay.generic = LoadEditionPicture(graphics.fadeImageGeneric);
    overlay.pano = LoadEditionPicture(graphics.fadeImagePano);
    ShowPicture({});
    // The program starts dark, and the first FadeFromBlack reveals it.
    StateManager::fadeState = FadeState::Black;
}

void FadeToBlack(float seconds, float delay, std::string_view option) {
    if (!overlay.group) {
        StateManager::fadeState = FadeState::Black;
        return;
    }
    ShowPicture(option);
    // When it is fully dark already, the state is Black at once, and those who wait for it need
    // not wait for a tween.
    bool dark = overlay.group->GetObject().Active() && overlay.group->alpha >= 1;
    StateManager::fadeState = seconds <= 0 || dark ? FadeState::Black : FadeState::FadingToBlack;
    // An inactive overlay may still hold an old alpha; the fade must start from clear.
    if (!overlay.group->GetObject().Active()) overlay.group->alpha = 0;
    // Zero seconds means now, so the delay is dropped too.
    Fade(1, seconds, seconds <= 0 ? 0 : delay, FadeState::Black);
}

void FadeFromBlack(float seconds, float delay, std::string_view) {
    // Stands before the test for the overlay, so that the rig returns to the tour even when there
    // is nothing to fade.
    if (!StateManager::IsMenu() && !NodeState::mediaPlayingIsolated && NodeObjects::rig)
        NodeObjects::rig->SetPosition(ViewDistances::tourPosition);
    if (!overlay.group) {
        StateManager::fadeState = FadeState::Visible;
        return;
    }
    // A moment for the first picture, which takes longer than others.
    constexpr float breath = 0.05f;
    StateManager::fadeState = seconds <= 0 ? FadeState::Visible : FadeState::FadingFromBlack;
    // A delay of 0.2 becomes 0.25 with the breath; with zero seconds both are left out.
    Fade(0, seconds, seconds <= 0 ? 0 : delay + breath, FadeState::Visible);
}

void RevealPanorama() {
    if (!NodeObjects::rig) return;
    // While nodes load, the view goes black before the rig moves to the void, so the jump isn't
    // seen. Otherwise the rig is turned and placed first, and listeners of onMenuClosed find it
    // ready.
    if (NodeState::nodesLoading) {
        FadeToBlack(0);
        NodeObjects::rig->SetPosition(ViewDistances::voidPosition);
        EventManager::onMenuVoid();
    } else {
        ReorientRig(false);
        NodeObjects::rig->SetPosition(ViewDistances::tourPosition);
        EventManager::onMenuClosed();
    }
}

void ReorientRig(bool menu) {
    Object* rig = NodeObjects::rig.Get();
    if (!rig) return;
    float yaw = NodeState::currentRigPanTour;
    if (menu) {
        // Takes the viewer's own turn out of the rig: with the rig at 30 degrees and the camera at
        // 100, the viewer has turned 70, the rig gets -70, and he looks along 0. Without a camera
        // the rig keeps its yaw.
        yaw = EulerAngles(rig->Rotation()).y;
        if (Camera* camera = Camera::Main()) yaw -= EulerAngles(camera->GetObject().Rotation()).y;
    }
    rig->SetRotation(Euler(NodeState::currentRigTilt, yaw, 0));
}

} // namespace lumora
