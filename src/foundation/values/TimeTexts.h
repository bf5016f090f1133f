#pragma once

#include "engine/base/Clock.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

using WallTime = std::chrono::system_clock::time_point;

/// The time in the device's own time zone, in a format of strftime.
std::string FormatTime(const char* format, WallTime time = Time::Wall());
/// The time now, in the same way, with ".250" behind it.
std::string TimeWithMilliseconds(const char* format);
/// The time in universal time.
std::string FormatUtc(const char* format, WallTime time = Time::Wall());
/// "2026-12-31T23:59:59.250Z"; the fraction may be missing in what is read.
std::string WriteIsoTime(WallTime time);
std::optional<WallTime> ReadIsoTime(std::string_view text);

/// "2026-12-31", "23:59:59", and both.
inline std::string GetDate(WallTime time = Time::Wall()) { return FormatTime("%Y-%m-%d", time); }
inline std::string GetTime(WallTime time = Time::Wall()) { return FormatTime("%H:%M:%S", time); }
inline std::string GetDateTime(WallTime time = Time::Wall()) { return FormatTime("%Y-%m-%d %H:%M:%S", time); }

} // namespace lumora
