#pragma once

#include "foundation/values/TimeTexts.h"

#include <string>
#include <string_view>

namespace lumora {

// Digests stand in engine/base/Digests.h, a report's MIME type in FileKinds; WriteFile makes its own folder.

struct QuizUtils {
    /// Tells the user, and with `prefix` before it the tour's author and the log.
    static void ShowError(std::string_view message, std::string_view prefix, bool showDialog = true);
};

/// Times as older learning platforms write them.
struct ScormTimeUtils {
    /// "23:59:59"
    static std::string FormatInteractionTime(WallTime wallClock) { return GetTime(wallClock); }
    /// "0001:02:05.50"
    static std::string FormatTimespan(double totalSeconds);
};

} // namespace lumora
