#include "services/telemetry/RemoteLogSender.h"

#include "engine/base/Files.h"
#include "engine/base/Texts.h"
#include "engine/scene/Object.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/storage/FileLog.h"
#include "foundation/values/TimeTexts.h"

#include <arpa/inet.h>

namespace lumora {

void RemoteLogSender::Build() {
    if (LumoraConfig::Get().enableRemoteLog) Object::Create("RemoteLogSender").Add<RemoteLogSender>();
}

void RemoteLogSender::Awake() {
    auto text = ReadFile(Folders::Data() / "remote_log.txt");
    if (!text) return Log::Info("[RemoteLogSender] There is no remote_log.txt in {}", Folders::Data().string());
    std::vector<std::string> lines = Split(*text, "\n");
    address = Trim(lines.front());
    in6_addr parsed;
    if (inet_pton(AF_INET, address.c_str(), &parsed) != 1 && inet_pton(AF_INET6, address.c_str(), &parsed) != 1)
        return Log::Info("[RemoteLogSender] No valid IP in remote_log.txt — disabled");
    if (lines.size() > 1) port = ReadInteger(lines[1]).value_or(port);
    socket.Open();
    SendUDP("===SESSION_START===\n" + FileLog::startString);
    listening = Log::Listen([this](const LogLine& line) { HandleLog(line); });
    Log::Info("[RemoteLogSender] Sending to {}:{}", address, port);
}

void RemoteLogSender::OnDestroy() {
    listening.End();
    socket.Close();
}

void RemoteLogSender::HandleLog(const LogLine& line) {
    if (line.type == LogType::Warning) return;
    std::string text = fmt::format("[{}] {} {}", Upper(NameOf(line.type)), TimeWithMilliseconds("%H:%M:%S"), line.text);
    if (line.type == LogType::Error || line.type == LogType::Exception)
        text += "\n    " + Replace(line.trace, "\n", "\n    ");
    SendUDP(std::move(text));
}

std::string RemoteLogSender::Shortened(std::string text) {
    constexpr size_t longest = 8000, kept = 7980;
    if (text.size() <= longest) return text;
    size_t end = kept;
    while (end > 0 && (text[end] & 0xC0) == 0x80) end--;
    return text.substr(0, end) + "\n...[TRUNCATED]...";
}

} // namespace lumora
