#include "ui/web/WebViewHolder.h"

#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/web/Browser.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/preferences/Preferences.h"
#include "state/tour/TourState.h"
#include "ui/canvases/InView.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"
#include "ui/web/TourPages.h"
#include "ui/widgets/PointerClickTrigger.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

constexpr float browserCorner = 12, browserButton = 48, browserGap = 8;

[[maybe_unused]] const bool browserPanelMethod = MethodTable::AddRepeatable<WebViewHolder>(
    "HideWebView", [](WebViewHolder& holder, std::string_view) { holder.HideWebView(false); });

/// The last value with this key counts; a value that is no number gives 0.
std::optional<std::vector<float>> NumbersInAddress(std::string_view url, const std::string& key) {
    std::optional<std::vector<float>> numbers;
    for (auto& pair : Split(Replace(std::string(url), "?", "&"), "&")) {
        if (!pair.starts_with(key + "=")) continue;
        numbers.emplace();
        for (auto& part : Split(pair.substr(key.size() + 1), ","))
            numbers->push_back(float(ReadNumber(part).value_or(0)));
    }
    return numbers;
}

} // namespace

void WebViewHolder::Build() {
    if (Customization::Get().appSettings.allowWeb) Object::Create("WebViewHolder").Add<WebViewHolder>();
}

void WebViewHolder::Awake() {
    if (!Claim(*this)) return;
    for (auto* event : {&EventManager::onResetPanorama, &EventManager::onResetTour, &EventManager::onMenuShown})
        event->Add(*this, [this] { Leave(); });
    EventManager::onNextVisitor.Add(*this, [](bool) {
        if (auto* browser = Browser::Instance()) browser->ForgetVisitor();
    });
}

WebViewHolder::Sizes WebViewHolder::SizesFor(std::string_view url) {
    constexpr glm::vec2 usual{1200, 800};
    Sizes sizes{usual, 50, ViewDistances::mediaTargetDistance};
    if (auto given = NumbersInAddress(url, "vrres")) {
        glm::vec2 size(given->front(), given->size() > 1 ? (*given)[1] : usual.y);
        if (size.x < 64 || size.x > 4096) size *= 1000 / size.x;
        // A page without width or height would be invisible.
        if (size.x > 0 && size.y >= 1) sizes.resolution = {size.x, std::min(size.y, 4096.0f)};
    }
    if (auto given = NumbersInAddress(url, "vrfov")) sizes.fov = std::clamp(given->front(), 10.0f, 80.0f);
    if (auto given = NumbersInAddress(url, "vrdistance")) sizes.distance = std::clamp(given->front(), 1.0f, 20.0f);
    return sizes;
}

/// Tells the address or the number behind a link that begins an e-mail or a call; false for other links.
static bool TellHowToReach(std::string_view link) {
    static constexpr const char* kinds[][3] = {{"mailto:", "Page/MailText", "Page/MailTitle"},
                                               {"tel:", "Page/CallText", "Page/CallTitle"}};
    for (auto& [scheme, text, title] : kinds) {
        if (!StartsWithIgnoringCase(link, scheme)) continue;
        std::string_view address = link.substr(link.find(':') + 1);
        Dialogs::Get().ShowError(
            LanguageTools::GetTranslation(text, {}, {UnescapeUrl(address.substr(0, address.find('?')))}),
            LanguageTools::GetTranslation(title), 0, {}, {}, "blue");
        return true;
    }
    return false;
}

Object* WebViewHolder::ShowWebView(const std::string& url, const std::string& authoredId,
                                   std::function<void()> onClosed) {
    if (TellHowToReach(url)) return nullptr;
    if (panel) HideWebView();
    PageFrame& frame = Open(SizesFor(url), false);
    whenClosed = std::move(onClosed);
    frame.authoredId = authoredId;
    frame.onSettled.Add(*panel, [&shown = *panel, &frame, told = false](bool arrived) mutable {
        if (!std::exchange(told, true)) EventManager::onMediaShown(shown, arrived && !frame.LacksPage());
    });
    frame.ShowNamed(url);
    return panel.Get();
}

Object* WebViewHolder::ShowHtmlView(const std::string& htmlText) {
    if (panel) HideWebView();
    Open(SizesFor({}), false).Show(TourState::tour.ServedAt(ownPagesAddress), htmlText.empty() ? " " : htmlText);
    return panel.Get();
}

HostedFilm& WebViewHolder::ShowVideoEmbed(float fov, float distance) {
    HideWebView(false);
    return HostedFilm::AddTo(Open(SizesFor(fmt::format("?vrfov={}&vrdistance={}", fov, distance)), true));
}

bool WebViewHolder::IsInView() const { return panel && IsAheadInView(*panel); }

