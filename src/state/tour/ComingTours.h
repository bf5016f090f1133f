#pragma once

#include "engine/base/Files.h"
#include "engine/scene/Routine.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The tours that packages are about to bring, or to replace by a newer version, and where those have gone whose newer
/// version has another folder. Main thread.
struct ComingTours {
    /// Where tours from packages lie, below a folder for tours.
    static constexpr std::string_view packaged = "Tours/";
    /// Their folders, as real paths; the whole folder for tours while its packages are still being looked for.
    static inline std::vector<Path> folders;
    /// The tour for which somebody waits: its package is the next one, and its progress is shown. Empty: none.
    static inline Path awaited;

    static bool Has(const Path& tour);
    /// Waits as long as this tour is about to come. The user may put an end to that: then it still is.
    static Routine Await(Path tour);

    /// Call this when a package's tour stands in the folder `now`. `before`: the folder of the version that it has
    /// replaced; empty: there was none. Both are names.
    static void NoteFolder(const std::string& before, const std::string& now);
    /// Start tours and links of other tours go on naming the folder that they know. Where it is gone, this is the same
    /// address in the folder of the newest version; else the address as it is.
    static std::string LatestPlace(const std::string& address);
};

} // namespace lumora
