#pragma once

#include "engine/base/Files.h"

namespace lumora {

/// Deletes folders without anybody waiting for their files: a folder leaves its place at once and whole, under a hidden
/// name on the same disk, and the files go afterwards.
class DiscardedFolders {
public:
    /// Empties the folder's place and deletes its files beside the frame. It need not be there. The answer is empty, or
    /// why it is still in its place.
    static std::string Discard(const Path& folder);

    /// The first half alone, into a folder that DeleteFrom is told of later.
    static std::string SetAside(const Path& folder, const Path& shelf);
    /// The files of all that were set aside there, in earlier runs too. For workers.
    static void DeleteFrom(const Path& shelf);
};

} // namespace lumora
