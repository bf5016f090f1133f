#include "services/telemetry/MatomoAnalytics.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/net/Http.h"
#include "engine/scene/Object.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <map>

namespace lumora {

namespace {

const AppSettings& Counting() { return Customization::Get().appSettings; }

/// The name of a page. A tour on this device is named only by its folder: its path may reveal who the user is.
std::string PageOf(const std::string& node) {
    std::string folder = WithoutSecrets(RemoveFilenameFromUrl(TourState::currentTourXml));
    if (!IsWebAddress(folder))
        folder = Counting().matomoAppUrl + "/" + Path(folder).parent_path().filename().string() + "/";
    return folder + "index.html#" + node;
}

std::string TitleOf(const std::string& node) {
    std::string title = TourState::NodeValues(node)["userdata_title"];
    return title.empty() ? node : title;
}

/// The address of a tour's medium in a form that may be sent.
std::string Nameable(const std::string& address) {
    return IsWebAddress(address) ? WithoutSecrets(address) : Path(address).filename().string();
}

} // namespace

void MatomoAnalytics::Build() {
    const AppSettings& edition = Counting();
    if (edition.useAnalytics && !edition.matomoEndPoint.empty() && !edition.matomoAppUrl.empty() &&
        edition.matomoSiteId != 0)
        Object::Create("MatomoAnalytics").Add<MatomoAnalytics>();
}

void MatomoAnalytics::OnEnable() {
    EventManager::onTourBeforeNodeChanged.Add(*this, [this](auto& node, auto&) { PanoramaEvent(node); });
    EventManager::onVideoEvent.Add(*this, [this](auto& address, auto& title, auto& action, float seconds) {
        MediaEvent("Video", address, title, action, seconds);
    });
    EventManager::onWebEvent.Add(*this, [this](auto& address, auto& title, auto& action, float seconds) {
        MediaEvent("Website", address, title, action, seconds);
    });
    EventManager::onAnalytics.Add(*this, [this](auto& action, auto& values) {
        auto title = values.find("title");
        ClickEvent(action, title == values.end() ? "" : title->second);
    });
}

void MatomoAnalytics::OnDisable() {
    EventManager::onTourBeforeNodeChanged.Remove(*this);
    EventManager::onVideoEvent.Remove(*this);
    EventManager::onWebEvent.Remove(*this);
    EventManager::onAnalytics.Remove(*this);
}

void MatomoAnalytics::PanoramaEvent(const std::string& node) { Track(PageOf(node), {{"action_name", TitleOf(node)}}); }

void MatomoAnalytics::MediaEvent(const char* category, const std::string& address, const std::string& title,
                                 const std::string& action, float seconds) {
    std::string page = Nameable(address);
    Track(page, {{"action_name", page},
                 {"e_c", category},
                 {"e_a", action},
                 {"e_n", title},
                 {"e_v", std::to_string(int(seconds))}});
}

void MatomoAnalytics::ClickEvent(const std::string& action, const std::string& title) {
    const std::string& node = NodeState::currentNodeId;
    Track(PageOf(node), {{"action_name", TitleOf(node)}, {"e_c", "Tour"}, {"e_a", action}, {"e_n", title}});
}

void MatomoAnalytics::Track(std::string page, Parameters parameters) {
    if (!Consent::ToTracking()) return visitor.clear();
    constexpr size_t visitorDigits = 16;
    if (visitor.empty()) {
        bool nameless = Counting().anonymizeData || AppInfo::userDeviceSerial.empty();
        visitor = Sha256(nameless ? NewUuid() : AppInfo::userDeviceSerial).substr(0, visitorDigits);
        // Only the first request describes the device and its system.
        if (!Counting().anonymizeData)
            parameters.emplace_back("dimension1", AppInfo::userDeviceModel + ", " + AppInfo::userDeviceOs);
    }
    std::string address = Counting().matomoEndPoint;
    if (!address.ends_with(".php")) address += address.ends_with('/') ? "matomo.php" : "/matomo.php";
    address += fmt::format("?idsite={}&rec=1&apiv=1&send_image=0&_id={}&rand={}&url={}", Counting().matomoSiteId,
                           visitor, NewUuid().substr(0, 8), EscapeUrl(page));
    for (auto& [name, value] : parameters) address += "&" + name + "=" + EscapeUrl(value);
    StartRoutine(Send(std::move(address)));
}

Routine MatomoAnalytics::Send(std::string address) {
    constexpr double timeout = 20;
    HttpResponse answer = co_await Http::Get(Address::OfProgram(address), timeout);
    if (!answer.Ok()) Log::Info("[MatomoAnalytics] Error {}: {}", answer.status, answer.error);
}

} // namespace lumora
