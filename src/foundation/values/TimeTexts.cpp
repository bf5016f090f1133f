#include "foundation/values/TimeTexts.h"

#include <ctime>

namespace lumora {

static std::string FormatInZone(const char* format, WallTime time,
                                std::tm* (*takeApart)(const std::time_t*, std::tm*)) {
    std::time_t seconds = std::chrono::system_clock::to_time_t(time);
    std::tm parts{};
    takeApart(&seconds, &parts);
    char text[100];
    return std::string(text, std::strftime(text, sizeof text, format, &parts));
}

std::string FormatTime(const char* format, WallTime time) { return FormatInZone(format, time, localtime_r); }

std::string FormatUtc(const char* format, WallTime time) { return FormatInZone(format, time, gmtime_r); }

} // namespace lumora
