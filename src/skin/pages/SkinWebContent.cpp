#include "skin/pages/SkinWebContent.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "content/SimpleTcpServer.h"
#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "hotspots/HotspotModes.h"
#include "scripts/ElementControl.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinScriptTarget.h"
#include "skin/pages/WebViewRetentionPool.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/switches/SceneSwitches.h"
#include "ui/web/TourPages.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

constexpr const char* keyVariable = "lumo_cmd_keypressed";

/// For a page that shows who the viewer is, without their consent to tell others: it runs no scripts and asks no
/// server.
constexpr std::string_view closedPage = "<meta http-equiv='Content-Security-Policy' content=\"default-src 'none'; "
                                        "style-src 'unsafe-inline'; img-src data:; form-action 'none'\">";

/// Tells the author when a page is really the tour behind a mark. Browsers show such a file as bare code.
void TellOfTourAsPage(const SkinElement& element, const Address& address) {
    if (address.Ending() != "xml") return;
    for (auto& hotspot : TourState::RecordsOf(TourState::open.hotspotsDict, NodeState::currentNodeId)) {
        bool leadsHere = HotspotMode::Of(hotspot) == &HotspotModes::tour && PageAddressOf(hotspot["url"]) == address;
        if (leadsHere)
            SkinCreator::ReportMistake(
                fmt::format("The hotspot \"{}\" leads to another tour ({}), but its template \"{}\" "
                            "shows that as a web page, in the element \"{}\"",
                            hotspot["id"], hotspot["url"], hotspot["skinid"], element.skin_id));
    }
}

/// The text as a quoted text of a script, whichever quotes are around it, and never as a command. A number stays a
/// number.
std::string AsScriptData(std::string_view text) {
    std::string escaped;
    if (ReadNumber(text)) return std::string(Trim(text));
    for (char16_t unit : ToUtf16(text)) escaped += fmt::format("\\u{:04x}", int(unit));
    return escaped;
}

} // namespace

SkinElement& SkinWebContent::Element() const { return *Get<SkinElement>(); }

void SkinWebContent::Awake() {
    SkinEvents::RegisterElementEvent(*this, "variable", keyVariable, [this] { KeyPressed(); });
    EventManager::onNextVisitor.Add(*this, [this](bool) {
        CloseLastWebPage(); // what is seen opens anew by itself
        if (!ActiveAndEnabled()) DestroyRetainedWebView();
    });
}

void SkinWebContent::ShowHtml(const std::string& body) {
    // The page's address is in the tour's folder, so that it finds the pictures there.
    Address address = PageAddressOf(fmt::format("web-{}.html", EscapeUrl(Element().skin_id)));
    bool tellsWhoLooks = false;
    std::string content = Unseal(body, EscapeHtml, [&](std::string_view forViewer) {
        tellsWhoLooks = true;
        return Marked(EscapeHtml(forViewer));
    });
    SetContent(address ? address : TourState::tour.ServedAt(ownPagesAddress),
               fmt::format("<!DOCTYPE html><html><head><meta charset='UTF-8'>{}<style>body {{ margin: 0; padding: 8px; "
                           "font-family: sans-serif; }}</style></head><body>{}</body></html>",
                           tellsWhoLooks ? closedPage : "", content),
               HasSeal(body));
}

bool SkinWebContent::ShowFrame(const std::string& text) {
    Address address = PageAddressOf(UnsealAddress(FrameSourceIn(text), EscapeUrl));
    TellOfTourAsPage(Element(), address);
    if (address) SetContent(address, {}, false);
    return bool(address);
}

void SkinWebContent::SetContent(Address address, std::string html, bool holdsForeignText) {
    if (address == webUrl && html == webHtmlContent) return;
    webUrl = std::move(address);
    webHtmlContent = std::move(html);
    // No escaping is right for every place in a document.
    if (std::exchange(trusted, !holdsForeignText) != trusted) DestroyRetainedWebView();
    webContentDirty = true;
    SkinScriptTarget::Add(Element());
    Element().elementControl->elementType = "Web";
    if (ActiveAndEnabled())
        OnEnable();
    else if (!frame && Element().advanced.css_vr_styles.webEager)
        ApplyWebContent();
}

void SkinWebContent::Leave() {
    if (!std::exchange(webUrl, {})) return;
    Element().elementControl->elementType.clear();
    CloseLastWebPage();
    DestroyRetainedWebView();
}

