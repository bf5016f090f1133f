#include "learning/quiz/QuizUtils.h"

#include "engine/base/Log.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"

#include <algorithm>
#include <cmath>

namespace lumora {

void QuizUtils::ShowError(std::string_view message, std::string_view prefix, bool showDialog) {
    if (showDialog) Dialogs::Get().ShowError(message, "ERROR", 0, {}, {}, "red");
    std::string text = prefix.empty() ? std::string(message) : fmt::format("{} {}", prefix, message);
    EventManager::onAuthorError(text);
    Log::Error("{}", text);
}

std::string ScormTimeUtils::FormatTimespan(double totalSeconds) {
    // Rounded first: 59.999 seconds are a minute, and not "60.00".
    long long hundredths = std::llround(std::max(totalSeconds, 0.0) * 100);
    return fmt::format("{:04}:{:02}:{:02}.{:02}", hundredths / 360'000, hundredths / 6000 % 60, hundredths / 100 % 60,
                       hundredths % 100);
}

} // namespace lumora
