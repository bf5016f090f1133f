#include "ui/web/PageFrame.h"

#include "content/InternetManager.h"
#include "content/SimpleTcpServer.h"
#include "content/TellAuthor.h"
#include "content/UrlSafe.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "engine/web/Browser.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/PersonalData.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/look/Look.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/WebViewStickScroll.h"

namespace lumora {

/// Puts a page's question to the user. A message that is withdrawn or never shown counts as a no.
static void AskUser(const std::string& question, std::function<void(bool)> answer) {
    struct Asked {
        explicit Asked(std::function<void(bool)> answer) : answer(std::move(answer)) {}
        Asked(const Asked&) = delete;
        ~Asked() { answer(yes); }
        std::function<void(bool)> answer;
        bool yes = false;
    };
    auto asked = std::make_shared<Asked>(std::move(answer));
    ErrorManager::ShowError({.title = LanguageTools::GetTranslation("Page/Asks"),
                             .text = question,
                             .onOk = [asked] { asked->yes = true; },
                             .onCancel = [asked] {},
                             .color = "blue",
                             .ofPlace = true});
}

PageFrame& PageFrame::AddTo(Rectangle& place) {
    Browser::debugging = LumoraConfig::Get().debugWebview;
    Browser::language = LanguageTools::CurrentLanguageCode();
    auto& frame = place.GetObject().Add<PageFrame>();
    WebView& view = WebView::Create("Page", place);
    frame.view = view;
    view.GetObject().Add<WebViewStickScroll>();
    view.GetObject().Add<CanvasGroup>();
    view.onShown.Add(frame, [&frame] { frame.SetState(State::Shown); });
    view.onTyping.Add(frame, [&frame](bool typing) { frame.OfferKeyboard(typing); });

    WebPage& page = view.Page();
    page.mayOpen = [](const std::string& to) { return UrlSafe::ValidateWebViewUrl(to) && PersonalData::MayLeave(to); };
    page.ask = AskUser;
    page.onFailed.Add(frame, [&frame](const PageFailure& why) { frame.Fail(why); });
    page.onMessage.Add(frame, [&frame](const std::string& text) {
        if (frame.state == State::Failed) return;
        frame.takeMessage ? frame.takeMessage(text) : EventManager::onWebViewMessage(frame.GetObject(), text);
    });
    return frame;
}

void PageFrame::Show(std::string address, std::string html) {
    wantedAddress = std::move(address);
    wantedHtml = std::move(html);
    SetState(State::Loading);
    if (wantedAddress.empty())
        return Fail({PageFailure::NotLoaded, "it is neither on the web nor in the tour's folder"});
    // Without internet the page is tried all the same: its server may be in the local network.
    if (wantedHtml.empty() && !Http::MayReach(wantedAddress)) return Fail({PageFailure::NotLoaded, "no internet"});
    view->Load(wantedAddress, wantedHtml);
}

/// The browser's "net::ERR_CONNECTION_REFUSED" as words.
static std::string InWords(std::string error) {
    if (error == "net::ERR_NAME_NOT_RESOLVED") return std::string(unknownServer);
    constexpr std::string_view code = "net::ERR_";
    return error.starts_with(code) ? LowerAscii(Replace(error.substr(code.size()), "_", " ")) : error;
}

void PageFrame::Fail(const PageFailure& why) {
    static constexpr const char* terms[] = {"Page/NoBrowser", "Page/Failed", "Page/Hangs", "Page/Crashed"};
    offline = why.kind == PageFailure::NotLoaded && InternetManager::IsOutOfReach(wantedAddress);
    failure = LanguageTools::GetTranslation(offline ? "Page/Offline" : terms[why.kind]);
    Log::Error("[PageFrame] {}: {} {}", WithoutSecrets(SimpleTcpServer::WithoutToken(wantedAddress)), terms[why.kind],
               SimpleTcpServer::WithoutToken(why.detail));
    if (!authoredId.empty() && why.kind != PageFailure::NoBrowser) {
        bool missing = why.kind == PageFailure::NotLoaded && SimpleTcpServer::IsOwnAddress(wantedAddress);
        TellAuthor("page", authoredId, wantedAddress,
                   missing              ? "there is no such file"
                   : why.detail.empty() ? failure
                                        : InWords(why.detail));
    }
    SetState(State::Failed);
}

void PageFrame::SetState(State newState) {
    if (std::exchange(state, newState) == newState && newState != State::Failed) return;
    auto& group = *view->Get<CanvasGroup>();
    group.alpha = group.blocksRays = state == State::Shown;
    if (state != State::Shown && Pointers::Get().Selected() == &view->GetObject()) Pointers::Get().Select(nullptr);
    if (notice) notice->Destroy();
    if (state != State::Shown) {
        Rectangle& place = Rectangle::Create(state == State::Loading ? "Loader" : "Failure", GetObject()).Fill();
        notice = place.GetObject();
        state == State::Loading ? AddLoader(place) : AddFailure(place);
    }
    if (state != State::Loading) onSettled(state == State::Shown);
}

void PageFrame::AddLoader(Rectangle& place) {
    if (buildLoader) return buildLoader(place.GetObject());
    Rectangle& plate = Rectangle::Create("Plate", place, glm::vec2(88));
    Look::AddPanel(plate);
    Look::AddTurningRing("Ring", plate);
}

void PageFrame::AddFailure(Rectangle& place) {
    if (buildError) return buildError(place.GetObject());
    Rectangle& panel = Look::AddPanelColumn("Message", place, 480, 16);
    Rectangle& row = *Look::AddRow("Words", panel, 16).Get<Rectangle>();
    Look::AddBadge("Badge", row, offline ? Look::Icon::offline : Look::Icon::failed, Look::clay);
    Label& words = Look::AddText("Text", row, {}, Look::text);
    words.SetText(failure);
    Look::TakeRest(words.Place());
    if (!wantedAddress.empty())
        Look::AddButton("Again", panel, "Dialog/TryAgain").button->onClick.Add(*this, [this] {
            Show(wantedAddress, wantedHtml);
        });
    // In a small frame everything is smaller.
    auto fit = [&place, &panel] {
        glm::vec2 part = place.Size() / glm::vec2(512, 240);
        panel.GetObject().SetLocalScale(std::min({part.x, part.y, 1.0f}));
    };
    place.onResized.Add(panel, fit);
    fit();
}

void PageFrame::OfferKeyboard(bool typing) {
    auto& keyboard = OnScreenKeyboard::Get();
    // A user with a mouse has a real keyboard, and ours would cover the page.
    bool wanted = useKeyboard && (XRManager::vrActive || view->LastPresser() != PointerId::Mouse);
    if (typing && wanted)
        keyboard.ShowKeyboardForWeb(*view, [view = view](std::string_view key) {
            if (view) view->Page().Press({std::string(key)});
        });
    else if (keyboardAutoHide)
        keyboard.HideKeyboard(*view);
}

} // namespace lumora
