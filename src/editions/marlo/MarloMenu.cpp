/*
 * Runs a phone's menu as web pages stacked in one canvas. The menu's page is built hidden in
 * Awake, gets its address in Start and appears once the splash has ended in the menu. Messages
 * arrive as JSON through the frame that sent them, are checked against that frame's host, and then
 * open a further page above the menu or hand a tour to MarloVRFlow, which hides the canvas.
 * Orientation, bars and the back button depend on whether currentContentWebView is set, so it has
 * to change before they are applied.
 */
#include "editions/marlo/MarloMenu.h"

#include "content/InternetManager.h"
#include "content/SimpleTcpServer.h"
#include "editions/marlo/MarloVRFlow.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Display.h"
#include "engine/net/Http.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/ServerSettings.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/TimeTexts.h"
#include "library/StorageIndex.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/look/Look.h"

namespace lumora {

namespace {

constexpr const char* menuUrlSettingsKey = "MarloMenuUrl";

// Reads the file at the first call and keeps the text until the program ends. If the file can't be
// read, the script is empty.
const std::string& WebTourPageScript() {
    static const std::string script = ReadFile(Customization::Get().File("web-tour.js")).value_or("");
    return script;
}

/// The address of a tour that a page names. For a tour that comes with the player, the page may give just the name of
/// its folder. Empty if it is neither that nor a web address.
std::string TourAddressOf(const std::string& url) {
    if (IsWebAddress(url)) return url;
    // Compares the last part of the folder's path: a tour stored in "tours/harbour" is found by
    // "harbour", and the result is its address, not its folder.
    for (auto& [address, tour] : StorageIndex::The().OwnTours())
        if (Path(tour.storedIn).filename() == url) return address;
    return {};
}

} // namespace

// webCanvas and its child "Pages" have to exist before AddPage is called, because AddPage puts the
// new frame into them.
void MarloMenu::Awake() {
    Rectangle& canvas = Canvas::CreateOnScreen("WebMenu", Look::ScreenOrder::Menu, &GetObject());
    canvas.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    Look::AddPlate(Rectangle::Create("Ground", canvas).Fill(), 0, Look::ink).pointerTarget = true;
    Rectangle::Create("Pages", canvas).Fill();
    webCanvas = canvas.GetObject();
    webCanvas->SetActive(false);
    mainWebView = AddPage("Menu");

    // A tour that was requested at the start is shown first.
    SplashController::onSplashScreenFinished.Add(*this, [this] {
        StateManager::IsMenu() ? ShowWebMenu()
                               : DeviceServices::Get().SetOrientation(DeviceServices::Orientation::Landscape);
    });
    EventManager::onTourStart.Add(*this, [this] { HideWebMenu(); });
    ServerSettings::onSettingsParsed.Add(*this, [this](auto&) { OnServerSettingsParsed(); });
    // Tries again only after a failure, so that a connection that comes back doesn't reload a menu
    // that is already shown or still loading.
    InternetManager::onInternetAvailable.Add(*this, [this] {
        if (mainWebView->GetState() == PageFrame::State::Failed) LoadWebMenu();
    });
    Customization::Get().appController.AddEscapeClickEvents.Add(*this, [this] { HandleBackButton(); });
}

// The settings may have been parsed before this component subscribed to them, so they are read
// here once without waiting for the event.
void MarloMenu::Start() {
    DeviceServices::Get().cutoutHeight = cutoutHeight;
    OnServerSettingsParsed();
}

void MarloMenu::Update() {
    if (!contentBarsActive || !currentContentWebView) return;
    Rect safe = DeviceServices::Get().SafeArea();
    // The scale counts as well as the safe area, because the bars are measured in canvas units. If
    // neither has changed, the layout is left alone.
    bool same = safe.min == lastAppliedSafeArea.min && safe.size == lastAppliedSafeArea.size &&
                webCanvas->Get<Canvas>()->UnitScale() == lastAppliedScaleFactor;
    if (!same) ApplyContentSafeAreaBars();
}

void MarloMenu::ShowWebMenu() {
    // Has to come first: ApplyOrientationPolicy does nothing while the canvas is inactive.
    webCanvas->SetActive(true);
    ApplyCutoutPadding();
    ApplyOrientationPolicy();
}

void MarloMenu::HideWebMenu() { webCanvas->SetActive(false); }

PageFrame& MarloMenu::AddPage(std::string name) {
    PageFrame& frame = PageFrame::AddTo(Rectangle::Create(std::move(name), *webCanvas->Child("Pages")).Fill());
    frame.View().Page().asPhone = true;
    // The frame is bound to its own handler, so a message is judged by the page that sent it and
    // not by the page on top.
    frame.takeMessage = [this, &frame](const std::string& text) { OnJavaScriptMessage(frame, text); };
    return frame;
}

// The menu's page.

void MarloMenu::OnServerSettingsParsed() {
    const std::string* named = ServerSettings::Settings.Find(menuUrlSettingsKey);
    const std::string& address = named && !named->empty() ? *named : mainWebAddress;
    // The exchange stores the new address and returns the old one, so settings that name the same
    // address again don't reload the page. At the first call the old one is empty, which starts
    // the first load.
    if (std::exchange(currentMenuAddress, address) != address) LoadWebMenu();
}

void MarloMenu::LoadWebMenu() {
    std::string address = PrepareMenuUrl();
    Log::Info("[MarloMenu] Opening web menu: {}", WithoutSecrets(SimpleTcpServer::WithoutToken(address)));
    mainWebView->Show(Address::OfProgram(address));
}

/// Adds a time stamp to the address, so that the browser doesn't show an old copy from its cache.
std::string MarloMenu::PrepareMenuUrl() {
    // Kept without the time stamp, because MayOrder compares other pages with it.
    menuPage = SimpleTcpServer::GetEditionUrl(currentMenuAddress);
    if (!InternetManager::internetAccessible) {
        Log::Info("[MarloMenu PrepareMenuUrl] Offline - loading menu without cache-bust to allow cached copy");
        return menuPage;
    }
    // "menu.html" is continued with "?nocache=", but "menu.html?lang=en" with "&nocache=", since a
    // query has already begun there.
    char joint = menuPage.find('?') == menuPage.npos ? '?' : '&';
    return fmt::format("{}{}nocache={}", menuPage, joint, FormatUtc("%Y%m%d-%H%M%S"));
}

// Messages.

void MarloMenu::OnJavaScriptMessage(const PageFrame& sender, const std::string& text) {
    ContentMessage message;
    auto json = ParseJson(text);
    // Without a kind the message is dropped. The address and the title may be missing and then
    // stay empty.
    if (!json || !Fill(*json, "kind", message.kind))
        return Log::Error("[MarloMenu] Error parsing JavaScript message: {:.200}", text);
    Fill(*json, "url", message.url);
    Fill(*json, "title", message.title);
    HandleContentMessage(sender, message);
}

void MarloMenu::HandleContentMessage(const PageFrame& sender, const ContentMessage& message) {
    std::string kind = LowerAscii(message.kind), shownUrl = WithoutSecrets(SimpleTcpServer::WithoutToken(message.url));
    Log::Info("X [MarloMenu] Handling content: Kind={:.60}, URL={:.200}, Title={:.200}", message.kind, shownUrl,
              message.title);
    // Comes before the check of the sender, so a page from any host can be closed by its own
    // message.
    if (kind == "close") return RemoveContentWebView();
    constexpr std::array pages{"events", "guidedtours", "webtours", "collections", "videos"};
    bool isPage = std::ranges::find(pages, kind) != pages.end();
    if (!isPage && kind != "vrtours") return Log::Info("[MarloMenu] Unknown content kind: {:.60}", message.kind);
    if (!MayOrder(sender.PageAddress()))
        return Log::Info("[MarloMenu] A page from elsewhere may not open {}: {:.200}", kind, shownUrl);

    // A page needs a full web address, while a tour may also be named by its folder. For
    // "harbour", the kind "videos" gives an empty address and "vrtours" gives that of the tour, if
    // there is one.
    std::string address = isPage ? IsWebAddress(message.url) ? message.url : "" : TourAddressOf(message.url);
    if (address.empty() && !message.url.empty()) {
        Log::Info("[MarloMenu] No address on the web: {:.200}", shownUrl);
        if (!isPage)
            Dialogs::Get().ShowError(ReasonForUser({Failure::Kind::Missing}),
                                     LanguageTools::GetTranslation("Arrival/Title"));
        return;
    }
    if (isPage) return CreateContentWebView(message);
    Log::Info("[MarloMenu] Starting VR tour in 2D mode: {:.200}", shownUrl);
    Get<MarloVRFlow>()->BeginEntryFlow(address);
}

bool MarloMenu::MayOrder(const std::string& page) const {
    std::string host = GetMainAddress(page);
    if (std::ranges::any_of(allowedHosts, [&](auto& allowed) { return EqualsIgnoringCase(allowed, host); }))
        return true;
    // If the menu comes from our own server, compare the port too: other servers may run on this machine.
    return SimpleTcpServer::IsOwnAddress(menuPage) ? SimpleTcpServer::IsOwnAddress(page)
                                                   : EqualsIgnoringCase(host, GetMainAddress(menuPage));
}

// Content pages.

void MarloMenu::CreateContentWebView(const ContentMessage& message) {
    PageFrame& frame = AddPage("ContentWebView_" + message.kind);
    // The menu's page is hidden, not destroyed, so that RemoveContentWebView can bring it back
    // without loading it.
    mainWebView->GetObject().SetActive(false);
    currentContentWebView = frame;
    bool isWebTour = EqualsIgnoringCase(message.kind, "webtours");
    WebPage& page = frame.View().Page();
    if (isWebTour) page.onLoaded.Add(frame, [&page] { page.Run(WebTourPageScript()); });
    // Closes the content pages if this one can't be loaded. The reason is read from the frame
    // first, because RemoveContentWebView destroys it.
    frame.onSettled.Add(frame, [this, &frame](bool shown) {
        if (shown) return;
        Dialogs::Get().ShowError(frame.Failure(), LanguageTools::GetTranslation("Dialog/Failed"));
        RemoveContentWebView();
    });

    bool isAndroid = LumoraConfig::Get().buildTarget == XRDeviceBuildTarget::Android;
    // Bars are for web tours: on Android if the setting asks for them, elsewhere without it. Other
    // kinds fill the screen.
    contentBarsActive = isWebTour && (!isAndroid || safeAreaBarsOnAndroid);
    if (contentBarsActive) ApplyContentSafeAreaBars();
    ApplyOrientationPolicy();
    // Comes last, so that the handlers for loading and failure are in place before the page can
    // report either.
    frame.Show(Address::OfTour(message.url));
}

void MarloMenu::RemoveContentWebView() {
    // Cleared before the orientation is applied, which makes the phone upright again. The loop
    // below then removes older content pages too, not just the topmost.
    currentContentWebView = nullptr;
    contentBarsActive = false;
    ApplyOrientationPolicy();
    mainWebView->GetObject().SetActive(true);
    for (Object* page : webCanvas->Child("Pages")->Children())
        if (page != &mainWebView->GetObject()) page->Destroy();
}

/// While a tour is open, MarloVRFlow handles the button.
void MarloMenu::HandleBackButton() {
    // An open dialog takes the press first, then the content pages. On the menu's page alone, the
    // press has no effect.
    if (IsShown() && !DialogManager::GoBack() && currentContentWebView) RemoveContentWebView();
}

// The phone's screen.

void MarloMenu::ApplyOrientationPolicy() const {
    // A tour is shown in landscape.
    using Orientation = DeviceServices::Orientation;
    if (IsShown())
        DeviceServices::Get().SetOrientation(currentContentWebView ? Orientation::Free : Orientation::Portrait);
}

void MarloMenu::ApplyCutoutPadding() const {
    // The safe area is measured from the bottom. On a screen 2400 pixels high whose safe area ends
    // at 2280, 120 pixels are left, which is 40 units at a scale of 3.
    float top = float(Display::Size().y) - DeviceServices::Get().SafeArea().Max().y;
    mainWebView->Get<Rectangle>()->Fill(0, 0, 0, std::max(top, 0.f) / webCanvas->Get<Canvas>()->UnitScale());
}

/// Both sides get the same bar, so that the page stays in the middle.
void MarloMenu::ApplyContentSafeAreaBars() {
    lastAppliedSafeArea = DeviceServices::Get().SafeArea();
    lastAppliedScaleFactor = webCanvas->Get<Canvas>()->UnitScale();
    glm::vec2 beyond = glm::vec2(Display::Size()) - lastAppliedSafeArea.Max();
    // The wider side decides: with 90 pixels on the left, 60 on the right and a scale of 3, both
    // bars are 30 units wide.
    float horizontal = std::max(lastAppliedSafeArea.min.x, beyond.x) / lastAppliedScaleFactor,
          vertical = beyond.y / lastAppliedScaleFactor;
    currentContentWebView->Get<Rectangle>()->Fill(horizontal, vertical, horizontal, vertical);
}

} // namespace lumora
