#pragma once

#include "engine/base/Files.h"

#include <cstdint>
#include <optional>
#include <string>

namespace lumora {

/// What the machine says about itself.
class System {
public:
    static std::string DeviceModel();
    static std::string DeviceName();
    static std::string OperatingSystem();
    /// Stays the same over runs; tells nothing about the user.
    static std::string DeviceId();
    /// Two letters, or a region too: "en", "de-AT".
    static std::string Language();
    /// Whole megabytes on the volume of this path.
    static std::optional<int64_t> FreeMegabytes(const Path& path);
    /// Opens a file or address with the program that the user chose for it.
    static bool OpenOutside(const std::string& address);
};

} // namespace lumora
