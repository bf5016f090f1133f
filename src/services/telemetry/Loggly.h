#pragma once

#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "services/server/Form.h"

#include <deque>
#include <map>
#include <optional>

namespace lumora {

/// Sends lines of the log to the edition's log service, and each exception to its server: as far as the server and the
/// user allow, without floods, and one after the other.
class Loggly : public Component, public Singleton<Loggly> {
public:
    /// Nothing in an edition that names neither.
    static void Build();
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

    /// What the server allows from now on, also in later runs; none leaves it as it is.
    static void SetLogSettings(std::optional<bool> log, std::optional<bool> errors);

private:
    struct LogEntry {
        LogLine line;
        std::string tourXml, tourNode;
        int repeatCount = 0;
        long frame = 0;
    };
    /// Errors that come again and again are told once, and counted.
    struct Repeated {
        double lastSentTime = 0;
        int suppressed = 0;
    };

    void HandleLog(const LogLine& line);
    bool IsWanted(const LogLine& line) const;
    /// How often the same was left out before; none: this one is left out too.
    std::optional<int> Repeats(const LogLine& line);
    Form BuildForm(const LogEntry& entry) const;
    void SendNext();
    void Report(const LogEntry& entry);
    Routine SendV1Error(LogEntry entry);
    Routine UsageTimer();
    Routine ResetCounter();

    Subscription listening;
    bool allowLog = true, allowErrors = true;
    /// A service that does not answer is left alone for the rest of the run.
    bool logglyError = false, serverError = false;
    std::deque<LogEntry> sendQueue;
    std::optional<Pending<HttpResponse>> sending;
    std::map<std::string, Repeated> repeatedErrors;
    std::string previousLog;
    /// Lines in this window of time, those that found the queue full, and minutes of use in all runs.
    int logCount = 0, droppedSinceLastSent = 0, usageTime = 0;
};

} // namespace lumora
