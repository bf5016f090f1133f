#pragma once

#include "engine/scene/Object.h"
#include "engine/web/BrowserProcess.h"
#include "engine/web/WebPage.h"

#include <map>

namespace lumora {

class BrowserPage;

/// The machine's browser, shared by all pages. It starts with the first page, and starts again with the next page after
/// it has died.
class Browser : public Component, public Singleton<Browser> {
public:
    /// On: pages can be examined from this machine, on port 9222.
    static inline bool debugging = false;
    /// The user's language, such as "de-AT": sites use it if they have it. Empty: the browser's own choice.
    static inline std::string language;
    /// How many seconds the browser may take to answer before it counts as hanging.
    static constexpr double patience = 20;

    static Browser& Get();
    void Awake() override { Claim(*this); }
    void Update() override;
    void OnDestroy() override;

    /// Opens a window for the page, and tells the page its session or the reason for a failure.
    void Admit(BrowserPage& page);
    /// For the next visitor: pages that open from now on know no cookies of earlier ones, nor what these have stored.
    void ForgetVisitor();
    /// Whether the page's window still knows those.
    bool IsOfEarlierVisitor(const BrowserPage& page) const;
    void CloseWindow(const std::string& target);
    /// Sends the events of this session to the page too: it belongs to one of the page's frames.
    void Route(const std::string& session, BrowserPage& page);

    /// Gets the result; null when the call has failed. An empty session means the browser itself.
    using Answer = std::function<void(const Json&)>;
    void Call(const std::string& session, const char* method, Json parameters = Json::object(), Answer answer = {});
    /// How pages introduce themselves.
    const std::string& UserAgent() const { return userAgent; }
    /// The browser's process; 0 while none runs.
    int ProcessId() const { return process ? process->Id() : 0; }

private:
    void Launch();
    void MakeContext(const TourReach& reach);
    void OpenWindow(BrowserPage& page);
    void Hear(const Json& message);
    void Attached(const Json& parameters);
    void CloseStrangers();
    void DropLeftContexts();
    void Lose(PageFailure::Kind why);

    std::unique_ptr<BrowserProcess> process;
    /// Processes that are ending: they are kept until they are gone, since no frame waits for that.
    std::vector<std::unique_ptr<BrowserProcess>> dying;
    std::string userAgent;
    /// The contexts of the pages of askers with the same limits: each has its own way into the network, and its own
    /// cookies. Without a name while the browser still makes it.
    std::map<TourReach, std::string> contexts;
    /// Those of earlier visitors. Each lives on until its last page is closed.
    std::vector<std::string> leftContexts;
    int lastCall = 0;
    struct OpenCall {
        std::string session;
        Answer answer;
        double since;
    };
    std::map<int, OpenCall> calls;
    std::vector<Ref<BrowserPage>> pages;
    std::map<std::string, Ref<BrowserPage>> sessions;
    /// The sessions of new windows by their targets, while it is not known which of them we have opened ourselves.
    std::map<std::string, std::string> newWindows;
    int windowsAsked = 0;
};

/// A text in a message, by its path ("/frame/url"); empty where there is none.
std::string TextAt(const Json& message, const char* path);

} // namespace lumora
