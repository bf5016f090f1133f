#include "engine/web/BrowserPage.h"

#include "engine/base/Clock.h"
#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/net/TourGate.h"
#include "engine/web/Browser.h"

#include <thread>

namespace lumora {

namespace {

const std::string& ScriptOfEveryDocument() {
    static const std::string script = ReadFile(Folders::Assets() / "web" / "document.js").value_or("");
    return script;
}

/// The number that pages get in `keyCode`; 0 for a name that is no key's.
int CodeOfNamedKey(std::string_view name) {
    static const std::map<std::string_view, int> codes{
        {"Backspace", 8},   {"Tab", 9},        {"Enter", 13}, {"Escape", 27},    {"PageUp", 33},
        {"PageDown", 34},   {"End", 35},       {"Home", 36},  {"ArrowLeft", 37}, {"ArrowUp", 38},
        {"ArrowRight", 39}, {"ArrowDown", 40}, {"Delete", 46}};
    auto found = codes.find(name);
    return found == codes.end() ? 0 : found->second;
}

/// The name under which the same browser presents itself on a phone.
std::string UserAgentOfPhone(std::string ofDesktop) {
    size_t open = ofDesktop.find('('), close = ofDesktop.find(')');
    if (open < close && close != ofDesktop.npos) ofDesktop.replace(open, close - open, "(Linux; Android 10; K");
    return Replace(std::move(ofDesktop), " Safari/", " Mobile Safari/");
}

/// The browser's "net::ERR_CONNECTION_REFUSED" as a failure.
Failure ReasonOf(std::string_view code) {
    using enum Failure::Kind;
    constexpr std::pair<std::string_view, Failure::Kind> known[] = {{"NAME_NOT_RESOLVED", ServerUnknown},
                                                                    {"CONNECTION_REFUSED", ServerUnreachable},
                                                                    {"ADDRESS_UNREACHABLE", ServerUnreachable},
                                                                    {"CONNECTION_TIMED_OUT", ServerSilent},
                                                                    {"TIMED_OUT", ServerSilent},
                                                                    {"CONNECTION_CLOSED", BrokenOff},
                                                                    {"CONNECTION_RESET", BrokenOff},
                                                                    {"EMPTY_RESPONSE", BrokenOff},
                                                                    {"TOO_MANY_REDIRECTS", Redirected},
                                                                    // with no words of its own
                                                                    {"HTTP_RESPONSE_CODE_FAILURE", Refused},
                                                                    {"SSL_PROTOCOL_ERROR", ServerUnsafe}};
    constexpr std::string_view prefix = "net::ERR_";
    // Files that it can't show are downloads for it, and it may load none.
    if (code == "net::ERR_ABORTED") return {UnknownKind, "files of this kind are not shown"};
    if (!code.starts_with(prefix)) return {Unknown, std::string(code)};
    code.remove_prefix(prefix.size());
    for (auto [name, kind] : known)
        if (code == name) return {kind};
    return {code.starts_with("CERT_") ? ServerUnproved : Unknown, LowerAscii(Replace(std::string(code), "_", " "))};
}

/// The browser follows its pages wherever they lead, so their limits are known before it opens them.
Pending<TourReach> FindLimits(const Address& address) {
    if (address.Reach() != TourReach::OfDisk()) return Pending<TourReach>::Of(address.Reach());
    auto [pending, giver] = Pending<TourReach>::Create();
    // Nobody waits for a name server that hangs when the program ends.
    std::thread([giver = giver, address] {
        PostToMain([giver, limits = TourGate::LimitsBehind(address)] { giver.Give(limits); });
    }).detach();
    return pending;
}

} // namespace

BrowserPage::BrowserPage() {
    pictures.onDecoded.Add(*this, [this](const Image& picture) { onPicture(picture); });
}

BrowserPage::~BrowserPage() { CloseWindow(); }

void BrowserPage::Call(const char* method, Json parameters, std::function<void(const Json&)> answer) {
    if (session.empty() || !Browser::Instance()) return;
    Browser::Answer guarded;
    if (answer)
        guarded = [self = Ref(*this), asked = session, answer](const Json& result) {
            if (self && self->session == asked) answer(result);
        };
    Browser::The().Call(session, method, std::move(parameters), std::move(guarded));
}

// The window.

void BrowserPage::Begin(const std::string& newTarget, const std::string& newSession) {
    target = newTarget;
    session = newSession;
    lastAsked = Time::UnscaledNow();
    Call("Inspector.enable", Json::object());
    Call("Emulation.setFocusEmulationEnabled", {{"enabled", true}});
    Prepare(session);
    SendSize();
    SendGround();
    RestartPictures();
    // Loads wait until the browser has done all this: a document that comes earlier lacks our script, or crashes its
    // process.
    answerOwed = true;
    Call("Runtime.evaluate", {{"expression", "0"}}, [this](auto&) {
        answerOwed = false;
        prepared = true;
        Navigate(wantedAddress);
    });
}

void BrowserPage::Prepare(const std::string& newSession) {
    Browser& browser = Browser::Get();
    auto call = [&](const char* method, Json parameters = Json::object()) {
        browser.Call(newSession, method, std::move(parameters));
    };
    call("Page.enable");
    call("Runtime.enable");
    call("Runtime.addBinding", {{"name", "lumoraHost"}});
    call("Page.addScriptToEvaluateOnNewDocument", {{"source", ScriptOfEveryDocument()}});
    call("Page.setInterceptFileChooserDialog", {{"enabled", true}});
    call("Emulation.setUserAgentOverride",
         {{"userAgent", asPhone ? UserAgentOfPhone(browser.UserAgent()) : browser.UserAgent()},
          {"acceptLanguage", Browser::language}});
    call("Fetch.enable", {{"patterns", Json::array({{{"resourceType", "Document"}}})}, {"handleAuthRequests", true}});
    // Only so does the browser say why a frame has not come.
    if (needsFrames) call("Network.enable", {{"maxTotalBufferSize", 0}, {"maxResourceBufferSize", 0}});
    call("Target.setAutoAttach", {{"autoAttach", true}, {"waitForDebuggerOnStart", true}, {"flatten", true}});
    call("Runtime.runIfWaitingForDebugger");
}

void BrowserPage::CloseWindow() {
    if (!target.empty() && Browser::Instance()) Browser::The().CloseWindow(target);
    target.clear();
    session.clear();
    for (auto& [number, script] : std::exchange(scripts, {})) script.Give({});
}

void BrowserPage::Leave() {
    CloseWindow();
    admitted = prepared = arriving = answerOwed = pressed = false;
    ForgetRealms([](auto&) { return true; });
}

void BrowserPage::Lost(const PageFailure& failure) {
    // A page that has failed already is not told again.
    if (!admitted) return;
    Leave();
    onFailed(failure);
}

void BrowserPage::SessionEnded(const std::string& ended) {
    if (ended == session) return Lost({PageFailure::Crashed});
    ForgetRealms([&](const Realm& realm) { return realm.first == ended; });
}

void BrowserPage::Step() {
    constexpr double askEvery = 2, waitForParts = 2;
    pictures.Step();
    if (session.empty()) return;
    if (pictures.HasSettled()) RestartPictures();
    double now = Time::UnscaledNow();
    if (questionsOpen > 0) lastAsked = now;
    if (readableSince && now - *readableSince > waitForParts) TellLoaded();
    if (answerOwed && now - lastAsked > Browser::patience) {
        // As long as a server owes the next document, the browser keeps our questions back.
        if (loadsAnswered != loadsAsked) return Lost({PageFailure::NotLoaded, {Failure::Kind::ServerSilent}});
        return Lost({PageFailure::Hangs});
    }
    if (answerOwed || now - lastAsked < askEvery) return;
    lastAsked = now;
    answerOwed = true;
    Call("Runtime.evaluate", {{"expression", "0"}}, [this](auto&) { answerOwed = false; });
}

// Size, sound and look.

void BrowserPage::SetLooks(const Looks& newLooks) {
    Looks old = std::exchange(looks, newLooks);
    if (old.size != looks.size || old.density != looks.density) SendSize();
    if (old.transparent != looks.transparent) SendGround();
    if (old.transparent != looks.transparent || old.seen != looks.seen) RestartPictures();
    if (old.volume != looks.volume)
        for (auto& realm : realms) SendVolume(realm);
}

void BrowserPage::SendSize() {
    // Pictures have the size of the window, whatever device the page believes it is on: so the page is scaled to the
    // window.
    glm::ivec2 pixels = glm::round(glm::vec2(looks.size) * looks.density);
    Call("Emulation.setDeviceMetricsOverride", {{"width", looks.size.x},
                                                {"height", looks.size.y},
                                                {"deviceScaleFactor", std::max(looks.density, 1.0f)},
                                                {"scale", looks.density},
                                                {"dontSetVisibleSize", true},
                                                {"mobile", false}});
    Call("Emulation.setVisibleSize", {{"width", pixels.x}, {"height", pixels.y}});
}

void BrowserPage::SendGround() {
    Call("Emulation.setDefaultBackgroundColorOverride",
         looks.transparent ? Json{{"color", {{"r", 0}, {"g", 0}, {"b", 0}, {"a", 0}}}} : Json::object());
}

void BrowserPage::RestartPictures() {
    Call("Page.stopScreencast", Json::object());
    if (looks.seen) Call("Page.startScreencast", {{"format", looks.transparent ? "png" : "jpeg"}, {"quality", 95}});
}

void BrowserPage::SendVolume(const Realm& realm) {
    if (auto* browser = Browser::Instance())
        browser->Call(realm.first, "Runtime.evaluate",
                      {{"expression", fmt::format("lumoraVolume({})", looks.volume)}, {"contextId", realm.second}});
}

// Documents.

void BrowserPage::Load(const Address& newAddress, const std::string& html) {
    if (html.empty() && !MayOpen(newAddress.Text()))
        return onFailed({PageFailure::NotLoaded, {Failure::Kind::BadAddress}});
    loadsAsked++; // what the last page still tells comes too late
    limits = html.empty() ? FindLimits(newAddress) : Pending<TourReach>::Of(newAddress.Reach());
    limits.Then([this, address = newAddress.Text(), html](const TourReach& found) { Open(found, address, html); });
}

void BrowserPage::Open(const TourReach& newReach, const std::string& newAddress, const std::string& html) {
    // A window keeps the limits and the cookies with which it was opened.
    if (admitted && (newReach != reach || Browser::Get().IsOfEarlierVisitor(*this))) Leave();
    reach = newReach;
    wantedAddress = newAddress;
    wantedHtml = html;
    if (prepared) return Navigate(wantedAddress);
    if (std::exchange(admitted, true)) return;
    admissions++;
    Browser::Get().Admit(*this);
}

bool BrowserPage::MayOpen(const std::string& to) const {
    bool onTheWeb = StartsWithIgnoringCase(to, "http://") || StartsWithIgnoringCase(to, "https://");
    if (onTheWeb && (!mayOpen || mayOpen(to))) return true;
    Log::Info("[BrowserPage] A page may not open {:.200}", WithoutSecrets(to));
    return false;
}

void BrowserPage::Navigate(const std::string& to) {
    Call("Page.navigate", {{"url", to}}, [this, load = ++loadsAsked](const Json& result) {
        if (load != loadsAsked) return;
        loadsAnswered = load;
        std::string error = result.is_null() ? "no valid address" : TextAt(result, "/errorText");
        ownLoader = TextAt(result, "/loaderId");
        // A load without a loader goes to another place in the same document.
        arriving = error.empty() && ownLoader.empty();
        if (error.empty()) return TellLoaded();
        onFailed({PageFailure::NotLoaded, WhyNotLoaded(wantedAddress, error)});
    });
}

Failure BrowserPage::WhyNotLoaded(const std::string& failed, std::string_view error) const {
    // The browser only knows that the gate has not let it through.
    Failure reason = Asker().Limited() ? TourGate::LastFailureWith(failed) : Failure();
    return reason ? reason : ReasonOf(error);
}

void BrowserPage::DecideRequest(const std::string& from, const Json& paused) {
    std::string to = TextAt(paused, "/request/url");
    Json answer{{"requestId", TextAt(paused, "/requestId")}};
    const char* method = "Fetch.continueRequest";
    // The browser may write the address differently from us.
    bool isGiven = !wantedHtml.empty() && TextAt(paused, "/frameId") == target &&
                   UnescapeUrl(LowerAscii(to)) == UnescapeUrl(LowerAscii(wantedAddress));
    if (isGiven) {
        method = "Fetch.fulfillRequest";
        answer["responseCode"] = 200;
        answer["responseHeaders"] = Json::array({{{"name", "Content-Type"}, {"value", "text/html; charset=utf-8"}}});
        answer["body"] = ToBase64(wantedHtml);
    } else if (!MayOpen(to)) {
        method = "Fetch.failRequest";
        answer["errorReason"] = "Aborted";
    }
    Browser::Get().Call(from, method, std::move(answer));
}

/// The browser's own dialogs are invisible.
void BrowserPage::AnswerDialog(const std::string& from, const Json& dialog) {
    auto answer = [from](bool yes) {
        if (auto* browser = Browser::Instance()) browser->Call(from, "Page.handleJavaScriptDialog", {{"accept", yes}});
    };
    constexpr int mostInARow = 5;
    std::string type = TextAt(dialog, "/type");
    bool isQuestion = type == "confirm", isShown = isQuestion || type == "alert";
    if (!isShown || !ask || ++spoken > mostInARow) return answer(type == "alert" || type == "beforeunload");
    questionsOpen++;
    ask(TextAt(dialog, "/message"), isQuestion, [answer](bool yes) {
        questionsOpen--;
        answer(yes);
    });
}

void BrowserPage::TellLoaded() {
    readableSince.reset();
    if (loadsAnswered != loadsAsked || !std::exchange(arriving, false)) return;
    constexpr auto* facts = R"(`${performance.getEntriesByType("navigation")[0]?.responseStatus} ${document.title}`)";
    Call("Runtime.evaluate", {{"expression", facts}}, [this, load = loadsAsked](const Json& result) {
        std::string told = TextAt(result, "/result/value");
        size_t gap = std::min(told.find(' '), told.size());
        status = ReadInteger(told.substr(0, gap)).value_or(0);
        title = Trim(std::string_view(told).substr(gap));
        if (load != loadsAsked) return;
        RestartPictures();
        onLoaded();
    });
}

void BrowserPage::Hear(const std::string& from, const std::string& method, const Json& parameters) {
    if (session.empty()) return;
    if (method == "Fetch.requestPaused") {
        DecideRequest(from, parameters);
    } else if (method == "Fetch.authRequired") {
        // The browser would ask in an invisible window, which keeps all clicks from this page and the next ones.
        bool ofServer = TextAt(parameters, "/authChallenge/source") != "Proxy";
        Json answer{{"response", ofServer ? "CancelAuth" : "Default"}};
        Browser::Get().Call(from, "Fetch.continueWithAuth",
                            {{"requestId", TextAt(parameters, "/requestId")}, {"authChallengeResponse", answer}});
    } else if (method.starts_with("Runtime.")) {
        HearOfRealms(from, method, parameters);
    } else if (method == "Target.attachedToTarget") {
        std::string inner = TextAt(parameters, "/sessionId");
        if (TextAt(parameters, "/targetInfo/type") != "iframe")
            return Browser::Get().Call(inner, "Runtime.runIfWaitingForDebugger");
        Browser::Get().Route(inner, *this);
        Prepare(inner);
    } else if (method == "Page.javascriptDialogOpening") {
        AnswerDialog(from, parameters);
    } else if (method == "Page.windowOpen") {
        std::string to = TextAt(parameters, "/url");
        if (followsNewWindows && parameters.value("userGesture", false) && MayOpen(to)) Navigate(to);
    } else if (method == "Network.loadingFailed") {
        if (TextAt(parameters, "/type") == "Document") frameError = TextAt(parameters, "/errorText");
    } else if (method == "Page.frameNavigated" && TextAt(parameters, "/frame/parentId") == target) {
        std::string unreachable = TextAt(parameters, "/frame/unreachableUrl");
        if (!needsFrames || unreachable.empty()) return;
        Failure reason = WhyNotLoaded(unreachable, frameError);
        reason.detail = WithoutSecrets(unreachable);
        Lost({PageFailure::NotLoaded, reason});
    } else if (from == session) {
        HearOfDocument(method, parameters);
    }
}

void BrowserPage::HearOfDocument(const std::string& method, const Json& parameters) {
    if (method == "Page.screencastFrame") {
        Call("Page.screencastFrameAck", {{"sessionId", parameters.value("sessionId", 0)}});
        pictures.Add(TextAt(parameters, "/data"));
    } else if (method == "Page.frameNavigated" && TextAt(parameters, "/frame/id") == target) {
        address = TextAt(parameters, "/frame/url");
        std::string unreachable = TextAt(parameters, "/frame/unreachableUrl");
        arriving = prepared && unreachable.empty();
        readableSince.reset();
        bool byLink = TextAt(parameters, "/frame/loaderId") != ownLoader;
        linkedAddress = byLink ? address : "";
        // Failures of our own loads are told with the answer to Navigate; this is for links.
        if (!arriving && loadsAnswered == loadsAsked && byLink)
            onFailed({PageFailure::NotLoaded, {Failure::Kind::Unknown, "a link leads nowhere"}, unreachable});
    } else if (method == "Page.domContentEventFired") {
        readableSince = Time::UnscaledNow();
    } else if (method == "Page.loadEventFired") {
        TellLoaded();
    } else if (method == "Page.frameStoppedLoading" && TextAt(parameters, "/frameId") == target) {
        // A document that has come to its end has told so before. What a film or a sound as a page still loads, its
        // player fetches.
        if (loadsAnswered == loadsAsked && !readableSince && std::exchange(arriving, false))
            onFailed({PageFailure::NotLoaded, {Failure::Kind::BrokenOff}, linkedAddress});
    } else if (method == "Inspector.targetCrashed") {
        Lost({PageFailure::Crashed});
    }
}

// Scripts.

void BrowserPage::HearOfRealms(const std::string& from, const std::string& method, const Json& parameters) {
    if (method == "Runtime.executionContextCreated") {
        if (TextAt(parameters, "/context/auxData/type") != "default") return;
        Realm realm(from, parameters["context"].value("id", 0));
        realms.insert(realm);
        if (TextAt(parameters, "/context/auxData/frameId") == target) topRealm = realm;
        return SendVolume(realm);
    }
    if (method == "Runtime.executionContextsCleared")
        return ForgetRealms([&](auto& realm) { return realm.first == from; });
    Realm realm(from, parameters.value("executionContextId", 0));
    if (method == "Runtime.executionContextDestroyed") return ForgetRealms([&](auto& other) { return other == realm; });
    if (method != "Runtime.bindingCalled") return;

    constexpr std::string_view message = "message:";
    constexpr size_t longest = 64 << 10;
    std::string said = TextAt(parameters, "/payload");
    if (said.starts_with(message) && topRealm == realm && said.size() < longest) onMessage(said.substr(message.size()));
    if (said == "plays") realmsThatPlay.insert(realm);
    if (said == "rests") realmsThatPlay.erase(realm);
    plays = !realmsThatPlay.empty();
    if (said == "field" && !std::exchange(realmWithField, realm)) onFieldFocus(true);
    if ((said == "no field" || said == "list") && realmWithField == realm) {
        realmWithField.reset();
        onFieldFocus(false);
    }
    if (said == "list")
        realmWithList = realm;
    else if (realmWithList == realm)
        realmWithList.reset();
    listIsOpen = bool(realmWithList);
}

void BrowserPage::ForgetRealms(const std::function<bool(const Realm&)>& which) {
    std::erase_if(realms, which);
    std::erase_if(realmsThatPlay, which);
    plays = !realmsThatPlay.empty();
    if (topRealm && which(*topRealm)) topRealm.reset();
    if (realmWithList && which(*realmWithList)) realmWithList.reset();
    listIsOpen = bool(realmWithList);
    if (!realmWithField || !which(*realmWithField)) return;
    realmWithField.reset();
    onFieldFocus(false);
}

Pending<std::string> BrowserPage::Run(const std::string& script) {
    if (session.empty()) return Pending<std::string>::Of({});
    auto [pending, giver] = Pending<std::string>::Create();
    int number = ++scriptsRun;
    scripts[number] = giver;
    Call("Runtime.evaluate", {{"expression", script}, {"returnByValue", true}, {"awaitPromise", true}},
         [this, number](const Json& result) {
             auto giver = scripts.extract(number).mapped();
             Json::json_pointer place("/result/value");
             if (!result.contains(place) || result.contains("exceptionDetails")) return giver.Give({});
             giver.Give(result[place].is_string() ? result[place].get<std::string>() : WriteJson(result[place]));
         });
    return pending;
}

// Pointers and keys.

void BrowserPage::Point(Touch touch, glm::vec2 point, int clicks) {
    if (touch != Touch::Move) pressed = touch == Touch::Down, spoken = 0;
    point *= looks.density;
    Call("Input.dispatchMouseEvent", {{"type", std::array{"mouseMoved", "mousePressed", "mouseReleased"}[int(touch)]},
                                      {"x", point.x},
                                      {"y", point.y},
                                      {"button", pressed || touch == Touch::Up ? "left" : "none"},
                                      {"buttons", int(pressed)},
                                      {"clickCount", touch == Touch::Move ? 0 : clicks}});
}

void BrowserPage::Scroll(glm::vec2 point, glm::vec2 pixels) {
    point *= looks.density;
    Call("Input.dispatchMouseEvent",
         {{"type", "mouseWheel"}, {"x", point.x}, {"y", point.y}, {"deltaX", pixels.x}, {"deltaY", pixels.y}});
}

void BrowserPage::Press(const PageKey& key) {
    spoken = 0;
    int code = CodeOfNamedKey(key.name);
    if (!code && ToUtf32(key.name).size() != 1) return Call("Input.insertText", {{"text", key.name}});
    std::string text = key.name == "Enter" ? "\r" : code || key.control ? "" : key.name;
    if (auto letter = static_cast<unsigned char>(key.name[0]); !code && (std::isalnum(letter) || letter == ' '))
        code = std::toupper(letter);
    constexpr int control = 2, shift = 8;
    Json event{{"type", text.empty() ? "rawKeyDown" : "keyDown"},
               {"key", key.name},
               {"text", text},
               {"windowsVirtualKeyCode", code},
               {"modifiers", key.control * control + key.shift * shift}};
    Call("Input.dispatchKeyEvent", event);
    event["type"] = "keyUp";
    Call("Input.dispatchKeyEvent", event);
}

} // namespace lumora
