#include "ui/canvases/Fades.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/scene/Tween.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "images/SvgPicture.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

/// The black view, with the edition's pictures on it; and the dark view behind a guide's tools while no user is
/// watched.
Ref<CanvasGroup> blackView, remoteView;
Ref<Picture> picture;

/// The pictures belong to the view's object, so that they are freed before the display closes.
struct FadePictures : Component {
    TexturePtr generic, pano;
};

/// While a panel asks something in the dark, its viewer needs to see the hands that click.
struct BlackGround : Component {
    void LateUpdate() override {
        bool asks = ControllerHandler::panelShown;
        if (std::exchange(behindHands, asks) != asks) PanelCanvas::PutBehindHands(*Get<Rectangle>(), asks);
    }
    bool behindHands = false;
};

CanvasGroup& AddBlackView(std::string name, int order) {
    Rectangle& canvas = PanelCanvas::Create(std::move(name), order);
    canvas.Get<PanelCanvas>()->LockToHead();
    Rectangle& ground = PanelCanvas::AddCover("Black", canvas);
    Look::AddPlate(ground, 0, Colour(0, 0, 0, 1));
    ground.GetObject().Add<BlackGround>();
    return canvas.GetObject().Add<CanvasGroup>();
}

void ShowPicture(std::string_view option) {
    auto& pictures = *picture->Get<FadePictures>();
    picture->SetTexture(option == "pano" ? pictures.pano : pictures.generic);
    picture->SetEnabled(picture->GetTexture() != nullptr);
}

/// Shows the view that the option names, as dark as it was, and takes the other one away.
CanvasGroup& TakeView(std::string_view option) {
    bool remote = option == "remote";
    CanvasGroup &view = remote ? *remoteView : *blackView, &other = remote ? *blackView : *remoteView;
    for (CanvasGroup* each : {&view, &other}) Tween::StopAll(*each);
    other.alpha = 0;
    other.GetObject().SetActive(false);
    view.GetObject().SetActive(true);
    return view;
}

/// A view that is half dark already starts in the middle.
void Fade(CanvasGroup& view, float to, TweenOptions options) {
    options.seconds *= std::abs(to - view.alpha);
    if (options.seconds <= 0) options.delay = 0;
    Tween::Float(view, "alpha", view.alpha, to, std::move(options), [&view](float alpha) { view.alpha = alpha; });
}

void ShowView() {
    for (auto& view : {blackView, remoteView})
        if (view) view->GetObject().SetActive(false);
    StateManager::fadeState = FadeState::Visible;
}

/// Lets pointers through the view a little after things have appeared behind it: nobody can mean them any sooner, and a
/// second click was for what was there before.
void OpenToPointers(CanvasGroup& view, float appear) {
    constexpr float reaction = 0.25f;
    Tween::Float(view, "rays", 1, 0,
                 {.seconds = appear + reaction,
                  .done =
                      [&view] {
                          view.blocksRays = false;
                          if (StateManager::fadeState == FadeState::Visible) ShowView();
                      }},
                 [](float) {});
}

} // namespace

TexturePtr LoadEditionPicture(const std::string& file) {
    Path path = Customization::Get().File(file);
    if (path.empty()) return nullptr;
    Failure error;
    auto data = ReadFile(path, &error);
    TexturePtr texture;
    if (data)
        Guarded("[Fades] " + path.string(), [&] {
            texture =
                Texture::Create(SvgPicture::IsSvg(*data) ? SvgPicture(*data).DrawFirst() : DecodeImage(*data, 4096));
        });
    else
        Log::Error("[Fades] {}", error);
    return texture;
}

void BuildFadeOverlay() {
    remoteView = AddBlackView("RemoteFade", Look::ScreenOrder::Remote);
    blackView = AddBlackView("Fade", Look::ScreenOrder::Black);
    Object& shown = Rectangle::Create("Picture", blackView->GetObject()).Fill().GetObject();
    picture = shown.Add<Picture>().SetCover(true);
    auto& pictures = shown.Add<FadePictures>();
    pictures.generic = LoadEditionPicture(Customization::Get().appGraphics.fadeImageGeneric);
    pictures.pano = LoadEditionPicture(Customization::Get().appGraphics.fadeImagePano);
    FadeToBlack(0);
}

void FadeToBlack(float seconds, float delay, std::string_view option) {
    auto done = [] { StateManager::fadeState = FadeState::Black; };
    if (!blackView) return done();
    CanvasGroup& view = TakeView(option);
    view.blocksRays = true;
    ShowPicture(option);
    if (seconds > 0 && view.alpha < 1) StateManager::fadeState = FadeState::FadingToBlack;
    Fade(view, 1, {.seconds = seconds, .delay = delay, .ease = Ease::Linear, .done = done});
}

void FadeFromBlack(float seconds, float delay, std::string_view option) {
    if (!StateManager::IsMenu() && !NodeState::mediaPlayingIsolated && NodeObjects::rig)
        NodeObjects::rig->SetPosition(ViewDistances::tourPosition);
    if (!blackView) return ShowView();
    CanvasGroup& view = TakeView(option);
    if (seconds <= 0 || view.alpha <= 0) return ShowView();
    // Time for drawing the first picture, which takes longer than others.
    constexpr float breath = 0.05f;
    StateManager::fadeState = FadeState::FadingFromBlack;
    Fade(view, 0, {.seconds = seconds, .delay = delay + breath, .ease = Ease::SineOut, .done = [&view] {
                       StateManager::fadeState = FadeState::Visible;
                       if (!view.blocksRays) ShowView();
                   }});
    OpenToPointers(view, delay + breath + seconds * view.alpha / 2);
}

void RevealPanorama() {
    if (!NodeObjects::rig) return;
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
        yaw = EulerAngles(rig->Rotation()).y;
        if (Camera* camera = Camera::Main()) yaw -= EulerAngles(camera->GetObject().Rotation()).y;
    }
    rig->SetRotation(Euler(NodeState::currentRigTilt, yaw, 0));
}

} // namespace lumora
