#pragma once

#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "engine/scene/Routine.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// What the edition's server sets for all its devices: a start tour, messages, where the featured tours are. The last
/// good answer is kept over runs; none other changes anything. Main thread only.
class AppConfigManager {
public:
    /// The program's own, made on first use.
    static AppConfigManager& Instance();
    /// Knows what an earlier run has kept, and applies nothing.
    AppConfigManager();

    /// `onComplete` hears once whether a configuration has come and been applied. While one is on its way, another
    /// call hears false at once.
    Routine FetchConfig(std::function<void(bool)> onComplete = {});
    bool IsFetching() const { return isFetching; }
    /// In this run.
    bool HasFetched() const { return hasFetched; }
    bool HasAttempted() const { return hasAttempted; }

    /// For whoever learns which version the server has now. True when that is newer than all that was known.
    bool UpdateConfigVersion(int received);
    /// The newest one that is known of.
    int CachedConfigVersion() const { return cachedConfigVersion; }
    /// There is a newer one: fetch it.
    Event<> onConfigVersionStale;
    Event<> onConfigApplied;

    /// Empty where the server names none.
    std::string GetStartTourUrl() const;
    /// None: the server says nothing of it.
    std::optional<std::string> SplashMessage() const;

    /// As at the start of the program. For tests.
    static void Reset() { instance.reset(); }

private:
    /// Gives the reason when it is no configuration, and nothing changes then.
    std::string Take(const std::string& text);
    void ApplyConfig();
    void ApplyFeaturedUrl();
    void ApplyServerSettings() const;

    static inline std::unique_ptr<AppConfigManager> instance;
    /// Null without one.
    std::shared_ptr<const Json> config;
    int cachedConfigVersion = 0, fetchedVersion = 0;
    bool isFetching = false, hasFetched = false, hasAttempted = false, staleSignaledDuringFetch = false;
    /// The edition's, while the server's stands in its place.
    std::optional<std::string> originalServerFeaturedUrl;
};

} // namespace lumora
