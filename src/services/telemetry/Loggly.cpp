#include "services/telemetry/Loggly.h"

#include "content/InternetManager.h"
#include "engine/base/Clock.h"
#include "engine/base/KeyValueStore.h"
#include "foundation/edition/ServiceSettings.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/StorageManager.h"
#include "services/server/ApiConfig.h"
#include "services/telemetry/ErrorReportClient.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

constexpr int logMax = 200;
constexpr size_t queueMax = 50;
/// In seconds.
constexpr double counterWindow = 300, signatureCooldown = 300, sendTimeout = 5;

const AppSettings& Edition() { return Customization::Get().appSettings; }

bool IsErrorLine(const LogLine& line) { return line.type == LogType::Error || line.type == LogType::Exception; }

/// Whether the line is sent even with limitLogTraffic, like errors are.
bool IsMarked(const std::string& text) {
    return text.find("***") != text.npos || text.find("Orvex") != text.npos || text.find("UDP") != text.npos;
}

} // namespace

void Loggly::Build() {
    if (!ServiceSettings::Get().logglyUrl.empty() || !ServiceSettings::Get().errorUrl.empty() ||
        ApiConfig::IsV2Enabled())
        Object::Create("Loggly").Add<Loggly>();
}

void Loggly::SetLogSettings(std::optional<bool> log, std::optional<bool> errors) {
    if (log) KeyValueStore::Get().SetInteger("AllowLog", *log);
    if (errors) KeyValueStore::Get().SetInteger("AllowLogError", *errors);
    if (!Instance()) return;
    The().allowLog = log.value_or(The().allowLog);
    The().allowErrors = errors.value_or(The().allowErrors);
}

void Loggly::Awake() {
    if (!Claim(*this)) return;
    auto& store = KeyValueStore::Get();
    allowLog = store.GetInteger("AllowLog").value_or(1) == 1;
    allowErrors = store.GetInteger("AllowLogError").value_or(1) == 1;
    // A damaged store may hold any number. Half of the largest one leaves room for 2,000 years.
    usageTime = std::clamp(store.GetInteger("UsageTime").value_or(0), 0, std::numeric_limits<int>::max() / 2);
}

void Loggly::OnEnable() {
    listening = Log::ListenOnMain([this](const LogLine& line) { HandleLog(line); });
    StartRoutine(UsageTimer());
    StartRoutine(ResetCounter());
}

void Loggly::OnDisable() { listening.End(); }

Routine Loggly::UsageTimer() {
    while (true) {
        co_await RealSeconds(60);
        // The time of use is data about the user too, so it needs consent.
        if (Consent::ToData()) KeyValueStore::Get().SetInteger("UsageTime", ++usageTime);
    }
}

Routine Loggly::ResetCounter() {
    while (true) {
        co_await RealSeconds(counterWindow);
        logCount = 0;
        std::erase_if(repeatedErrors, [](auto& error) {
            return error.second.suppressed == 0 && Time::Real() - error.second.lastSentTime >= signatureCooldown;
        });
    }
}

bool Loggly::IsWanted(const LogLine& line) const {
    if (!InternetManager::internetAllowed || !InternetManager::internetAccessible || !allowLog) return false;
    if (IsErrorLine(line)) return allowErrors && Consent::ToErrorLogging();
    if (line.type == LogType::Warning && !line.text.starts_with("X ")) return false;
    return Consent::ToUsageLogging() && (!ServiceSettings::Get().limitLogTraffic || IsMarked(line.text));
}

std::optional<int> Loggly::Repeats(const LogLine& line) {
    if (!IsErrorLine(line)) return line.text == previousLog ? std::nullopt : std::optional(0);
    auto [found, isNew] = repeatedErrors.try_emplace(line.text);
    Repeated& error = found->second;
    if (!isNew && Time::Real() - error.lastSentTime < signatureCooldown) {
        error.suppressed++;
        return {};
    }
    error.lastSentTime = Time::Real();
    return std::exchange(error.suppressed, 0);
}

