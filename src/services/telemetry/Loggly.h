#pragma once

#include "engine/base/Log.h"
#include "engine/scene/Component.h"
#include "services/server/Form.h"

#include <deque>
#include <map>
#include <optional>

namespace lumora {

/// Sends lines of the log to the edition's log service, and exceptions to its server: as far as the server and the user
/// allow it, in limited numbers, and one after the other.
class Loggly : public Component, public Singleton<Loggly> {
public:
    /// Does nothing in an edition that names neither.
    static void Build();
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

    /// Sets what the server allows from now on, also in later runs; none leaves the setting as it is.
    static void SetLogSettings(std::optional<bool> log, std::optional<bool> errors);

private:
    struct LogEntry {
        LogLine line;
        std::string tourXml, tourNode;
        int repeatCount = 0;
        long frame = 0;
    };
    /// Repeated errors are sent once, and counted.
    struct Repeated {
        double lastSentTime = 0;
        int suppressed = 0;
    };

    void HandleLog(const LogLine& line);
    bool IsWanted(const LogLine& line) const;
    /// How often the same error was left out since it was last sent; none: this one is left out too.
    std::optional<int> Repeats(const LogLine& line);
    Form BuildForm(const LogEntry& entry) const;
    void SendNext();
    void Report(const LogEntry& entry);
    Routine SendV1Error(LogEntry entry);
    Routine UsageTimer();
    Routine ResetCounter();

    Subscription listening;
    bool allowLog = true, allowErrors = true;
    /// A service that does not answer is not used again in this run.
    bool logglyError = false, serverError = false;
    std::deque<LogEntry> sendQueue;
    std::optional<Pending<HttpResponse>> sending;
    std::map<std::string, Repeated> repeatedErrors;
    std::string previousLog;
    /// The number of lines in the present window of time, the number that was dropped because the queue was full, and
    /// the minutes of use in all runs.
    int logCount = 0, droppedSinceLastSent = 0, usageTime = 0;
};

} // namespace lumora