void WebViewHolder::HideWebView(bool sendClick) {
    auto onClosed = IsOpen() ? whenClosed : nullptr;
    Leave();
    if (sendClick) GuidedSession::Get().SendClick("WebView", GetObject(), Type().name, "HideWebView");
    // Other devices close their own page, and what follows from that happens there by itself.
    GuidedSession::Unsent unsent;
    if (onClosed) onClosed();
}

void WebViewHolder::Leave() {
    whenClosed = nullptr;
    if (panel) panel->Destroy();
}

PageFrame& WebViewHolder::Open(const Sizes& sizes, bool isFilm) {
    Leave(); // what followed from the last page's end may have opened another one
    panel = Object::Create("Panel", GetObject());
    canvas = Canvas::CreateInWorld("Canvas", {0, 0}, 1, panel.Get());
    canvas->Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    // Any panel except a dialog may open a page.
    canvas->Get<Canvas>()->order = isFilm ? Look::ScreenOrder::Remote + 1 : Look::ScreenOrder::Dialog - 1;
    backdrop = nullptr;
    if (!isFilm) AddBackdrop();
    window = Rectangle::Create("Window", *canvas);
    Look::AddPanel(*window).SetRadius(browserCorner).pointerTarget = true;
    // The button is beside the page, since the page's corners may have buttons of their own.
    Look::ButtonParts close = Look::AddIconButton("Close", *window, "Dialog/Close", Look::Icon::close);
    close.place->Pin({1, 1}, {browserGap + browserButton, 0}, glm::vec2(browserButton));
    close.button->onClick.Add(*this, [this] { HideWebView(); });

    auto stand = [this, sizes] { XRManager::vrActive ? StandInWorld(sizes) : StandOnScreen(sizes); };
    stand();
    canvas->onResized.Add(*panel, [this, sizes] {
        if (!XRManager::vrActive) StandOnScreen(sizes);
    });
    if (auto* devices = XRManager::Instance()) devices->xrActiveStateChange.Add(*panel, [stand](bool) { stand(); });
    // Somebody else may put the headset on, and look elsewhere. The new pose is known in the next frame.
    ControllerButtons::headsetWornEvent.Add(*panel, [this] {
        After(0, [this] {
            if (panel) ComeIntoView(*panel, true);
        });
    });

    NoteOpened(GetObject());
    if (!isFilm) EventManager::onOpened();
    PageFrame& frame = PageFrame::AddTo(Rectangle::Create("Frame", *window).Fill());
    frame.View().resolution = sizes.resolution;
    frame.View().GetPicture().SetRadius(browserCorner);
    return frame;
}

/// Only a page on a screen has a backdrop.
void WebViewHolder::AddBackdrop() {
    backdrop = Rectangle::Create("Backdrop", *canvas).Fill().GetObject();
    Look::AddPlate(*backdrop->Get<Rectangle>(), 0, Colour(0, 0, 0, 0.7f)).pointerTarget = true;
    backdrop->Add<PointerClickTrigger>().onClick.Add(*this, [this](const PointerEvent& event) {
        if (event.button == MouseButton::Left && IsInteractionAllowed(GetObject())) HideWebView();
    });
}

void WebViewHolder::StandOnScreen(const Sizes& sizes) {
    constexpr glm::vec2 margin{browserButton + 2 * browserGap, 24};
    canvas->Get<Canvas>()->SetKind(Canvas::Kind::Screen);
    PanelCanvas::FitScreen(*canvas->Get<Canvas>());
    if (backdrop) backdrop->SetActive(true);
    glm::vec2 part = glm::max(canvas->Size() - 2.0f * margin, 100.0f) / sizes.resolution;
    window->SetSizeOffset(glm::round(sizes.resolution * std::min({part.x, part.y, 1.0f}) / 2.0f) * 2.0f);
}

void WebViewHolder::StandInWorld(const Sizes& sizes) {
    const Object& head = *XRManager::The().rig.head;
    glm::vec3 angles = EulerAngles(head.Rotation());
    panel->SetPosition(head.Position());
    panel->SetRotation(Euler(preferences.forceWebpagesHorizontal.Get() ? 0 : angles.x, angles.y, 0));
    canvas->Get<Canvas>()->SetKind(Canvas::Kind::World);
    if (backdrop) backdrop->SetActive(false);
    Object& place = canvas->GetObject();
    place.SetLocalPosition({0, 0, sizes.distance});
    place.SetLocalRotation({1, 0, 0, 0});
    place.SetLocalScale(ViewDistances::headsetUnit * sizes.distance);
    // The panel uses the same units as all others, so that its button and its texts have the same size.
    float width = 2 * std::tan(glm::radians(sizes.fov) / 2) / ViewDistances::headsetUnit;
    window->SetSizeOffset(sizes.resolution * width / sizes.resolution.x);
}

} // namespace lumora
