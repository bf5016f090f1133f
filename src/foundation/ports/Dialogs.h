#pragma once

#include "foundation/ports/Port.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Messages and named dialogs. Without the interface they go to the log.
class Dialogs : public Port<Dialogs> {
public:
    virtual void ShowError(std::string_view message, std::string_view title, float timeout = 0,
                           std::function<void()> onOk = {}, std::function<void()> onCancel = {},
                           std::string_view colour = {});
    /// Tells about a place that did not open. The message disappears once the user is led to another one.
    virtual void ShowLostPlace(std::string_view message, std::string_view title) { ShowError(message, title); }
    /// Tells about a failure after which another try makes sense; the user may also decline. `ofPlace`: the message is
    /// about a place that did not open, and disappears once the user is led to another one.
    virtual void ShowRetry(std::string_view message, std::string_view title, std::function<void()> onRetry,
                           bool /*ofPlace*/ = false) {
        ShowError(message, title, 0, std::move(onRetry), [] {});
    }
    virtual void ShowDialog(std::string_view name, std::optional<std::string> title, std::optional<std::string> message,
                            float timeout = 0);
    virtual void CloseDialog(std::string_view name);
};

} // namespace lumora
