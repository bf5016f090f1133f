#include "foundation/storage/FileLog.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/LogFile.h"
#include "foundation/storage/StorageManager.h"
#include "foundation/values/TimeTexts.h"

#include <algorithm>
#include <memory>

namespace lumora {

namespace {

constexpr const char* TimeFormat = "%d/%m/%Y %H:%M:%S";

std::unique_ptr<LogFile> privateLog, publicLog;
Subscription listening, hearingMistakes;

/// The lines of a trace, each with a margin; empty for an empty one.
std::string Indented(std::string_view trace) {
    while (trace.ends_with('\n')) trace.remove_suffix(1);
    return trace.empty() ? std::string() : "\n   " + Replace(std::string(trace), "\n", "\n   ");
}

void HandleLog(const LogLine& line) {
    auto begins = [&](auto& start) { return line.text.starts_with(start); };
    if (line.type == LogType::Warning || std::ranges::any_of(FileLog::ignoreLogStartingWith, begins)) return;
    bool withTrace = line.type == LogType::Error || line.type == LogType::Exception;
    privateLog->Add(FormatTime(TimeFormat) + " " + line.text + (withTrace ? Indented(line.trace) : ""),
                    line.type != LogType::Log);
}

} // namespace

void FileLog::Start() {
    Log::SetDebugLines(LumoraConfig::Get().useDebugX);
    startString = fmt::format(
        "*** {} {} started on {} {} ***\n*** Copyright {} {} ***\n*** Lumora, a player for virtual tours ***\n",
        AppInfo::appName, AppInfo::appVersion, AppInfo::appPlatform, FormatTime("%d/%m/%Y %H:%M"), FormatTime("%Y"),
        Customization::Get().appSettings.companyName);
    privateLog = std::make_unique<LogFile>(Folders::Data() / "log.txt", startString);
    listening = Log::Listen(HandleLog);
    hearingMistakes = EventManager::onAuthorError.Add(
        [](const std::string& mistake) { Log::Info("[FileLog] A mistake in the tour: {}", mistake); });
}

void FileLog::StartPublic() {
    if (Customization::Get().appSettings.usePublicLog && !StorageManager::preferredStoragePath.empty())
        publicLog = std::make_unique<LogFile>(StorageManager::preferredStoragePath + "applog.txt", startString);
}

void FileLog::Stop() {
    listening.End();
    hearingMistakes.End();
    privateLog.reset();
    publicLog.reset();
}

void FileLog::WritePublicLog(std::string_view message) {
    if (publicLog) publicLog->Add(fmt::format("[{}] {}", FormatTime(TimeFormat), message));
}

} // namespace lumora
