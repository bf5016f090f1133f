#pragma once

#include "engine/base/Files.h"

namespace lumora {

/// A folder that is filled beside its place, as "<target>.part", and moves in at once: whenever the program ends, the
/// target is all old or all new. Without `MoveIn` nothing is left of it. Throws std::filesystem::filesystem_error.
class StagedFolder {
public:
    static constexpr std::string_view ending = ".part";

    explicit StagedFolder(const Path& target);
    ~StagedFolder();
    StagedFolder(const StagedFolder&) = delete;
    StagedFolder& operator=(const StagedFolder&) = delete;

    const Path& Folder() const { return staged; }

    enum class OldFiles { Dropped, KeptBeside, KeptInstead };
    void MoveIn(OldFiles old);

private:
    void Flush() const;

    Path target, staged;
};

} // namespace lumora
