#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Keeps the log of one run in files. "log.txt" in the program's own folder gets all lines but warnings. "applog.txt"
/// among the user's tours gets the mistakes that are in tours, where the edition wants it.
class FileLog {
public:
    /// Right after the edition has been loaded, which also says whether debug lines are written at all.
    static void Start();
    /// Once the storage folders are known.
    static void StartPublic();
    /// Writes what still waits.
    static void Stop();

    static void WritePublicLog(std::string_view message);

    /// Beginnings of lines that are not worth keeping.
    static inline const std::vector<std::string> ignoreLogStartingWith{"m_Video",  "s_Interface ",         "Wave.XR.",
                                                                       "playerID", "CreateCommandBuffers", "flags"};
    /// Says which program began when; both files begin with it.
    static inline std::string startString;
};

} // namespace lumora
