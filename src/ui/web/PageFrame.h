#pragma once

#include "engine/web/WebView.h"

namespace lumora {

/// A web page in the player's usual form: a turning ring until it has come, a short text when it can't be loaded, and a
/// keyboard for its fields. Its messages go to `EventManager::onWebViewMessage`, and so to the open tour.
class PageFrame : public Component {
public:
    /// Adds a page that fills the rectangle.
    static PageFrame& AddTo(Rectangle& place);

    /// `address` must be in a form for browsers (PageAddressOf). With `html`, that text is shown as if it came from
    /// there.
    void Show(Address address, std::string html = {});
    /// Shows the page that the open tour names so.
    void ShowNamed(std::string_view named);
    WebView& View() const { return *view; }

    enum class State { Empty, Loading, Shown, Failed };
    State GetState() const { return state; }
    /// Raised after each Show, and when the page fails later.
    Event<bool /*shown*/> onSettled;
    /// Whether the server has sent words of its own in the page's place, such as "Not found".
    bool LacksPage() const { return view->Page().status >= 400; }
    /// The text that viewers see after a failure.
    const std::string& Failure() const { return failure; }
    /// Why the page has failed; none when the machine lacks a browser.
    const lumora::Failure& Reason() const { return reason; }
    /// The address of the present document; empty while that is not `trusted`.
    std::string PageAddress() const { return trusted ? view->Page().address : ""; }
    bool trusted = true;

    /// The id of the tour's element that shows this page: the tour's author is told when that fails, and the page opens
    /// anew for the next visitor. Empty for the player's own pages.
    std::string authoredId;

    bool useKeyboard = true, keyboardAutoHide = true;
    /// What viewers read when it can't be loaded, before the reason: a term, for what is no page to them.
    const char* notLoaded = "Page/Failed";
    /// Build the signs for loading and for failure, below the given object, instead of the player's own.
    std::function<void(Object&)> buildLoader, buildError;
    /// Gets the page's messages instead of the open tour.
    std::function<void(const std::string&)> takeMessage;

private:
    void SetState(State newState);
    void Fail(const PageFailure& why);
    void AddLoader(Rectangle& place);
    void AddFailure(Rectangle& place);
    void AddWaysOn(Rectangle& panel);
    void TryAgain();
    void GoBack();
    void OfferKeyboard(bool typing);

    Ref<WebView> view;
    Ref<Object> notice;
    State state = State::Empty;
    Address wantedAddress;
    /// The reason when there is no address.
    lumora::Failure::Kind whyNoAddress = lumora::Failure::Kind::OutsideFolder;
    /// `deadLink`: the address that has failed, where a link of the page has led to it.
    std::string wantedHtml, failure, deadLink;
    lumora::Failure reason;
    bool offline = false;
};

} // namespace lumora
