#pragma once

#include "engine/base/Files.h"
#include "engine/scene/Routine.h"

#include <vector>

namespace lumora {

/// The tours that packages are about to bring, or to replace by a newer version. Main thread.
struct ComingTours {
    /// Their folders, as real paths; the whole folder for tours while its packages are still being looked for.
    static inline std::vector<Path> folders;
    /// The tour for which somebody waits: its package is the next one, and its progress is shown. Empty: none.
    static inline Path awaited;

    static bool Has(const Path& tour);
    /// Waits as long as this tour is about to come. The user may put an end to that: then it still is.
    static Routine Await(Path tour);
};

} // namespace lumora
