#pragma once

#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "engine/scene/Routine.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// The settings that the edition's server has for all its devices: a start tour, messages, the address of the featured
/// tours. The last valid answer is kept over runs; invalid ones change nothing. Main thread only.
class AppConfigManager {
public:
    /// The program's own manager, made on first use.
    static AppConfigManager& Instance();
    /// Reads the configuration that an earlier run has stored, but does not apply it.
    AppConfigManager();

    /// `onComplete` is called once, with true when a configuration has come and was applied. While a request is under
    /// way, another call gets false at once.
    Routine FetchConfig(std::function<void(bool)> onComplete = {});
    bool IsFetching() const { return isFetching; }
    /// True when a configuration has come in this run.
    bool HasFetched() const { return hasFetched; }
    bool HasAttempted() const { return hasAttempted; }

    /// Call this when the server's current version becomes known. True when it is newer than all known ones.
    bool UpdateConfigVersion(int received);
    /// The newest version that is known.
    int CachedConfigVersion() const { return cachedConfigVersion; }
    /// Raised when there is a newer version: fetch it.
    Event<> onConfigVersionStale;
    Event<> onConfigApplied;

    /// Empty when the server names no tour.
    std::string GetStartTourUrl() const;
    /// None without a configuration; empty when the server has no such message.
    std::optional<std::string> SplashMessage() const;

    /// Returns to the state at the program's start. For tests.
    static void Reset() { instance.reset(); }

private:
    /// Takes over a configuration. When the text is none, nothing changes and the reason is returned.
    std::string Take(const std::string& text);
    void ApplyConfig();
    void ApplyFeaturedUrl();
    void ApplyServerSettings() const;

    static inline std::unique_ptr<AppConfigManager> instance;
    /// Null without a configuration.
    std::shared_ptr<const Json> config;
    int cachedConfigVersion = 0, fetchedVersion = 0;
    bool isFetching = false, hasFetched = false, hasAttempted = false, staleSignaledDuringFetch = false;
    /// The edition's own address, while the server's replaces it.
    std::optional<std::string> originalServerFeaturedUrl;
};

} // namespace lumora
