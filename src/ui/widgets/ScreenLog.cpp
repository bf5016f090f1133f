#include "ui/widgets/ScreenLog.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

namespace lumora {

void ScreenLog::Awake() {
    listening = Log::ListenOnMain([this](const LogLine& line) { Add(line.text); });
}

void ScreenLog::Add(std::string_view message) {
    constexpr size_t mostLines = 30, longestLine = 150;
    for (auto& line : Split(message, "\n"))
        if (!line.empty()) lines.push_back(line.substr(0, longestLine));
    while (lines.size() > mostLines) lines.pop_front();
    if (label) label->SetText(Join(std::vector(lines.begin(), lines.end()), "\n"));
}

} // namespace lumora
