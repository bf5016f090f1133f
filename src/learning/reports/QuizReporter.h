#pragma once

#include "engine/scene/Component.h"
#include "learning/reports/ReportReceipt.h"
#include "services/FileLane.h"

#include <map>

namespace lumora {

class IQuizReportChannel;

/// Turns a quiz into reports: gives its state to all channels that the tour wants and the edition allows, and shows or
/// sends the files. Without a reporter in the scene, its functions do nothing.
class QuizReporter : public Component, public Singleton<QuizReporter> {
public:
    /// Also makes the sender of e-mail, and the commands for scripts.
    static QuizReporter& Build();
    explicit QuizReporter(bool appendToCSV = true);
    ~QuizReporter() override;
    void Awake() override;
    void OnQuit() override;

    /// Reports the present state of the quiz. The files are written beside the frame, and the functions below wait for
    /// them. A channel that fails reports this, and does not stop the others.
    static void CreateReport();
    /// For a quiz that ends now. When a crash makes it end once more, files that are written already are not written
    /// again.
    static void CreateFinalReport();
    /// Opens the last HTML report in the browser panel. Scripts may ask for this as for EmailReport.
    static void ShowWebReport();
    static void HideReport();
    /// Whether the user reads it now.
    static bool IsShown() { return Instance() && The().shown; }
    /// Sends the last PDF report, else the HTML one. Any question may be the last one, so the scripts of all may ask
    /// for this: a completed quiz ends first, and one that goes on sends only what a script has reported of it
    /// meanwhile. A quiz that nobody has answered sends none.
    static void EmailReport();
    /// Call this when the next report is for another visitor.
    static void ResetLastReport();
    /// Waits until all files are written.
    static void Finish();
    static bool IsWriting() { return Instance() && The().disk.Busy(); }
    /// Whether a file of the last report could not be written, as on a full disk: the answers are still needed then.
    static bool LacksFile() { return Instance() && The().lacksFile; }

private:
    static void Create(std::string reportId);
    struct Written {
        Path file;
        /// Whose name it bears, in small letters.
        std::string user;
        /// Makes the same report for e-mail addresses that the tour names; null when it names none.
        std::function<ReportText(const Path&)> forTour;
    };
    /// The last reports by the names of their channels. Used only by the jobs on `disk`.
    using LastReports = std::map<std::string, Written>;
    /// The first of these channels that has written a file; null when none has.
    static const Written* FirstOf(const LastReports& reports, std::initializer_list<const char*> channels);

    bool appendToCSV;
    std::vector<std::unique_ptr<IQuizReportChannel>> channels;
    std::shared_ptr<LastReports> lastReports = std::make_shared<LastReports>();
    /// Counts the calls to show and to hide: only the last one has an effect.
    int showOrders = 0;
    Ref<Object> shown;
    bool lacksFile = false;
    /// Whether the quiz went on after the last report.
    bool isInterim = false;
    FileLane disk;
};

} // namespace lumora
