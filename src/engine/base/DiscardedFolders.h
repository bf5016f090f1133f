#pragma once

#include "engine/base/Files.h"

namespace lumora {

/// Deletes folders without making anybody wait for it: a folder leaves its place at once and whole, under a hidden name
/// on the same disk, and its files are deleted afterwards.
class DiscardedFolders {
public:
    /// Moves the folder away at once and deletes its files beside the frame. A missing folder is no error. The answer
    /// is empty, or the reason why the folder is still in its place.
    static std::string Discard(const Path& folder);

    /// Only moves the folder away, into `shelf`. DeleteFrom deletes its files later.
    static std::string SetAside(const Path& folder, const Path& shelf);
    /// Deletes the files of all folders that were set aside in `shelf`, in earlier runs too. For workers.
    static void DeleteFrom(const Path& shelf);
};

} // namespace lumora
