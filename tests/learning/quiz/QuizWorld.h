#pragma once

#include "foundation/language/ProjectTranslation.h"
#include "learning/quiz/QuizManager.h"
#include "panorama/CubeBuilder.h"
#include "panorama/LoadTourData.h"
#include "skin/SkinWorld.h"
#include "state/skin/SkinPlaceholders.h"
#include "ui/canvases/Fades.h"
#include "ui/keyboard/WebKeyboardManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

/// A viewer with every kind of pointer in a hall. The test writes the questions before it begins the tour.
struct QuizWorld : SkinWorld {
    using Texts = std::vector<std::string>;

    QuizWorld() {
        StorageManager::configPath = (world.folder / "config").string() + "/";
        Display::Resize(320, 180); // a small screen, because drawing takes most of the time
        CubeBuilder::BuildHolders();
        BuildFadeOverlay();
        WebKeyboardManager::Build();
        Object::Create("TourManager").Add<LoadTourData>();
        QuizManager::OnQuizStarted.Add(quiz, [this] { heard += "started "; });
        QuizManager::OnQuizResumed.Add(quiz, [this] { heard += "resumed "; });
        QuizManager::OnQuizEnded.Add(quiz, [this] { heard += quiz.IsLeavingTour() ? "left " : "ended "; });
        SkinVariables::OnWritten("heard", [this](std::string_view what) { heard += fmt::format("{} ", what); });
    }
    ~QuizWorld() override {
        LoadTourData::ResetTour();
        SkinVariables::OnWritten("heard", {});
        StorageManager::configPath.clear();
    }

    /// Adds a question that is worth 2 points and shows its result. `members` is JSON with ' instead of ", and `
    /// instead of '.
    void Ask(const std::string& id, const std::string& type, const std::string& members, float pan = 0) {
        std::string json = fmt::format("{{'{}': {{'question': '{}?', 'points': 2, 'replies': {{'true': 'Yes', 'false': "
                                       "'No'}}, 'actions': {{'true': 'showresult();', 'false': 'showresult();'}}}}}}"
                                       "{{'{}': {{{}}}}}",
                                       type, id, type, members);
        std::string skin = "ht_lumo_question_" + (type == "MultipleChoice" ? "mc" : LowerAscii(type));
        AddHotspot(id, {{"x_mode", "question"}, {"skinid", skin}, {"pan", WriteNumber(pan)}, {"lumo_question", json}});
    }
    void Settings(const std::string& members) {
        Record& last = hotspots.back();
        last.Set("lumo_question", last["lumo_question"] + "{'Settings': {" + members + "}}");
    }
    void AddArea(const std::string& id, int pan) {
        AddHotspot(id, {{"type", "Poly"},
                        {"title", "The " + id},
                        {"polytype", "polystring"},
                        {"vertices", fmt::format("{0}|22|{1}|22|{1}|14|{0}|14", pan + 4, pan - 4)}});
    }
    void AddHotspot(const std::string& id, std::initializer_list<std::pair<std::string, std::string>> values) {
        Record& record = hotspots.emplace_back();
        record.Set("id", id), record.Set("type", "Normal"), record.Set("x_mode", "none");
        for (auto& [key, value] : values) record.Set(key, value);
    }

    /// Starts the tour; can be called again.
    void Begin(const std::string& skin = {}) {
        LoadTourData::ResetTour();
        NodeState::Reset();
        TourState::tourXmlType = "pano2vr";
        for (auto* node : {"hall", "garden"}) tour.AddNode(node, {120, 150, 130});
        SkinPlaceholders::nodeOrder = {"hall", "garden"};
        for (Record record : hotspots) {
            record.Set("lumo_question", Replace(Replace(record["lumo_question"], "'", "\""), "`", "'"));
            TourState::open.currentXmlString += record["lumo_question"];
            TourState::open.hotspotsDict["hall"].push_back(record);
        }
        TourState::open.tourHasQuestions = true;
        for (auto* language : {"en", "de"}) ProjectTranslation::tourLanguages[language] = language;
        if (!inGerman.empty())
            ProjectTranslation::ParseSkinTranslation(
                WriteJson({{"languages", {"de"}}, {"projectLanguage", "en"}, {"translations", inGerman}}));
        SkinVariables::CreateVariable("heard", "text", "");
        EventManager::onTourConfigLoaded(TourState::loadingXmlFile, TourState::loadingXmlPath);
        SkinLoader::Load({.xml = skin});
        GoTo("hall");
    }
    void GoTo(const std::string& node) {
        LoadTourData::OpenPanorama(node);
        ASSERT_TRUE(world.StepUntil([&] {
            return NodeState::currentNodeId == node && NodeState::extrasLoaded &&
                   StateManager::fadeState == FadeState::Visible;
        }));
        world.Run(0.3);
    }

    void Script(std::string_view commands) {
        VRScript::ExecuteCommands(nullptr, commands);
        Settle();
    }
    /// Does what another user's device has sent, as this one does while a guide leads it.
    void FollowGuide(const RecordedSession::Click& click) {
        GuidedSession::Unsent repeated(GuidedSession::Reach::Repeated);
        quiz.Imitate([&] { EXPECT_TRUE(RecordedSession::Repeat(click)) << click.path; });
    }
    /// Waits until an answer is saved and panels have finished moving.
    void Settle() {
        EXPECT_TRUE(world.StepUntil([this] { return !quiz.IsSavingAnswer(); }));
        world.Run(0.3);
    }
    void Type(const std::string& text) {
        world.input.Type(text);
        world.Run(0.1);
    }
    glm::vec2 PixelOf(float pan, float tilt) const { return Camera::Main()->WorldToScreen(PanTiltPoint(pan, tilt, 5)); }
    /// For `Way::Gaze`.
    void Look(float pan, float tilt, double seconds) {
        script->next.head->rotation = glm::inverse(rig.offset->Rotation()) * LookRotation(PanTiltPoint(pan, tilt, 1));
        world.Run(seconds);
    }
    const Result& ResultOf(const std::string& id) const { return quiz.questions.GetById("hall|" + id)->result; }
    static std::string Value(std::string_view variable) { return SkinVariables::GetValue(variable); }
    /// The quiz's events and the texts that scripts wrote into "heard", since the last call.
    std::string Heard() { return std::exchange(heard, {}); }

    QuizManager& quiz = QuizManager::Build();
    TourData::Records hotspots;
    /// The tour's texts in German, by those in English.
    std::map<std::string, Texts> inGerman;

private:
    std::string heard;
};

} // namespace lumora
