#pragma once

#include "engine/base/Files.h"

namespace lumora {

/// An empty folder that is deleted at the end of the test. If a test was killed, the next one deletes its folder.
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
