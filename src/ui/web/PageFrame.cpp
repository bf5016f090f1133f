#include "ui/web/PageFrame.h"

#include "content/InternetManager.h"
#include "content/SimpleTcpServer.h"
#include "content/TellAuthor.h"
#include "content/UrlSafe.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "engine/web/Browser.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/storage/PersonalData.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/look/Look.h"
#include "ui/web/TourPages.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/WebViewStickScroll.h"

namespace lumora {

/// Shows the user what a page says. A question that is withdrawn or never shown counts as answered with no.
static void AskUser(const std::string& text, bool isQuestion, std::function<void(bool)> answer) {
    struct Asked {
        explicit Asked(std::function<void(bool)> answer) : answer(std::move(answer)) {}
        Asked(const Asked&) = delete;
        ~Asked() { answer(yes); }
        std::function<void(bool)> answer;
        bool yes = false;
    };
    auto asked = std::make_shared<Asked>(std::move(answer));
    ErrorManager::ShowError({.title = LanguageTools::GetTranslation(isQuestion ? "Page/Asks" : "Page/Says"),
                             .text = text,
                             .onOk = [asked] { asked->yes = true; },
                             .onCancel = isQuestion ? std::function<void()>([asked] {}) : nullptr,
                             .color = "blue",
                             .ofPlace = true});
}

PageFrame& PageFrame::AddTo(Rectangle& place) {
    Browser::debugging = LumoraConfig::Get().debugWebview;
    Browser::language = LanguageTools::CurrentLanguageCode();
    auto& frame = place.GetObject().Add<PageFrame>();
    WebView& view = WebView::Create("Page", place);
    frame.view = view;
    view.isOnlyRead = [&view] { return IsOnlyRead(view.GetObject()); };
    view.GetObject().Add<WebViewStickScroll>();
    view.GetObject().Add<CanvasGroup>();
    view.onShown.Add(frame, [&frame] {
        if (frame.state == State::Loading && frame.LacksPage() && !frame.authoredId.empty())
            TellAuthor("page", frame.authoredId, frame.wantedAddress.Text(),
                       lumora::Failure{lumora::Failure::Kind::Refused, {}, frame.view->Page().status});
        frame.SetState(State::Shown);
    });
    view.onTyping.Add(frame, [&frame](bool typing) { frame.OfferKeyboard(typing); });

    WebPage& page = view.Page();
    page.mayOpen = [](const std::string& to) { return UrlSafe::ValidateWebViewUrl(to) && PersonalData::MayLeave(to); };
    page.ask = AskUser;
    page.onFailed.Add(frame, [&frame](const PageFailure& why) { frame.Fail(why); });
    page.onMessage.Add(frame, [&frame](const std::string& text) {
        if (frame.state == State::Failed) return;
        frame.takeMessage ? frame.takeMessage(text) : EventManager::onWebViewMessage(frame.GetObject(), text);
    });
    EventManager::onNextVisitor.Add(frame, [&frame](bool) {
        // A page keeps its login until it opens anew. The browser has been told before: WebViewHolder is older.
        if (!frame.authoredId.empty() && frame.wantedAddress) frame.Show(frame.wantedAddress, frame.wantedHtml);
    });
    return frame;
}

void PageFrame::Show(Address address, std::string html) {
    wantedAddress = std::move(address);
    wantedHtml = std::move(html);
    SetState(State::Loading);
    if (wantedAddress.Empty()) return Fail({PageFailure::NotLoaded, {whyNoAddress}});
    // Without internet the page is tried all the same: its server may be in the local network.
    if (wantedHtml.empty() && !Http::MayReach(wantedAddress.Text()))
        return Fail({PageFailure::NotLoaded, {lumora::Failure::Kind::InternetOff}});
    view->Load(wantedAddress, wantedHtml);
}

void PageFrame::ShowNamed(std::string_view named) {
    using enum lumora::Failure::Kind;
    bool mayBePage = UrlSafe::ValidateWebViewUrl(named) || StartsWithIgnoringCase(named, "file:");
    whyNoAddress = mayBePage ? OutsideFolder : BadAddress;
    Show(PageAddressOf(named));
}

void PageFrame::Fail(const PageFailure& why) {
    const char* terms[] = {"Page/NoBrowser", notLoaded, "Page/Hangs", "Page/Crashed"};
    deadLink = why.link;
    const std::string& failed = deadLink.empty() ? wantedAddress.Text() : deadLink;
    reason = why.reason;
    if (why.kind == PageFailure::NotLoaded) {
        // The browser knows only that our own server has sent nothing.
        if (lumora::Failure ofOwnServer = SimpleTcpServer::WhyNotShown(failed)) reason = ofOwnServer;
    } else if (why.kind != PageFailure::NoBrowser) {
        reason = {lumora::Failure::Kind::Unknown, why.kind == PageFailure::Hangs ? "it hangs" : "it has crashed"};
    }
    offline = why.kind == PageFailure::NotLoaded && InternetManager::IsOutOfReach(failed);
    failure = LanguageTools::GetTranslation(offline ? "Page/Offline" : terms[why.kind]);
    if (!offline && reason && reason != lumora::Failure::Kind::Unknown) failure += " " + ReasonForUser(reason);
    Log::Error("[PageFrame] {}: {} {}", WithoutSecrets(SimpleTcpServer::WithoutToken(failed)), terms[why.kind],
               SimpleTcpServer::WithoutToken(reason.ForLog()));
    if (!authoredId.empty() && why.kind != PageFailure::NoBrowser)
        TellAuthor(deadLink.empty() ? "page" : "link in the page", authoredId, failed, reason);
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
    Rectangle& message = *Look::AddRow("Words", panel, 16).Get<Rectangle>();
    Look::AddBadge("Badge", message, offline ? Look::Icon::offline : Look::Icon::failed, Look::clay);
    Label& words = Look::AddText("Text", message, {}, Look::text);
    words.SetText(failure);
    Look::TakeRest(words.Place());
    if (wantedAddress) AddWaysOn(panel);
    // In a small frame everything is smaller.
    auto fit = [&place, &panel] {
        glm::vec2 part = place.Size() / glm::vec2(512, 240);
        panel.GetObject().SetLocalScale(std::min({part.x, part.y, 1.0f}));
    };
    place.onResized.Add(panel, fit);
    fit();
}

void PageFrame::AddWaysOn(Rectangle& panel) {
    LineLayout& row = Look::AddRow("Buttons", panel);
    row.alignment.x = 1;
    auto add = [&](const char* name, const char* words, void (PageFrame::*action)()) {
        VRButton& button = *Look::AddButton(name, *row.Get<Rectangle>(), words).button;
        button.onClick.Add(*this, [this, action] { (this->*action)(); });
    };
    if (!deadLink.empty()) add("Back", "Page/Back", &PageFrame::GoBack);
    add("Again", "Dialog/TryAgain", &PageFrame::TryAgain);
}

void PageFrame::TryAgain() {
    if (deadLink.empty()) return Show(wantedAddress, wantedHtml);
    SetState(State::Loading);
    // The dead page must not stand between the new one and the one before.
    view->Page().Run(fmt::format("location.replace({})", WriteJson(deadLink)));
}

void PageFrame::GoBack() {
    SetState(State::Loading);
    // A script of the page may have led on without a way back.
    view->Page().Run(
        fmt::format("history.length > 1 ? history.back() : location.replace({})", WriteJson(wantedAddress.Text())));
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
