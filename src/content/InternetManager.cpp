#include "content/InternetManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/NetworkTools.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// In seconds.
constexpr double routeInterval = 3, serverInterval = 30, serverTimeout = 5, patienceBeforeWarning = 5;

/// Whether the address is answered from this machine's own network. The open tour knows the machine that it has come
/// from, whatever its server is called.
bool IsNear(std::string_view address) {
    std::string server = GetMainAddress(address);
    const Address& tour = TourState::tour;
    return IsLoopback(address) || NetworkTools::IsAccessibleIPAddress(server) ||
           (tour.Reach().HasPrivateOrigin() && server == GetMainAddress(tour.Text()));
}

bool InternetIsNeeded() {
    if (Customization::Get().appSettings.internetRequired) return true;
    const std::string& tour = TourState::currentTourXml;
    return IsWebAddress(tour) && !IsNear(tour) && !StateManager::IsMenu();
}

} // namespace

bool InternetManager::IsOutOfReach(std::string_view address) {
    return IsWebAddress(address) && !(Http::MayReach(address) && (internetAccessible || IsNear(address)));
}

void InternetManager::Awake() {
    if (!Claim(*this)) return;
    internetAllowed = Customization::Get().appSettings.allowInternet;
    internetAccessible = internetAllowed && !route().empty();
    if (internetAllowed) StartRoutine(Watch());
    StartRoutine(Warn());
}

void InternetManager::OnDestroy() {
    if (Instance() == this) internetAccessible = internetAllowed = true;
}

Routine InternetManager::Watch() {
    const AppSettings& settings = Customization::Get().appSettings;
    std::string server = settings.serverUrlV2.empty() ? settings.serverUrl : settings.serverUrlV2, lastRoute;
    for (double lastAsked = 0;; co_await RealSeconds(routeInterval)) {
        bool changed = std::exchange(lastRoute, route()) != lastRoute;
        if (server.empty()) {
            Set(!lastRoute.empty());
        } else if (changed || (!internetAccessible && Time::Real() - lastAsked >= serverInterval)) {
            lastAsked = Time::Real();
            Set((co_await Http::Send(
                     {.address = Address::OfProgram(server), .method = "HEAD", .timeout = serverTimeout}))
                    .status != 0);
        }
    }
}

Routine InternetManager::Warn() {
    auto missed = [] { return !internetAccessible && InternetIsNeeded(); };
    while (true) {
        co_await Until([] { return !internetAccessible; });
        co_await Until([] { return internetAccessible; }, patienceBeforeWarning);
        while (!internetAccessible && !missed()) co_await RealSeconds(1);
        if (internetAccessible) continue;
        Dialogs::Get().ShowDialog("NoInternet", {}, {});
        while (missed()) co_await RealSeconds(0.25);
        Dialogs::Get().CloseDialog("NoInternet");
    }
}

void InternetManager::Set(bool accessible) {
    if (std::exchange(internetAccessible, accessible) == accessible) return;
    Log::Info("[InternetManager] The internet is {}", accessible ? "back" : "gone");
    onInternetChanged(accessible);
    if (accessible) onInternetAvailable();
}

} // namespace lumora
