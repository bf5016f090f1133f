#pragma once

#include "engine/base/Event.h"

#include <set>
#include <string>
#include <vector>

namespace lumora {

/// How far the tour's skin has come, and which nodes the user has visited. A tour without a skin counts as settled with
/// a failure, so nobody waits for one. Everybody reads these values; only the operations below change them.
class SkinLoadState {
    struct Values {
        bool skinLoading = false, skinParsed = false, skinLoaded = false, skinLoadingError = false;
        bool skinLoadingTextures = false;
        std::set<std::string> nodesVisited;
        std::vector<std::string> nodesVisitOrder;
    };
    static Values now;

public:
    /// `skinLoading`: the skin's files or elements are on their way. `skinParsed`: all of its elements stand.
    static constexpr const bool &skinLoading = now.skinLoading, &skinParsed = now.skinParsed;
    /// How the loading was settled: the skin works, or there is none.
    static constexpr const bool &skinLoaded = now.skinLoaded, &skinLoadingError = now.skinLoadingError;
    static bool Settled() { return skinLoaded || skinLoadingError; }
    static constexpr const bool& skinLoadingTextures = now.skinLoadingTextures;
    /// Counts of elements, kept up by the code that reads the skin, for the loading indicator.
    static inline int skinParseRootsTotal = 0, skinParseRootsCreated = 0, skinParseInitTotal = 0, skinParseInitDone = 0;
    /// The folder of the skin's pictures.
    static inline std::string skinPath;

    /// All nodes of this tour that were visited; and the user's way, without the nodes from which he has gone back.
    static constexpr const std::set<std::string>& nodesVisited = now.nodesVisited;
    static constexpr const std::vector<std::string>& nodesVisitOrder = now.nodesVisitOrder;

    static void BeginLoading();
    static void SetParsed(bool parsed) { now.skinParsed = parsed; }
    static inline Event<> onSkinLoadSettled;
    static void MarkSkinLoadSettled(bool success);
    static void AwaitTextures(bool on) { now.skinLoadingTextures = on; }

    static void CountVisit(const std::string& node);
    /// Used when the user goes back.
    static void SetVisits(std::set<std::string> visited, std::vector<std::string> order);

    /// Call this before another tour: it resets variables, placeholders, listeners of events and this state.
    static void ResetSkin();
};

} // namespace lumora
