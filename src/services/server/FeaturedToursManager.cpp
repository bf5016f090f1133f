/*
 * Gets the menu's featured tours from the edition's own file or one of two server interfaces, and
 * keeps the last valid answer over runs. FetchTours first fills the list from the kept answer
 * through Recall, then returns early if that answer is recent, joins a running request, or starts
 * one through Ask. Ask applies the answer before it stores the text and its address, which Recall
 * compares in the next run. Callers who join a request wait in pendingCallbacks until FlushPending
 * tells them the result.
 */
#include "services/server/FeaturedToursManager.h"

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preferences.h"
#include "services/server/ApiClient.h"
#include "services/server/ApiConfig.h"
#include "services/server/AppConfigManager.h"
#include "services/server/ConnectOrvex.h"
#include "services/server/FeaturedTour.h"
#include "services/server/TourFeed.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

constexpr double cacheDurationSeconds = 300, appConfigWaitTimeoutSeconds = 3;
constexpr std::string_view keptReplyKey = "V2_FeaturedTours_Json", keptFromKey = "FeaturedToursFrom";

/// Applies {"tours": [{"url": "...", "title": "...", "author": "...", "image_url": "...", "is_asset_bundle": false}]}
std::string ApplyReply(std::string_view text, std::string_view address) {
    std::string error;
    auto reply = ParseJson(text, &error);
    if (!reply) return error;
    const Json* tours = reply->is_object() ? FindMember(*reply, "tours") : nullptr;
    if (!tours || !tours->is_array()) return "there is no list of tours in it";
    // Emptied only once the reply has proved to hold a list, so an answer of another shape leaves
    // both lists as they were.
    TourLists::xmlFilesFeatured.Clear();
    TourLists::xmlFilesAssetBundles.Clear();
    for (const Json& entry : *tours) {
        // An entry of another type is skipped without losing the rest, but still counts in the
        // total logged below: five entries with one bare number are logged as 5.
        if (!entry.is_object()) continue;
        FeaturedTour tour;
        bool isBundle = false;
        Fill(entry, "url", tour.url);
        Fill(entry, "title", tour.title);
        Fill(entry, "author", tour.author);
        Fill(entry, "image_url", tour.image);
        Fill(entry, "is_asset_bundle", isBundle);
        AddFeaturedTour(isBundle ? TourLists::xmlFilesAssetBundles : TourLists::xmlFilesFeatured, address, tour);
    }
    Log::Info("[FeaturedToursManager] Applied {} tours ({} featured, {} asset bundles)", tours->size(),
              TourLists::xmlFilesFeatured.Size(), TourLists::xmlFilesAssetBundles.Size());
    return {};
}

} // namespace

FeaturedToursManager& FeaturedToursManager::Instance() {
    if (!instance) instance = std::make_shared<FeaturedToursManager>();
    return *instance;
}

FeaturedToursManager::Source FeaturedToursManager::CurrentSource() {
    const AppSettings& edition = Customization::Get().appSettings;
    // The edition's own file goes before both servers, and the signed interface before the older
    // one.
    if (edition.customFeaturedTours) return Source::Feed;
    if (ApiConfig::IsV2Enabled()) return Source::Server;
    return edition.serverUrl.empty() ? Source::None : Source::OlderServer;
}

std::string FeaturedToursManager::AddressOf(Source source) {
    const AppSettings& edition = Customization::Get().appSettings;
    if (source == Source::Server) return ApiConfig::FeaturedToursEndpoint();
    if (source == Source::OlderServer) return edition.serverUrl;
    return preferences.FeaturedTours();
}

Routine FeaturedToursManager::FetchTours(std::function<void(bool)> onComplete) {
    // A reset during the request must not destroy this object, to which the answer belongs.
    std::shared_ptr<FeaturedToursManager> kept = instance;
    Source source = CurrentSource();
    auto tell = [&](bool success) {
        if (onComplete) onComplete(success);
    };
    if (source == Source::None) co_return tell(false);
    Recall(source, AddressOf(source));
    if (source == Source::Feed && ApiConfig::IsV2Enabled()) {
        co_await AwaitConfig();
        // The configuration may have changed the address. Recall then drops the old tours and
        // their time, so the check below lets a new request through.
        Recall(source, AddressOf(source));
    }
    // After an answer at second 100, a call at 399 is told true at once and one at 400 asks again.
    // Tours from an earlier run have no time, so they are shown but still asked for anew.
    if (lastFetchTime && Time::UnscaledNow() - *lastFetchTime < cacheDurationSeconds) co_return tell(true);
    if (isFetching) {
        pendingCallbacks.push_back(std::move(onComplete));
        co_return;
    }
    std::string error;
    {
        /// The routine of the first caller may end before the answer comes: then the destructor tells the others.
        struct Fetching {
            FeaturedToursManager& self;
            bool answered = false;
            ~Fetching() {
                if (instance.get() != &self) return; // reset meanwhile
                self.isFetching = false;
                if (!answered) self.FlushPending({}, false);
            }
        } fetching{*this};
        // There is no wait between the check of this flag and here, so two callers cannot both
        // start a request.
        isFetching = true;
        co_await EndOfFrame(); // so the menu that asks for the tours is drawn first
        co_await Ask(source, error);
        // Set for a failed answer too. The destructor then leaves the waiting callers to the
        // FlushPending below, which passes on the real result.
        fetching.answered = true;
    }
    if (!error.empty()) Log::Error("[FeaturedToursManager] Fetch failed: {}", error);
    FlushPending(onComplete, error.empty());
}

