/*
 * Converts between wall-clock times and texts. Local and universal formatting share one helper
 * that differs only in the C function taking the time apart; the ISO writer and reader work in
 * universal time to the millisecond.
 */
#include "foundation/values/TimeTexts.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"

#include <fmt/format.h>

#include <ctime>

namespace lumora {

static std::string FormatInZone(const char* format, WallTime time,
                                std::tm* (*takeApart)(const std::time_t*, std::tm*)) {
    std::time_t seconds = std::chrono::system_clock::to_time_t(time);
    std::tm parts{};
    takeApart(&seconds, &parts);
    // `strftime` returns 0 when the result and its terminator do not fit, which gives an empty
    // string.
    char text[100];
    return std::string(text, std::strftime(text, sizeof text, format, &parts));
}

std::string FormatTime(const char* format, WallTime time) { return FormatInZone(format, time, localtime_r); }

std::string FormatUtc(const char* format, WallTime time) { return FormatInZone(format, time, gmtime_r); }

std::string TimeWithMilliseconds(const char* format) {
    // Read once, so that the seconds and the milliseconds belong to the same moment.
    WallTime now = Time::Wall();
    return fmt::format("{}.{:03}", FormatTime(format, now),
                       now.time_since_epoch() / std::chrono::milliseconds(1) % 1000);
}

std::string WriteIsoTime(WallTime time) {
    // Rounds down even before 1970, so the rest is never negative: a quarter second before the
    // epoch is written as 23:59:59.750.
    auto whole = std::chrono::floor<std::chrono::seconds>(time);
    return fmt::format("{}.{:03}Z", FormatUtc("%Y-%m-%dT%H:%M:%S", whole),
                       (time - whole) / std::chrono::milliseconds(1));
}

std::optional<WallTime> ReadIsoTime(std::string_view text) {
    using namespace std::chrono;
    // Limited, since the clock's own type ends in the 23rd century.
    static const Pattern form(
        R"(^((?:19|20|21)[0-9]{2})-([0-9]{2})-([0-9]{2})T([0-9]{2}):([0-9]{2}):([0-9]{2})(?:\.([0-9]+))?Z$)");
    auto match = form.Find(text);
    if (!match) return {};
    // Dereferenced unchecked, as these groups hold digits whenever the form matches. Group 7 may
    // be missing and is read apart.
    auto part = [&match](size_t group) { return *ReadInteger((*match)[group]); };
    year_month_day date = year(part(1)) / part(2) / part(3);
    if (!date.ok()) return {};
    // Padding makes ".5" 500 ms and a missing fraction 0; of ".123456" only 123 stays.
    milliseconds fraction(*ReadInteger(((*match)[7] + "000").substr(0, 3)));
    return sys_days(date) + hours(part(4)) + minutes(part(5)) + seconds(part(6)) + fraction;
}

} // namespace lumora
