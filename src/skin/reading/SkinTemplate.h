#pragma once

#include "engine/base/Files.h"
#include "engine/scene/Routine.h"

namespace lumora {

/// The skin that comes with the program and is merged into that of every tour. An edition may have it written into the
/// data folder, where a file ".lock" keeps it for whoever wants to change it.
class SkinTemplate {
public:
    /// The copy where the edition wants one and it is there; else the program's own.
    static Path Folder();
    static Path RootPath() { return Folders::Data() / "SkinTemplate"; }
    static bool IsLocked();
    /// It is locked, or this version of the program has made it.
    static bool IsExtracted();

    /// Makes the copy, on a worker, where the edition wants one. An older one stays until the new one is whole.
    static Routine EnsureExtractedAsync();
    static Wait WaitForExtraction();
};

} // namespace lumora
