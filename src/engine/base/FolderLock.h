#pragma once

#include "engine/base/Files.h"

namespace lumora {

/// Tells other players on this machine that this one uses a folder, until the object is destroyed or the program ends
/// in any way. On a disk that knows no locks, every folder counts as free.
class FolderLock {
public:
    FolderLock() = default;
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;
    ~FolderLock();

    /// Takes an existing folder for this player alone; false when another one uses it.
    bool Take(const Path& folder);
    /// Takes an existing folder when others have left it. A player that hangs is not awaited for long.
    void Await(const Path& folder);
    /// Uses an existing folder beside other players; true when there is no other now.
    bool Share(const Path& folder);
    bool Held() const { return handle >= 0; }

private:
    int handle = -1;
};

} // namespace lumora
