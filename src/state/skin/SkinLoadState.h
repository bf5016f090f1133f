#pragma once

#include "engine/base/Event.h"

#include <set>
#include <string>
#include <vector>

namespace lumora {

enum class SkinFileState { None, Loading, Loaded, Parsed, Error };

/// How far the tour's skin has come. A tour without a skin counts as settled with a failure, so nobody waits for one.
struct SkinLoadState {
    static inline bool skinLoading = false, skinLoaded = false, skinParsed = false, skinLoadingError = false;
    static inline bool skinLoadingTextures = false;
    static inline SkinFileState skinXmlState = SkinFileState::None, skinJsState = SkinFileState::None;
    static inline int skinParseRootsTotal = 0, skinParseRootsCreated = 0, skinParseInitTotal = 0, skinParseInitDone = 0;
    static inline std::string skinPath, skinFile, tourPath, tourFile;
    /// The skin ids for which the skin has a hotspot of its own.
    static inline std::set<std::string> hotspotSkinIds;

    static inline std::set<std::string> nodesVisited;
    static inline std::vector<std::string> nodesVisitOrder;

    static inline Event<> onSkinLoadSettled;
    static void MarkSkinLoadSettled(bool success);
    static bool Settled() { return skinLoaded || skinLoadingError; }
    /// Call this before another tour: it resets variables, placeholders, listeners of events and this state.
    static void ResetSkin();
};

} // namespace lumora
