#pragma once

#include "engine/base/Failure.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

using Path = std::filesystem::path;

/// Reads the whole file; when that fails, `error` names the file and the reason.
std::optional<std::string> ReadFile(const Path& file, Failure* error = nullptr);

enum class FileAccess { Usual, OwnerOnly };
/// Replaces the file as a whole: after a crash or on a full disk the old one is still there. Makes the file's folder.
bool WriteFile(const Path& file, std::string_view content, Failure* error = nullptr,
               FileAccess access = FileAccess::Usual);

/// Where this program keeps its things.
class Folders {
public:
    /// Settings, stores, logs; made when missing. XDG_DATA_HOME/lumora unless set otherwise.
    static Path Data();
    /// What may be deleted at any time: XDG_CACHE_HOME/lumora, or "cache" in a data folder that was set.
    static Path Cache();
    /// What comes with the program: fonts, shaders, editions, tours.
    static Path Assets();
    static void SetData(Path folder);
    static void SetAssets(Path folder);
};

} // namespace lumora
