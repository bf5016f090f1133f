#include "engine/web/Browser.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/NetworkProxy.h"
#include "engine/net/TourGate.h"
#include "engine/scene/Pace.h"
#include "engine/sound/SoundMixer.h"
#include "engine/web/BrowserPage.h"

#include <unistd.h>

namespace lumora {

namespace {

/// An address at which nobody listens. Whatever is switched off, the browser still calls its maker: so this is the
/// proxy of its own requests, and only the contexts of pages get a real one.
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
                                      "--disable-features=Translate,MediaRouter,BackForwardCache,"
                                      "AutofillServerCommunication",
                                      "--password-store=basic",
                                      "--deny-permission-prompts",
                                      "--autoplay-policy=no-user-gesture-required",
                                      "--force-color-profile=srgb",
                                      fmt::format("--proxy-server={}", deadEnd)};
    // Calls between pages (WebRTC) would go past the proxy. There is no such setting for one context alone.
    switches.push_back("--webrtc-ip-handling-policy=disable_non_proxied_udp");
    if (geteuid() == 0) switches.push_back("--no-sandbox"); // the sandbox does not work for root
    if (!SoundMixer::useSoundCard) switches.push_back("--mute-audio");
    if (Browser::debugging) switches.push_back("--remote-debugging-port=9222");
    return switches;
}

/// The way into the network for the pages of one asker. Where there are limits it leads through the gate, also to this
/// machine. The gate finds the network's own proxy, too.
Json WayFor(const TourReach& reach) {
    bool isFree = !reach.Limited();
    if (isFree && Http::KeptToThisMachine()) return {{"proxyServer", deadEnd}};
    if (isFree && !NetworkProxy::Exists()) return {{"proxyServer", "direct://"}};
    std::string gate = TourGate::AddressFor(reach);
    return {{"proxyServer", gate.empty() ? deadEnd : gate}, {"proxyBypassList", isFree ? "" : "<-loopback>"}};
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
    page.context.clear();
    auto [context, isNew] = contexts.try_emplace(page.Asker());
    if (isNew) return MakeContext(page.Asker());
    if (!context->second.empty()) OpenWindow(page);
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
}

void Browser::MakeContext(const TourReach& reach) {
    Call({}, "Target.createBrowserContext", WayFor(reach), [this, reach](const Json& made) {
        std::string context = contexts[reach] = TextAt(made, "/browserContextId");
        if (context.empty()) return Lose(PageFailure::Crashed);
        Call({}, "Browser.setDownloadBehavior", {{"behavior", "deny"}, {"browserContextId", context}});
        for (auto& page : pages)
            if (page && page->Asker() == reach && page->context.empty()) OpenWindow(*page);
    });
}

void Browser::ForgetVisitor() {
    std::erase_if(contexts, [this](auto& context) {
        if (context.second.empty()) return false; // nobody has used it yet
        leftContexts.push_back(context.second);
        return true;
    });
}

bool Browser::IsOfEarlierVisitor(const BrowserPage& page) const {
    return std::ranges::find(leftContexts, page.context) != leftContexts.end();
}

void Browser::DropLeftContexts() {
    std::erase_if(leftContexts, [this](const std::string& context) {
        if (std::ranges::any_of(pages, [&](auto& page) { return page && page->context == context; })) return false;
        Call({}, "Target.disposeBrowserContext", {{"browserContextId", context}});
        return true;
    });
}

void Browser::OpenWindow(BrowserPage& page) {
    windowsAsked++;
    page.context = contexts[page.Asker()];
    Call({}, "Target.createTarget", {{"url", "about:blank"}, {"browserContextId", page.context}, {"newWindow", true}},
         [this, page = Ref(page), admission = page.admissions](const Json& made) {
             windowsAsked--;
             if (page && page->admissions == admission) {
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

/// The browser agrees, but keeps a window whose next document is just coming. Only when it knows the window no more,
/// the window is gone.
void Browser::CloseWindow(const std::string& target) {
    Call({}, "Target.closeTarget", {{"targetId", target}}, [this, target](const Json& agreed) {
        if (agreed.is_null()) return;
        Pace::Stir();
        CloseWindow(target);
    });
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
    DropLeftContexts();

    // The browser may take long to start on a slow machine.
    bool starts = std::ranges::all_of(contexts, [](auto& context) { return context.second.empty(); });
    double overdue = Time::UnscaledNow() - (starts ? 3 : 1) * patience;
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
    contexts.clear();
    leftContexts.clear();
    calls.clear();
    sessions.clear();
    newWindows.clear();
    windowsAsked = 0;
    for (auto& page : std::exchange(pages, {}))
        if (page) page->Lost({why});
}

} // namespace lumora
