#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Keeps the log of one run in files. "log.txt" in the program's own folder gets all lines but warnings. "applog.txt"
/// among the user's tours gets the mistakes that are in tours, where the edition wants it.
class FileLog {
public:
    /// Call this right after the edition has been loaded. The edition also says whether debug lines are written at all.
    static void Start();
    /// Call this once the storage folders are known.
    static void StartPublic();
    /// Writes the lines that still wait.
    static void Stop();

    static void WritePublicLog(std::string_view message);

    /// Lines with these beginnings are not worth keeping.
    static inline const std::vector<std::string> ignoreLogStartingWith{"m_Video",  "s_Interface ",         "Wave.XR.",
                                                                       "playerID", "CreateCommandBuffers", "flags"};
    /// The first line of both files, which says which program began when.
    static inline std::string startString;
};

} // namespace lumora
