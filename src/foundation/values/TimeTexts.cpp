#include "foundation/values/TimeTexts.h"

#include <ctime>

namespace lumora {

std::string FormatTime(const char* format, WallTime time) {
    std::time_t seconds = std::chrono::system_clock::to_time_t(time);
    std::tm parts{};
    localtime_r(&seconds, &parts);
    char text[100];
    return std::string(text, std::strftime(text, sizeof text, format, &parts));
}

} // namespace lumora
