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

    /// Memory that is freed stays with the program, for all its threads: each node needs about as much as the one
    /// before, and fresh memory costs more than decoding a picture into it. Before any thread starts.
    static void KeepFreedMemory();
    /// Gives back what is not in use.
    static void ReleaseFreedMemory();
    /// Bytes of the machine's memory that the program holds now; cheap enough for every frame.
    static size_t MemoryInUse();
};

} // namespace lumora
