#pragma once

#include "engine/base/Event.h"

#include <fmt/format.h>

#include <exception>
#include <string>
#include <string_view>
#include <typeinfo>

namespace lumora {

enum class LogType { Error, Assert, Warning, Log, Exception };

struct LogLine {
    LogType type = LogType::Log;
    std::string text;
    std::string trace;
};

/// The one log. Any thread may write. A message starts with its class and method in square brackets.
///
/// What a user or a school's technician would ask about is an `Info` or an `Error`: both stand in the program's log
/// file. A `Warning` is for developers: it never comes into that file, and without `useDebugX` nobody sees it at all.
class Log {
public:
    template <class... Args> static void Info(fmt::format_string<Args...> text, Args&&... args) {
        Write(LogType::Log, fmt::format(text, std::forward<Args>(args)...));
    }
    template <class... Args> static void Warning(fmt::format_string<Args...> text, Args&&... args) {
        Write(LogType::Warning, fmt::format(text, std::forward<Args>(args)...));
    }
    template <class... Args> static void Error(fmt::format_string<Args...> text, Args&&... args) {
        Write(LogType::Error, fmt::format(text, std::forward<Args>(args)...));
    }
    /// Names the place that failed, such as "VRButton.OnClicked", and the reason.
    static void Exception(std::string_view where, const std::exception& error);
    /// Logs the exception that is being handled, whatever its type. Call it in a catch block.
    static void Caught(std::string_view where, std::string trace = {});
    static void Write(LogType type, std::string text, std::string trace = {});

    /// Hears the lines of all threads, each on the thread that wrote it. Lines that a listener logs itself do not come
    /// back to it.
    static Subscription Listen(std::function<void(const LogLine&)> listener);
    /// Hears only the lines that are written on the main thread.
    static Subscription ListenOnMain(std::function<void(const LogLine&)> listener);

    /// Off: warnings, and lines that begin with "X ", are not written at all.
    static void SetDebugLines(bool on);
    /// Whether lines also go to the terminal; tests turn it off.
    static void SetTerminal(bool on);
};

/// The function in which a lambda was written, for the trace of an exception from it: "from lumora::VRButton::Awake()".
std::string PlaceOf(const std::type_info& lambda);

/// Runs a callback. An exception from it is logged with `where`, and the frame goes on.
template <class F> bool Guarded(std::string_view where, F&& call) {
    try {
        call();
        return true;
    } catch (...) {
        if constexpr (requires { call.target_type(); })
            Log::Caught(where, PlaceOf(call.target_type()));
        else
            Log::Caught(where, PlaceOf(typeid(call)));
        return false;
    }
}

} // namespace lumora
