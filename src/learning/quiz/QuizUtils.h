#pragma once

#include "foundation/values/TimeTexts.h"

#include <string>
#include <string_view>

namespace lumora {

// For digests see engine/base/Digests.h, for a report's MIME type FileKinds; WriteFile makes its own folder.

struct QuizUtils {
    /// Tells the user. The tour's author and the log get the message with `prefix` before it.
    static void ShowError(std::string_view message, std::string_view prefix, bool showDialog = true);
};

/// Times in the format of older learning platforms.
struct ScormTimeUtils {
    /// "0001:02:05.50"
    static std::string FormatTimespan(double totalSeconds);
};

} // namespace lumora
