#pragma once

#include "engine/scene/Routine.h"

#include <memory>
#include <string>
#include <vector>

namespace lumora {

/// Fills the menu's list of featured tours from the edition's own file of them, or else from its server. The last valid
/// answer is kept over runs, and is in the list at once. Main thread only.
class FeaturedToursManager {
public:
    /// The program's own manager, made on first use.
    static FeaturedToursManager& Instance();

    /// The stored tours are in the list when this first waits. `onComplete` is called once, with true when the list is
    /// up to date. An answer is valid for five minutes, and calls during that time share it. Without a server, this
    /// does nothing.
    Routine FetchTours(std::function<void(bool)> onComplete = {});

    /// Returns to the state at the program's start. For tests.
    static void Reset() { instance.reset(); }

private:
    enum class Source { None, Feed, Server, OlderServer };
    static Source CurrentSource();
    static std::string AddressOf(Source source);

    Routine AwaitConfig() const;
    Routine Ask(Source source, std::string& error);
    /// Forgets the stored tours when they came from another source or address.
    void Recall(Source source, const std::string& address);
    /// Fills the list from an answer. When there are no tours in it, nothing changes and the reason is returned.
    static std::string Apply(Source source, std::string_view text, std::string_view address);
    static void Keep(Source source, std::string_view text);
    void FlushPending(const std::function<void(bool)>& first, bool success);

    static inline std::shared_ptr<FeaturedToursManager> instance;
    bool isFetching = false, recalled = false;
    /// The address of the last call.
    std::string lastAddress;
    std::string kept;
    /// When the stored tours came; none: in an earlier run.
    std::optional<double> lastFetchTime;
    std::vector<std::function<void(bool)>> pendingCallbacks;
};

} // namespace lumora