/// Waits for the server's configuration, which may name another address.
Routine FeaturedToursManager::AwaitConfig() const {
    // Goes on when a configuration is there, when an attempt has ended without one, or after three
    // seconds, so a silent server cannot hold up the tours for good.
    co_await Until(
        [] {
            AppConfigManager& config = AppConfigManager::Instance();
            return config.HasFetched() || (config.HasAttempted() && !config.IsFetching());
        },
        appConfigWaitTimeoutSeconds);
}

Routine FeaturedToursManager::Ask(Source source, std::string& error) {
    ApiResponse answer;
    // The address that was asked: if it changes meanwhile, these tours do not belong to the new one.
    std::string address;
    // If the address changes from A to B while A is being asked, the answer from A is dropped and
    // B is asked.
    do {
        address = AddressOf(source);
        if (address.empty()) {
            error = "customFeaturedTours is on, but there is no address";
            co_return;
        }
        if (source == Source::Server) {
            Json request{{"app_name", ApiConfig::AppName()},
                         {"device_type", ApiConfig::DeviceType()},
                         {"platform", "vr"},
                         {"version_code", AppInfo::appVersionCode}};
            answer = co_await ApiClient::Post(address, WriteJson(request));
        } else if (source == Source::Feed) {
            answer = co_await ApiClient::Get(address);
        } else {
            co_await ConnectOrvex::GetClientData("GetFeatured", answer);
        }
    } while (address != AddressOf(source));
    // Text that cannot be applied returns before anything is stored. The last valid answer stays
    // for the next run, and lastFetchTime is not renewed, so the next call asks again.
    error = answer.success ? Apply(source, answer.body, address) : answer.error;
    if (!error.empty()) co_return;
    Keep(source, answer.body);
    KeyValueStore::Get().SetText(keptFromKey, address);
    kept = std::move(answer.body);
    lastFetchTime = Time::UnscaledNow();
}

void FeaturedToursManager::Recall(Source source, const std::string& address) {
    // The first call compares with the address stored by an earlier run, later ones with that of
    // the previous call. If no address was ever stored, value_or makes the comparison succeed and
    // the stored text is used.
    if (std::exchange(recalled, true)) {
        if (address != lastAddress) {
            kept.clear();
            lastFetchTime.reset();
        }
    } else if (KeyValueStore::Get().GetText(keptFromKey).value_or(address) == address) {
        kept = source == Source::Server ? KeyValueStore::Get().GetText(keptReplyKey).value_or("")
                                        : preferences.featuredToursFallbackString.Get();
    } else if (source != Source::Server) {
        // The stored text belongs to another address, so the preference's standard value stands in
        // for it. For Source::Server there is no such value, and `kept` stays empty.
        kept = preferences.featuredToursFallbackString.Standard();
    }
    lastAddress = address;
    TourLists::xmlFilesFeatured.Clear();
    if (!kept.empty()) Apply(source, kept, address);
}

std::string FeaturedToursManager::Apply(Source source, std::string_view text, std::string_view address) {
    return source == Source::Server ? ApplyReply(text, address) : TourFeed::Apply(text, address);
}

void FeaturedToursManager::Keep(Source source, std::string_view text) {
    // The feed and the older server share one preference; the address under keptFromKey shows
    // where its text came from.
    if (source == Source::Server)
        KeyValueStore::Get().SetText(keptReplyKey, text);
    else
        preferences.featuredToursFallbackString.Set(std::string(text));
}

void FeaturedToursManager::FlushPending(const std::function<void(bool)>& first, bool success) {
    // Taken out before any callback runs, because a callback may call FetchTours and add to
    // pendingCallbacks during the loop.
    auto waiting = std::exchange(pendingCallbacks, {});
    if (first) first(success);
    for (auto& callback : waiting)
        if (callback) callback(success);
}

} // namespace lumora
