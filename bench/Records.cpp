// Writing reports and recording gaze must not slow down any frame.
#include "BenchPlayer.h"
#include "foundation/preferences/Preferences.h"
#include "learning/heatmaps/HeatmapDataStorage.h"
#include "learning/heatmaps/HeatmapSessionManager.h"
#include "learning/quiz/QuizManager.h"
#include "learning/reports/QuizReporter.h"

using namespace lumora;

namespace {

/// Each figure is the longest frame, compared with the median frame while nothing happens.
struct RecordKeeping {
    static const RecordKeeping& Get() {
        static const RecordKeeping trial;
        return trial;
    }
    double report = 0, gaze = 0;

private:
    RecordKeeping() {
        BenchPlayer player;
        double usual = Median(FramesUntil([frames = 0]() mutable { return ++frames > 60; }));
        // The median counts, because other work on the machine can disturb single rounds.
        std::vector<double> longestReport, longestGaze;
        for (int round = 0; round < 5; round++) {
            longestReport.push_back(std::ranges::max(WriteReports()));
            longestGaze.push_back(std::ranges::max(RecordGaze()));
        }
        report = Median(longestReport) / usual;
        gaze = Median(longestGaze) / usual;
    }

    /// Writes signed reports of 100 questions, in all three formats.
    static std::vector<double> WriteReports() {
        std::filesystem::remove_all(Folders::Data() / "Reports");
        QuizManager& quiz = QuizManager::The();
        quiz.questions.Clear();
        for (int number = 0; number < 100; number++) {
            Question question;
            question.questionid = fmt::format("node1|q{}", number);
            question.question = "Which of these <b>lights</b> does a ship see first as it rounds the point?";
            question.answers = {{"a", "The red one"}, {"b", "The green one"}, {"c", "The white one"}};
            quiz.questions.Add({question, {.userAnswer = {"b"}, .answered = true}});
        }
        Report& report = quiz.quizSettings.report;
        report.filesave = report.savetopdf = report.savetocsv = true;
        report.hmackey = "key";
        quiz.quizSettings.Initialize();
        PostToMain(QuizReporter::CreateReport);
        auto frames = FramesUntil(
            [first = true]() mutable { return !std::exchange(first, false) && !QuizReporter::IsWriting(); });
        if (FilesIn(Folders::Data() / "Reports", ".pdf").empty()) throw std::runtime_error("no report was written");
        return frames;
    }

    /// Records from the first sample in a new place, with its picture, until everything is on the disk.
    static std::vector<double> RecordGaze() {
        HeatmapDataStorage storage;
        std::filesystem::remove_all(storage.Folder());
        preferences.useHeatmaps.SetForThisRun(true);
        double sampled = Time::Real() + 2 * HeatmapData::interval;
        auto frames = FramesUntil([&, leaving = false]() mutable {
            if (leaving) return !HeatmapSessionManager::The().IsWriting();
            leaving = Time::Real() > sampled && !FilesIn(storage.Folder() / "HeatmapData" / "Places", ".jpg").empty();
            if (leaving) PostToMain([] { preferences.useHeatmaps.SetForThisRun(false); });
            return false;
        });
        if (storage.LoadAllPlaces().empty()) throw std::runtime_error("no gaze was recorded");
        return frames;
    }
};

void RecordsReportLongestFrame(benchmark::State& state) { Judge<RecordKeeping>(state, 3, &RecordKeeping::report); }
BENCHMARK(RecordsReportLongestFrame)->Iterations(1);

void RecordsGazeLongestFrame(benchmark::State& state) { Judge<RecordKeeping>(state, 3, &RecordKeeping::gaze); }
BENCHMARK(RecordsGazeLongestFrame)->Iterations(1);

} // namespace
