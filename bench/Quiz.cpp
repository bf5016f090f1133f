#include "BenchPlayer.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/dialog/AnswerWidgets.h"
#include "panorama/LoadTourData.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/TourState.h"

using namespace lumora;

namespace {

/// The first ten questions are in the current node, the others in another one.
void WriteQuestions(int count) {
    auto& hotspots = TourState::open.hotspotsDict;
    hotspots.clear();
    for (int number = 0; number < count; number++) {
        Record& hotspot = hotspots[number < 10 ? "node1" : "node2"].emplace_back();
        hotspot.Set("id", fmt::format("q{}", number));
        hotspot.Set("type", "Normal");
        hotspot.Set("x_mode", "question");
        hotspot.Set("lumo_question", R"json(Look at the seams. {"MultipleChoice": {"question": "Which was cast in one?",
            "answers": {"a": "The vase", "b": "The ring", "c": "Both", "d": "Neither"}, "answer": "a", "points": 3,
            "replies": {"true": "Bronze shrinks.", "false": "Look again."}, "actions": {"true": "showResult();"}}})json");
    }
}

struct QuizTrial {
    double readingFew = 0, readingMany = 0, usualFrame = 0, longestFrame = 1e9;

    static const QuizTrial& Get() {
        static QuizTrial trial;
        return trial;
    }

private:
    QuizTrial() {
        BenchPlayer player;
        // In turns, so that other work on the machine slows both down alike.
        std::vector<double> few, many;
        for (int round = 0; round < 9; round++) {
            few.push_back(Read(50));
            many.push_back(Read(500));
        }
        readingFew = std::ranges::min(few), readingMany = std::ranges::min(many);

        LoadTourData::OpenPanorama("node1", {}, true);
        FramesUntil([] { return !NodeState::extrasLoaded; });
        FramesUntil([] { return NodeState::extrasLoaded && StateManager::fadeState == FadeState::Visible; });
        // The best of three, because the machine itself may stall once.
        for (int round = 0; round < 3; round++) AnswerTen();
    }

    static double Read(int count) {
        WriteQuestions(count);
        double start = Time::Real();
        QuizManager::The().ParseQuestions();
        if (QuizManager::The().questions.Count() != count) throw std::runtime_error("questions are missing");
        return Time::Real() - start;
    }

    /// The file already has 489 answers. Measures each new answer from its confirmation until its result is shown.
    void AnswerTen() {
        QuizManager& quiz = QuizManager::The();
        quiz.StartQuiz();
        for (int index = 11; index < quiz.questions.Count(); index++)
            quiz.questions[index].result = {.userAnswer = {"a"}, .answered = true, .attempts = {{.userAnswer = {"a"}}}};
        std::vector<double> usual, saving;
        for (HotspotVR* mark : NodeObjects::All<HotspotVR>()) {
            quiz.OpenQuestion(mark->GetObject());
            mark->GetObject().GetBelow<AnswerWidgets>()->RestoreAnswer({"a"});
            std::ranges::copy(FramesUntil([left = 15]() mutable { return left-- == 0; }), std::back_inserter(usual));
            Subscription confirming = World::Get().At(Stage::Pointers, [&quiz] { quiz.ActiveView()->ConfirmAnswer(); });
            std::ranges::copy(FramesUntil([&quiz] { return quiz.ActiveView()->IsResultVisible(); }),
                              std::back_inserter(saving));
            quiz.CloseQuestion();
        }
        if (saving.empty()) throw std::runtime_error("nothing was answered");
        if (double longest = std::ranges::max(saving); longest < longestFrame)
            longestFrame = longest, usualFrame = Median(usual);
    }
};

/// Reading 500 questions, compared with 50.
void QuizReading(benchmark::State& state) {
    Judge<QuizTrial>(state, 12, [](auto& trial) { return trial.readingMany / trial.readingFew; });
}
BENCHMARK(QuizReading)->Iterations(1);

/// The longest frame while an answer is saved, compared with the median frame with an open question.
void QuizSavingAnAnswer(benchmark::State& state) {
    Judge<QuizTrial>(state, 3, [](auto& trial) { return trial.longestFrame / trial.usualFrame; });
}
BENCHMARK(QuizSavingAnAnswer)->Iterations(1);

} // namespace
