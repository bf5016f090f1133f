#pragma once

#include "engine/base/Files.h"

#include <cstdlib>
#include <stdexcept>

namespace lumora {

/// An empty folder of its own, gone at the end of the test.
class TemporaryFolder {
public:
    TemporaryFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "lumora-test-XXXXXX").string();
        if (!mkdtemp(name.data())) throw std::runtime_error("no temporary folder");
        path = name;
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    ~TemporaryFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }

    Path operator/(const Path& name) const { return path / name; }
    const Path& Get() const { return path; }

private:
    Path path;
};

} // namespace lumora
