#pragma once

#include "engine/scene/Routine.h"

#include <memory>
#include <string>
#include <vector>

namespace lumora {

/// Fills the menu's list of featured tours from the edition's own file of them, or else from its server. The last good
/// answer is kept over runs and stands in the list at once. Main thread only.
class FeaturedToursManager {
public:
    /// The program's own, made on first use.
    static FeaturedToursManager& Instance();

    /// What is kept is in the list when this first waits. `onComplete` hears once whether the list is up to date; an
    /// answer counts as that for five minutes, and calls meanwhile share it. Without a server there is nothing to do.
    Routine FetchTours(std::function<void(bool)> onComplete = {});
    bool IsFetching() const { return isFetching; }

    /// As at the start of the program. For tests.
    static void Reset() { instance.reset(); }

private:
    enum class Source { None, Feed, Server, OlderServer };
    static Source CurrentSource();
    static std::string AddressOf(Source source);

    Routine AwaitConfig() const;
    Routine Ask(Source source, std::string& error);
    /// Forgets what came from elsewhere.
    void Recall(Source source, const std::string& address);
    /// Gives the reason when there are no tours in it, and nothing changes then.
    static std::string Apply(Source source, std::string_view text, std::string_view address);
    static void Keep(Source source, std::string_view text);
    void FlushPending(const std::function<void(bool)>& first, bool success);

    static inline std::shared_ptr<FeaturedToursManager> instance;
    bool isFetching = false, recalled = false;
    /// Of the last call.
    std::string lastAddress;
    std::string kept;
    /// When `kept` came; none: in an earlier run.
    std::optional<double> lastFetchTime;
    std::vector<std::function<void(bool)>> pendingCallbacks;
};

} // namespace lumora
