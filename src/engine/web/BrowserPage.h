#pragma once

#include "engine/base/Json.h"
#include "engine/web/PagePictures.h"
#include "engine/web/WebPage.h"

#include <map>
#include <set>

namespace lumora {

/// A page in an invisible window of the Browser. The window has a session of the DevTools protocol, and so has every
/// frame in it that comes from another site.
class BrowserPage : public WebPage {
public:
    BrowserPage();
    ~BrowserPage() override;

    void SetLooks(const Looks& newLooks) override;
    void Load(const Address& newAddress, const std::string& html) override;
    Pending<std::string> Run(const std::string& script) override;
    void Point(Touch touch, glm::vec2 point, int clicks) override;
    void Scroll(glm::vec2 point, glm::vec2 pixels) override;
    void Press(const PageKey& key) override;

private:
    friend class Browser;
    const TourReach& Asker() const { return reach; }
    void Begin(const std::string& newTarget, const std::string& newSession);
    void Hear(const std::string& from, const std::string& method, const Json& parameters);
    void SessionEnded(const std::string& ended);
    /// Called when the window can no longer be used.
    void Lost(const PageFailure& failure);
    void Step();

    /// Where the scripts of one document run: a session, and a number within it.
    using Realm = std::pair<std::string, int>;
    /// Calls the window. The answer is dropped when the window has ended meanwhile.
    void Call(const char* method, Json parameters, std::function<void(const Json&)> answer = {});
    void Prepare(const std::string& newSession);
    void SendSize();
    void SendGround();
    void RestartPictures();
    void SendVolume(const Realm& realm);
    void Open(const TourReach& newReach, const std::string& newAddress, const std::string& html);
    void Navigate(const std::string& to);
    void HearOfDocument(const std::string& method, const Json& parameters);
    void HearOfRealms(const std::string& from, const std::string& method, const Json& parameters);
    void ForgetRealms(const std::function<bool(const Realm&)>& which);
    void AnswerDialog(const std::string& from, const Json& dialog);
    void DecideRequest(const std::string& from, const Json& paused);
    bool MayOpen(const std::string& to) const;
    void TellLoaded();
    /// `error` is the browser's own word.
    Failure WhyNotLoaded(const std::string& failed, std::string_view error) const;
    void CloseWindow();
    void Leave();

    Looks looks;
    PagePictures pictures;
    /// The window, which is also the page's top frame; both are empty when there is none.
    std::string target, session;
    /// The browser's context in which the window is; empty until it is asked for.
    std::string context;
    bool admitted = false, prepared = false, pressed = false;
    int admissions = 0;
    TourReach reach;
    /// Those of the page that is to come, until its server is found.
    Pending<TourReach> limits;
    std::string wantedAddress, wantedHtml;
    /// Count the loads that were asked for, and those that the browser has answered.
    int loadsAsked = 0, loadsAnswered = 0;
    /// The browser's name for the last load.
    std::string ownLoader;
    /// Why the last document of a frame has not come, in the browser's words.
    std::string frameError;
    /// Where the present document has come from, if a link has led there.
    std::string linkedAddress;
    /// `arriving`: a document has come, and nobody has been told yet. `readableSince`: since when it can be read,
    /// though parts of it are missing.
    bool arriving = false;
    std::optional<double> readableSince;
    std::set<Realm> realms, realmsThatPlay;
    std::optional<Realm> topRealm, realmWithField, realmWithList;
    /// Scripts that have not answered yet, by their number.
    std::map<int, Pending<std::string>::Giver> scripts;
    int scriptsRun = 0;
    /// When the page was last asked whether it still answers.
    double lastAsked = 0;
    bool answerOwed = false;
    /// The questions of all pages that wait for their users: each stops the scripts of every page of its site.
    static inline int questionsOpen = 0;
    /// How often the page has spoken since its user last did something. One that never ends would keep the player.
    int spoken = 0;
};

} // namespace lumora
