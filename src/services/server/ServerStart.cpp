#include "services/server/ServerStart.h"

#include "content/InternetManager.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/SplashMessage.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/preferences/Consent.h"
#include "foundation/preferences/ServerSettings.h"
#include "services/server/ApiConfig.h"
#include "services/server/AppConfigManager.h"
#include "services/server/ConnectOrvex.h"
#include "services/server/FeaturedToursManager.h"
#include "state/tour/TourState.h"

namespace lumora {

void ServerStart::Start() {
    if (ApiConfig::IsV2Enabled()) {
        ListenForFailures();
        StartRoutine(Configure());
        return;
    }
    StartupSequence::firstPhaseDone = StartupSequence::configurationDone = true;
    if (Customization::Get().appSettings.serverUrl.empty()) return;
    ListenForFailures();
    StartRoutine(AskOlderServer());
}

void ServerStart::ListenForFailures() {
    InternetManager::onInternetAvailable.Add(*this, [this] {
        AppConfigManager& config = AppConfigManager::Instance();
        bool isAnswered = ApiConfig::IsV2Enabled() ? config.HasFetched() || config.IsFetching()
                                                   : ConnectOrvex::clientDataLoaded || Consent::IsMissing();
        if (!isAnswered) StartRoutine(AskAgain());
    });
    // Only the start tour may be replaced when it does not open: later tours are the viewer's own choice.
    EventManager::onTourFailed.Add(*this, [this](auto&) {
        if (!Customization::Get().appSettings.autoStart || hasOpened) return;
        ConnectOrvex::startTourFailed = true;
        if (!TourState::MenuAllowed() && !asking.Running()) asking = StartRoutine(AskUntilOpen());
    });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        hasOpened = true;
        ConnectOrvex::startTourFailed = false;
        asking.Stop();
    });
}

Routine ServerStart::AskAgain() {
    if (ApiConfig::IsV2Enabled()) {
        co_await AppConfigManager::Instance().FetchConfig();
        ApplyStartValues();
    } else {
        ApiResponse answer;
        co_await ConnectOrvex::GetClientData("Start", answer);
    }
}

/// While the message about the tour stands, no further onTourFailed comes.
Routine ServerStart::AskUntilOpen() {
    for (;;) {
        co_await RealSeconds(30);
        co_await AskAgain();
    }
}

Routine ServerStart::Configure() {
    AppConfigManager& config = AppConfigManager::Instance();
    config.onConfigVersionStale.Add(*this, [this, &config] {
        if (!config.IsFetching()) StartRoutine(config.FetchConfig());
    });
    StartRoutine(config.FetchConfig([this](bool) { fetched = true; }));
    co_await Until([] { return !Consent::IsMissing(); });
    StartupSequence::firstPhaseDone = true;
    co_await Until([this] { return fetched; });
    ApplyStartValues();
    StartupSequence::configurationDone = true;
}

/// Applies the start settings, also those that an earlier run has stored.
void ServerStart::ApplyStartValues() {
    AppConfigManager& config = AppConfigManager::Instance();
    auto message = config.SplashMessage();
    if (!message) return; // no configuration has ever come
    SplashMessage::Set(*message);
    ServerSettings::Decide(preferences.autoStartAddress, config.GetStartTourUrl());
}

/// Also takes the server's lists of tours, unless the edition has a file of its own for them.
Routine ServerStart::AskOlderServer() {
    co_await Until([] { return !Consent::IsMissing(); });
    if (!Customization::Get().appSettings.customFeaturedTours) {
        co_await FeaturedToursManager::Instance().FetchTours();
        co_return;
    }
    ApiResponse answer;
    co_await ConnectOrvex::GetClientData("Start", answer);
}

} // namespace lumora
