#include "foundation/ports/Dialogs.h"

#include "engine/base/Log.h"

namespace lumora {

void Dialogs::ShowError(std::string_view message, std::string_view title, float, std::function<void()>,
                        std::function<void()>, std::string_view) {
    Log::Error("[Dialogs ShowError] {}: {}", title, message);
}

void Dialogs::ShowDialog(std::string_view name, std::optional<std::string> title, std::optional<std::string> message,
                         float) {
    Log::Info("[Dialogs ShowDialog] {}: {} {}", name, title.value_or(""), message.value_or(""));
}

void Dialogs::CloseDialog(std::string_view) {}

} // namespace lumora
