#pragma once

#include "engine/web/WebView.h"

namespace lumora {

/// A web page as the player shows it, wherever that is: a turning ring until it has come, a few words when it won't,
/// keys for its fields. What it posts goes to `EventManager::onWebViewMessage`, and so to the open tour.
class PageFrame : public Component {
public:
    /// It fills the rectangle.
    static PageFrame& AddTo(Rectangle& place);

    /// `address` is one that a browser can open (PageAddressOf). With `html`, that is shown as if it came from there.
    void Show(std::string address, std::string html = {});
    WebView& View() const { return *view; }

    enum class State { Empty, Loading, Shown, Failed };
    State GetState() const { return state; }
    /// After each Show, and when it fails later on.
    Event<bool /*shown*/> onSettled;
    /// What the viewer reads while it has failed.
    const std::string& Failure() const { return failure; }
    /// Of the document that it shows now; empty while that is not `trusted`.
    std::string PageAddress() const { return trusted ? view->Page().address : ""; }
    bool trusted = true;

    bool useKeyboard = true, keyboardAutoHide = true;
    /// In place of the player's own: they build below the object that they are given.
    std::function<void(Object&)> buildLoader, buildError;
    /// Hears what the page posts, in place of the open tour.
    std::function<void(const std::string&)> takeMessage;

private:
    void SetState(State newState);
    void Fail(const PageFailure& why);
    void AddLoader(Rectangle& place);
    void AddFailure(Rectangle& place);
    void OfferKeyboard(bool typing);

    Ref<WebView> view;
    Ref<Object> notice;
    State state = State::Empty;
    std::string wantedAddress, wantedHtml, failure;
    bool offline = false;
};

} // namespace lumora