void SkinWebContent::OnEnable() {
    WebViewRetentionPool::Unretain(*this);
    if (frame || Element().advanced.css_vr_styles.webEager) return ApplyWebContent();
    // A skin that is being built may yet hide it.
    StopRoutines();
    StartRoutine([this]() -> Routine {
        co_await Until([] { return !SkinLoadState::skinLoading; });
        co_await NextFrame();
        ApplyWebContent();
    });
}

void SkinWebContent::OnDisable() {
    CloseLastWebPage();
    if (!frame) return;
    const CssVRStyles& styles = Element().advanced.css_vr_styles;
    bool worthKeeping = styles.webEager || frame->GetState() == PageFrame::State::Shown;
    bool isKept = styles.webRetain && worthKeeping;
    isKept ? WebViewRetentionPool::Retain(*this) : DestroyRetainedWebView();
}

void SkinWebContent::DestroyRetainedWebView() {
    WebViewRetentionPool::Unretain(*this);
    if (frame) frame->GetObject().Destroy();
    webPageIsMuted = false;
}

void SkinWebContent::ApplyWebContent() {
    if (!webUrl || !Customization::Get().appSettings.allowWeb) return;
    if (!frame) CreateFrame();
    if (!std::exchange(webContentDirty, false)) return ReportOpened();
    CloseLastWebPage();
    frame->View().transparent = Element().rectangle.backgroundcolor.a < 1;
    frame->trusted = trusted;
    frame->Show(webUrl, webHtmlContent);
    if (!ActiveAndEnabled()) WebViewRetentionPool::Retain(*this);
}

void SkinWebContent::CreateFrame() {
    SkinElement& element = Element();
    webContentDirty = true;
    frame = PageFrame::AddTo(element.AddGraphic("WebCanvas_SkinElementText_" + element.skin_id));
    const std::string& keyboardMode = element.advanced.css_vr_styles.keyboardMode;
    frame->authoredId = element.skin_id;
    frame->useKeyboard = keyboardMode != "off";
    frame->keyboardAutoHide = keyboardMode != "on";
    frame->buildLoader = Customization::Get().appSkinSettings.webPageLoader;
    frame->buildError = Customization::Get().appSkinSettings.webPageError;
    frame->onSettled.Add(*this, [this](bool shown) { shown ? ReportOpened() : CloseLastWebPage(); });

    WebView& view = frame->View();
    view.dragScrolls = WebView::Scrollers::All;
    view.volume = volume;
    view.muted = webPageIsMuted;
    view.GetObject().Add<MuteForMenu>();
    view.GetPicture().SetRadii(element.CornerRadii());
    view.Page().onLoaded.Add(*this, [this] {
        if (XRManager::vrActive)
            ExecuteJavaScript("document.documentElement.classList.add('no-touch');"
                              "document.documentElement.classList.remove('touch');"
                              "document.body.classList.remove('touch');");
    });
}

void SkinWebContent::ReportOpened() {
    bool seen = frame && frame->GetState() == PageFrame::State::Shown && ActiveAndEnabled();
    if (!seen || !webHtmlContent.empty() || !pageUrl.empty()) return;
    pageUrl = WithoutCredentials(SimpleTcpServer::WithoutToken(webUrl.Text()));
    const std::string& title = frame->View().Page().title;
    pageTitle = title.empty() ? "Untitled" : title;
    pageStart = lumora::Time::UnscaledNow();
    EventManager::onWebEvent(pageUrl, pageTitle, "Open", 0);
}

void SkinWebContent::CloseLastWebPage() {
    if (pageUrl.empty()) return;
    EventManager::onWebEvent(std::exchange(pageUrl, {}), pageTitle, "Close",
                             float(lumora::Time::UnscaledNow() - pageStart));
}

void SkinWebContent::ExecuteJavaScript(std::string_view script) {
    if (frame && !script.empty()) frame->View().Page().Run(Unseal(script, AsScriptData));
}

void SkinWebContent::KeyPressed() {
    if (frame && frame->View().Hovered()) frame->View().Page().Press({Unseal(SkinVariables::GetText(keyVariable))});
}

bool SkinWebContent::Mute(bool on) {
    webPageIsMuted = on;
    if (frame) frame->View().muted = on;
    return true;
}

bool SkinWebContent::SetVolume(float newVolume) {
    volume = newVolume;
    if (frame) frame->View().volume = volume;
    return true;
}

} // namespace lumora
