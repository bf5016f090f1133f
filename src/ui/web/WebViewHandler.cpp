#include "ui/web/WebViewHandler.h"

#include "content/InternetManager.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "engine/ui/PointerPlace.h"
#include "foundation/language/LanguageTools.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/look/Look.h"
#include "state/tour/TourState.h"
#include "ui/web/TourPages.h"
#include "xr/devices/XRManager.h"

namespace lumora {

[[maybe_unused]] static const bool pageCanBePreloaded = MethodTable::Add<WebViewHandler>(
    "PreloadPage", [](WebViewHandler& panel, std::string_view url) { panel.PreloadPage(std::string(url)); });

static constexpr float dialogPageUnit = 0.0014f;

PageFrame& WebViewHandler::Frame() {
    if (webCanvas) return *webCanvas->GetObject().GetBelow<PageFrame>(true);
    constexpr glm::vec2 size{900, 540};
    constexpr float gap = 8, button = 48;
    Object& holder = Object::Create("WebHolder", GetObject());
    webCanvas = Canvas::CreateInWorld("Canvas", size, dialogPageUnit, &holder);
    auto& canvas = *webCanvas->Get<Canvas>();
    canvas.sortingLayer = SortingLayer::GUI;
    canvas.order = Look::ScreenOrder::Dialog + 1;
    webCanvas->GetObject().Add<CanvasGroup>();
    Rectangle& window = Rectangle::Create("Window", *webCanvas, size);
    Look::AddPanel(window).SetRadius(0).pointerTarget = true;
    Look::ButtonParts close = Look::AddIconButton("Close", window, "Dialog/Close", Look::Icon::close);
    close.place->Pin({1, 1}, {gap + button, 0}, glm::vec2(button));
    close.button->onClick.Add(*this, [this] { Hide(); });
    PageFrame& frame = PageFrame::AddTo(window);
    frame.useKeyboard = false;
    if (auto* devices = XRManager::Instance()) devices->xrActiveStateChange.Add(holder, [this](bool) { Stand(); });
    return frame;
}

void WebViewHandler::Stand() {
    Object &canvas = webCanvas->GetObject(), &holder = *canvas.Parent();
    canvas.Get<Canvas>()->SetKind(XRManager::vrActive ? Canvas::Kind::World : Canvas::Kind::Screen);
    if (!XRManager::vrActive) return;
    auto* dialogs = GetObject().GetAbove<DialogManager>(true);
    glm::vec3 angles = wanted.rotation.value_or(defaultRotation);
    holder.SetPosition(wanted.worldPos.value_or(dialogs ? dialogs->GetObject().Position() : defaultPosition));
    holder.SetLocalRotation(Euler(angles.x, angles.y, angles.z));
    canvas.SetLocalPosition({0, 0, wanted.distance.value_or(defaultDistance)});
    canvas.SetLocalRotation({1, 0, 0, 0});
    canvas.SetLocalScale(wanted.scale.value_or(defaultScale) * dialogPageUnit);
}

void WebViewHandler::FadeIn(float seconds, const Place& place) {
    wanted = place;
    Frame();
    Stand();
    isVisible = true;
    auto& group = *webCanvas->Get<CanvasGroup>();
    group.alpha = 0;
    group.blocksRays = true;
    group.FadeTo(1, seconds, {}, Ease::QuintIn);
}

void WebViewHandler::LoadAndShowUrl(const std::string& url, float fadeIn, const Place& place) {
    Address address = PageAddressOf(url);
    if (InternetManager::internetAccessible || offlineHtml.empty() || IsPageOfTour(address.Text())) {
        FadeIn(fadeIn, place);
        return Frame().Show(address);
    }
    auto words = [](const char* term) { return LanguageTools::GetTranslation(term); };
    std::string html =
        Replace(offlineHtml, "{{message}}", words("Dialog/SeemsNoInternet") + "<br>" + words("Dialog/CheckAndRefresh"));
    html = Replace(std::move(html), "{{refresh}}", words("Dialog/Refresh"));
    LoadAndShowHtml(Replace(std::move(html), "{{url}}", EscapeHtml(address.Text())), fadeIn, place);
}

void WebViewHandler::LoadAndShowHtml(const std::string& html, float fadeIn, const Place& place) {
    FadeIn(fadeIn, place);
    Frame().Show(TourState::tour.ServedAt(ownPagesAddress), html);
}

void WebViewHandler::PreloadPage(const std::string& url) {
    Frame().Show(PageAddressOf(url));
    isVisible = false;
    auto& group = *webCanvas->Get<CanvasGroup>();
    group.FadeTo(0, 0);
    group.blocksRays = false;
}

void WebViewHandler::Hide() {
    isVisible = false;
    if (webCanvas) webCanvas->GetObject().Parent()->Destroy();
}

bool WebViewHandler::HideAll() {
    auto open = World::Get().All<WebViewHandler>();
    std::erase_if(open, [](auto* panel) { return !panel->isVisible; });
    for (WebViewHandler* panel : open) panel->Hide();
    return !open.empty();
}

/// The program's own texts let pointers through.
void HyperlinkAuto::Start() {
    if (auto* text = GetObject().GetBelow<Label>(true)) text->pointerTarget = true;
}

void HyperlinkAuto::OnPointerClick(PointerEvent& event) {
    auto* text = GetObject().GetBelow<Label>(true);
    auto* panel = webView ? webView->Get<WebViewHandler>() : nullptr;
    if (!text || !panel) return Log::Error("[HyperlinkAuto] {} has no text, or no panel", GetObject().ScenePath());
    auto point = PlaceIn(text->Place(), event);
    if (std::string address = point ? text->LinkAt(*point) : ""; !address.empty()) panel->LoadAndShowUrl(address, 1);
}

} // namespace lumora