void Loggly::HandleLog(const LogLine& line) {
    if (!IsWanted(line) || logCount > logMax) return;
    auto repeats = Repeats(line);
    if (!repeats) return;
    previousLog = line.text;
    LogEntry entry{line, WithoutSecrets(TourState::currentTourXml), NodeState::currentNodeId, *repeats, Time::Frame()};
    if (logCount++ == logMax) entry.line.text = fmt::format("[HANDLELOG] Limit of logmessages reached: {}", logMax);
    if (line.type == LogType::Exception && !serverError) Report(entry);
    if (ServiceSettings::Get().logglyUrl.empty() || logglyError) return;
    if (sendQueue.size() >= queueMax) {
        droppedSinceLastSent++;
        return;
    }
    sendQueue.push_back(std::move(entry));
    SendNext();
}

void Loggly::Report(const LogEntry& entry) {
    if (ApiConfig::IsV2Enabled())
        StartRoutine(ErrorReportClient::Submit("Exception", entry.line.text, entry.line.trace));
    else if (!ServiceSettings::Get().errorUrl.empty())
        StartRoutine(SendV1Error(entry));
}

Form Loggly::BuildForm(const LogEntry& entry) const {
    Form form;
    form.Add("LEVEL", std::string(NameOf(entry.line.type)));
    form.Add("Message", entry.line.text);
    if (entry.line.type != LogType::Log) form.Add("Stack_Trace", entry.line.trace);
    form.Add("Repeat_Count", entry.repeatCount);
    form.Add("Frame", int(entry.frame));
    form.Add("User_Name", AppInfo::userName);
    form.Add("Usage_Time", usageTime);
    form.Add("Device_Model", AppInfo::userDeviceModel);
    form.Add("Device_Platform", AppInfo::appPlatform);
    form.Add("Device_Id", AppInfo::userDeviceSerial);
    form.Add("Device_Controller", AppInfo::controllerName);
    form.Add("App_Name", AppInfo::appName);
    form.Add("App_Version", AppInfo::appVersion);
    form.Add("App_Version_Code", AppInfo::appVersionCode);
    form.Add("App_Branded", Edition().brandedVersion);
    form.Add("App_Mode", std::string(NameOf(LumoraConfig::Get().viewerMode)));
    form.Add("App_Language", LanguageTools::CurrentLanguage());
    form.Add("VR_Device", AppInfo::appDevice);
    form.Add("Demo_Mode", Edition().demoMode);
    form.Add("Tour_xml", entry.tourXml);
    form.Add("Tour_node", entry.tourNode);
    form.Add("Storage_location", StorageManager::internalStoragePath);
    return form;
}

void Loggly::SendNext() {
    if (sending) return;
    // Consent may have been withdrawn since a line was queued.
    std::erase_if(sendQueue, [this](auto& entry) { return !IsWanted(entry.line); });
    if (sendQueue.empty()) return;
    Form form = BuildForm(sendQueue.front());
    sendQueue.pop_front();
    int dropped = droppedSinceLastSent;
    form.Add("Dropped_Since_Last", dropped);
    sending = Http::Send(form.PostTo(
        Replace(ServiceSettings::Get().logglyUrl, "{token}", ServiceSettings::Get().logglyToken), sendTimeout));
    sending->Then([this, dropped](const HttpResponse& answer) {
        if (answer.Ok()) {
            droppedSinceLastSent = std::max(0, droppedSinceLastSent - dropped);
        } else if (!std::exchange(logglyError, true)) {
            Log::Info("[Loggly Send] Request error: {}", answer.error);
        }
        sending.reset();
        SendNext();
    });
}

Routine Loggly::SendV1Error(LogEntry entry) {
    HttpResponse answer = co_await Http::Send(BuildForm(entry).PostTo(ServiceSettings::Get().errorUrl, sendTimeout));
    if (answer.Ok() || std::exchange(serverError, true)) co_return;
    Log::Info("[Loggly SendV1Error] Request error: {}", answer.error);
}

} // namespace lumora
