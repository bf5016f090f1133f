#pragma once

#include "engine/base/Files.h"
#include "engine/scene/Routine.h"

namespace lumora {

/// The skin that comes with the program and is merged into that of every tour. An edition may have it copied into the
/// data folder, where a file ".lock" protects it from being replaced, for people who want to change it.
class SkinTemplate {
public:
    /// The copy, if the edition wants one and it exists; else the program's own folder.
    static Path Folder();
    static Path RootPath() { return Folders::Data() / "SkinTemplate"; }
    static bool IsLocked();
    /// Whether the copy is locked, or was made by this version of the program.
    static bool IsExtracted();

    /// Makes the copy on a worker, if the edition wants one. An older copy stays until the new one is complete.
    static Routine EnsureExtractedAsync();
    static Wait WaitForExtraction();
};

} // namespace lumora
