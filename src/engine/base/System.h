#pragma once

#include "engine/base/Files.h"

#include <cstdint>
#include <optional>
#include <string>

namespace lumora {

/// Facts about the machine and its system.
class System {
public:
    static std::string DeviceModel();
    static std::string OperatingSystem();
    /// Stays the same over runs; tells nothing about the user.
    static std::string DeviceId();
    /// Two letters, or a region too: "en", "de-AT".
    static std::string Language();
    /// Whole megabytes on the volume of this path.
    static std::optional<int64_t> FreeMegabytes(const Path& path);
    /// Opens a file or address with the program that the user's desktop has for it.
    static bool OpenOutside(const std::string& address);

    /// Keeps freed memory for reuse by all threads: each node needs about as much as the one before, and fresh memory
    /// costs more than decoding a picture into it. Call it before any thread starts.
    static void KeepFreedMemory();
    /// Gives freed memory back to the system.
    static void ReleaseFreedMemory();
    /// Bytes of the machine's memory that the program holds now; cheap enough for every frame.
    static size_t MemoryInUse();
};

} // namespace lumora
