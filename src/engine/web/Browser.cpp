#include "engine/web/Browser.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/sound/SoundMixer.h"
#include "engine/web/BrowserPage.h"

#include <unistd.h>

namespace lumora {

namespace {

/// An address at which nobody listens. Whatever is switched off, the browser still calls its maker: so this is the
/// proxy of its own requests, and only the pages' context gets a real one.
constexpr const char* deadEnd = "http://127.0.0.1:1";

std::vector<std::string> BrowserSwitches() {
    std::vector<std::string> switches{"--headless",
                                      "--no-startup-window",
                                      "--no-first-run",
                                      "--disable-extensions",
                                      "--disable-component-extensions-with-background-pages",
                                      "--disable-background-networking",
                                      "--disable-component-update",
                                      "--disable-sync",
                                      "--disable-backgrounding-occluded-windows",
                                      "--disable-features=Translate,MediaRouter,BackForwardCache",
                                      "--password-store=basic",
                                      "--deny-permission-prompts",
                                      "--autoplay-policy=no-user-gesture-required",
                                      "--force-color-profile=srgb",
                                      fmt::format("--proxy-server={}", deadEnd)};
    if (geteuid() == 0) switches.push_back("--no-sandbox"); // the sandbox does not work for root
    // Calls between pages (WebRTC) would go past the proxy.
    if (Http::KeptToThisMachine()) switches.push_back("--webrtc-ip-handling-policy=disable_non_proxied_udp");
    if (!SoundMixer::useSoundCard) switches.push_back("--mute-audio");
    if (Browser::debugging) switches.push_back("--remote-debugging-port=9222");
    return switches;
}

/// The proxy settings for pages: the same as for the player's own requests.
Json ContextOfPages() {
    if (Http::KeptToThisMachine()) return {{"proxyServer", deadEnd}};
    auto firstOf = [](std::initializer_list<const char*> names, const char* otherwise) -> std::string {
        for (const char* name : names)
            if (const char* value = std::getenv(name); value && *value) return value;
        return otherwise;
    };
    std::string proxy = firstOf({"https_proxy", "HTTPS_PROXY", "http_proxy", "all_proxy"}, "direct://");
    if (proxy.ends_with('/') && !proxy.ends_with("//")) proxy.pop_back();
    return {{"proxyServer", proxy}, {"proxyBypassList", firstOf({"no_proxy", "NO_PROXY"}, "")}};
}

} // namespace

std::string TextAt(const Json& message, const char* path) {
    Json::json_pointer place(path);
    return message.contains(place) && message[place].is_string() ? message[place].get<std::string>() : "";
}

Browser& Browser::Get() { return Instance() ? *Instance() : Object::Create("Browser").Add<Browser>(); }

void Browser::OnDestroy() {
    calls.clear();
    process.reset();
    dying.clear();
}

void Browser::Admit(BrowserPage& page) {
    if (!process) Launch();
    if (!process) return page.Lost({PageFailure::NoBrowser});
    if (std::ranges::find(pages, &page, &Ref<BrowserPage>::Get) == pages.end()) pages.emplace_back(page);
    if (!context.empty()) OpenWindow(page);
}

void Browser::Launch() {
    Path program = BrowserProcess::FindProgram();
    if (program.empty()) return;
    Log::Info("[Browser] Starting {}", program.string());
    process = std::make_unique<BrowserProcess>(program, BrowserSwitches());
    // Every new window waits for our permission: so a window that a page opens is closed before it has asked for
    // anything.
    Call({}, "Target.setAutoAttach",
         {{"autoAttach", true},
          {"waitForDebuggerOnStart", true},
          {"flatten", true},
          {"filter", Json::array({{{"type", "page"}}})}});
    Call({}, "Browser.getVersion", Json::object(),
         [this](const Json& version) { userAgent = Replace(TextAt(version, "/userAgent"), "Headless", ""); });
    Call({}, "Target.createBrowserContext", ContextOfPages(), [this](const Json& made) {
        context = TextAt(made, "/browserContextId");
        if (context.empty()) return Lose(PageFailure::Crashed);
        Call({}, "Browser.setDownloadBehavior", {{"behavior", "deny"}, {"browserContextId", context}});
        for (auto& page : pages)
            if (page) OpenWindow(*page);
    });
}

void Browser::OpenWindow(BrowserPage& page) {
    windowsAsked++;
    Call({}, "Target.createTarget", {{"url", "about:blank"}, {"browserContextId", context}, {"newWindow", true}},
         [this, page = Ref(page)](const Json& made) {
             windowsAsked--;
             if (page) {
                 auto window = newWindows.extract(TextAt(made, "/targetId"));
                 if (window) Route(window.mapped(), *page);
                 window ? page->Begin(window.key(), window.mapped()) : page->Lost({PageFailure::Crashed});
             }
             CloseStrangers();
         });
}

void Browser::Attached(const Json& parameters) {
    newWindows[TextAt(parameters, "/targetInfo/targetId")] = TextAt(parameters, "/sessionId");
    CloseStrangers();
}

void Browser::CloseStrangers() {
    if (windowsAsked > 0) return;
    for (auto& [target, session] : std::exchange(newWindows, {})) {
        // While a window waits, the script that has opened it waits too. So the window may go on, with all its requests
        // held back.
        Call(session, "Fetch.enable");
        Call(session, "Runtime.runIfWaitingForDebugger");
        CloseWindow(target);
    }
}

/// The call wants an answer, so that a browser that hangs as a whole is noticed.
void Browser::CloseWindow(const std::string& target) {
    Call({}, "Target.closeTarget", {{"targetId", target}}, [](const Json&) {});
}

void Browser::Route(const std::string& session, BrowserPage& page) { sessions[session] = page; }

void Browser::Call(const std::string& session, const char* method, Json parameters, Answer answer) {
    if (!process) return;
    Json message{{"id", ++lastCall}, {"method", method}, {"params", std::move(parameters)}};
    if (!session.empty()) message["sessionId"] = session;
    if (answer) calls[lastCall] = {session, std::move(answer), Time::UnscaledNow()};
    process->Send(message);
}

void Browser::Update() {
    std::erase_if(dying, [](auto& other) { return other->Gone(); });
    std::erase_if(pages, [](auto& page) { return !page; });
    if (!process) return;
    for (const Json& message : process->Receive())
        if (process) Hear(message);
    if (!process) return;
    if (process->Silent()) return Lose(PageFailure::Crashed);

    // The browser may take long to start on a slow machine.
    double overdue = Time::UnscaledNow() - (context.empty() ? 3 : 1) * patience;
    if (std::ranges::any_of(calls,
                            [&](auto& call) { return call.second.session.empty() && call.second.since < overdue; }))
        return Lose(PageFailure::Hangs);
    for (auto& page : std::vector(pages))
        if (page) page->Step();
}

void Browser::Hear(const Json& message) {
    static const Json nothing;
    auto member = [&](const char* name) -> const Json& { return message.contains(name) ? message[name] : nothing; };
    if (int id = 0; Fill(message, "id", id)) {
        if (auto call = calls.extract(id)) call.mapped().answer(member("result"));
        return;
    }
    std::string method = TextAt(message, "/method"), session = TextAt(message, "/sessionId");
    if (method == "Target.attachedToTarget" && session.empty()) return Attached(member("params"));
    std::string ended = method == "Target.detachedFromTarget" ? TextAt(message, "/params/sessionId") : "";
    auto found = sessions.find(ended.empty() ? session : ended);
    Ref<BrowserPage> page = found == sessions.end() ? nullptr : found->second;
    if (ended.empty()) return page ? page->Hear(session, method, member("params")) : void();
    sessions.erase(ended);
    std::erase_if(calls, [&](auto& call) { return call.second.session == ended; });
    if (page) page->SessionEnded(ended);
}

void Browser::Lose(PageFailure::Kind why) {
    Log::Info("[Browser] It {}", why == PageFailure::Hangs ? "hangs, and is ended" : "has ended");
    process->Kill();
    dying.push_back(std::move(process));
    context.clear();
    calls.clear();
    sessions.clear();
    newWindows.clear();
    windowsAsked = 0;
    for (auto& page : std::exchange(pages, {}))
        if (page) page->Lost({why});
}

} // namespace lumora
