#pragma once

#include "engine/base/Files.h"

namespace lumora {

/// An empty folder of its own, gone at the end of the test. That of a test which was killed goes when the next one
/// begins.
class TemporaryFolder {
public:
    TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    ~TemporaryFolder();

    Path operator/(const Path& name) const { return path / name; }
    const Path& Get() const { return path; }

private:
    Path path;
};

} // namespace lumora
