#pragma once

#include "engine/scene/Component.h"
#include "services/FileLane.h"

#include <map>

namespace lumora {

class IQuizReportChannel;

/// Turns a quiz into reports: hands its state to each channel that the tour wants and the edition allows, and shows or
/// sends what they wrote. Without a reporter in the scene, its orders do nothing.
class QuizReporter : public Component, public Singleton<QuizReporter> {
public:
    /// With the sender of e-mail, and the scripts' commands.
    static QuizReporter& Build();
    explicit QuizReporter(bool appendToCSV = true);
    ~QuizReporter() override;
    void Awake() override;
    void OnQuit() override;

    /// Takes the quiz as it stands now; the files are written beside the frame, and the orders below wait for them.
    /// A channel that fails says so, and stops no other.
    static void CreateReport();
    /// For a quiz that ends now. If a crash makes it end once more, what it has already written is not written again.
    static void CreateFinalReport();
    /// The last HTML report, in the browser panel.
    static void ShowWebReport();
    static void HideReport();
    /// The last PDF report, else the HTML one.
    static void EmailReport();
    /// The next report is another visitor's.
    static void ResetLastReport();
    static bool IsWriting() { return Instance() && Instance()->disk.Busy(); }

private:
    static void Create(std::string reportId);
    /// By the channels' names. Only the work on `disk` touches them.
    using ReportPaths = std::map<std::string, Path>;
    /// With the file of the first of these channels that has one, or an empty path.
    void WhenWritten(std::vector<std::string> names, std::function<void(const Path&)> then);

    bool appendToCSV;
    std::vector<std::unique_ptr<IQuizReportChannel>> channels;
    std::shared_ptr<ReportPaths> reportPaths = std::make_shared<ReportPaths>();
    /// Counts the orders to show and to hide: only the last one holds.
    int showOrders = 0;
    FileLane disk;
};

} // namespace lumora
