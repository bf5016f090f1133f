#pragma once

#include "engine/base/FolderLock.h"

namespace lumora {

/// A folder that is filled beside its place, as "<target>.part", and moves in at once: whenever the program ends, the
/// target is all old or all new. Without `MoveIn` nothing is left of it. Throws std::filesystem::filesystem_error: with
/// std::errc::device_or_resource_busy while another player fills the same one.
class StagedFolder {
public:
    static constexpr std::string_view ending = ".part";

    explicit StagedFolder(const Path& target);
    ~StagedFolder();
    StagedFolder(const StagedFolder&) = delete;
    StagedFolder& operator=(const StagedFolder&) = delete;

    const Path& Folder() const { return staged; }
    /// Whether somebody is filling this folder now; otherwise it was left by a program that was killed.
    static bool IsBeingFilled(const Path& staged);

    enum class OldFiles { Dropped, KeptBeside, KeptInstead };
    void MoveIn(OldFiles old);

private:
    void Flush() const;

    Path target, staged;
    FolderLock lock, lockOfOld;
};

} // namespace lumora
