#include "editions/workshop/probes/DebugLogs.h"

#include "engine/base/Texts.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/values/TimeTexts.h"
#include "services/telemetry/RemoteLogSender.h"
#include "ui/look/Look.h"

namespace lumora {

// DebugLogger

void DebugLogger::Awake() {
    constexpr glm::vec2 size{560, 350};
    constexpr float unit = 1.6f / size.x, inset = 12;
    Rectangle& board = Canvas::CreateInWorld("Board", size, unit, &GetObject());
    Look::AddSmallPlate(board);
    Rectangle& window = Rectangle::Create("View", board).Fill(inset, inset, inset, inset);
    Look::AddPlate(window, 0, Look::none); // catches the mouse wheel and fingers
    window.GetObject().Add<Clip>();
    scrollRect = window.GetObject().Add<ScrollView>();
    Label& lines = Look::AddText("Lines", window, {}, Look::small);
    lines.Place().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetPosition({0, 0}).SetSizeOffset({0, 0});
    lines.GetObject().Add<FitContent>().height = true;
    logTextElement = lines;
    scrollRect->SetContent(lines.Place());
}

void DebugLogger::OnEnable() {
    listening = Log::ListenOnMain([this](const LogLine& line) { HandleLog(line); });
    Log::Info("[DebugLogger Start] Logger started.");
}

void DebugLogger::HandleLog(const LogLine& line) {
    constexpr size_t maxLogCount = 100;
    const char *colour = "white", *mark = "";
    switch (line.type) {
    case LogType::Warning: return;
    case LogType::Error: colour = "red", mark = "[Error] "; break;
    case LogType::Assert: colour = "yellow", mark = "[Assert] "; break;
    case LogType::Exception: colour = "red", mark = "[Exception] "; break;
    case LogType::Log: break;
    }
    logMessages.push_back(
        fmt::format("<color=white>{}</color> <color={}>{}{}</color>\n", GetTime(), colour, mark, line.text));
    if (logMessages.size() > maxLogCount) logMessages.pop_front();
    changed = true;
}

/// Updates the text once a frame, however many lines were logged.
void DebugLogger::LateUpdate() {
    if (!std::exchange(changed, false)) return;
    logTextElement->SetText(Join(std::vector(logMessages.begin(), logMessages.end()), ""));
    scrollRect->Get<Rectangle>()->LayOutNow();
    scrollRect->SetNormalised({0, 0});
}

// DebugLogBroadcaster

void DebugLogBroadcaster::OnEnable() {
    if (!LumoraConfig::Get().enableRemoteLog) return;
    client.Open();
    listening = Log::ListenOnMain([this](const LogLine& line) {
        std::string text =
            fmt::format("[{}] {}\n    {}", Upper(NameOf(line.type)), line.text, Replace(line.trace, "\n", "\n    "));
        client.Send(RemoteLogSender::Shortened(std::move(text)), broadcastAddress, broadcastPort);
    });
}

void DebugLogBroadcaster::OnDisable() {
    listening.End();
    client.Close();
}

} // namespace lumora
