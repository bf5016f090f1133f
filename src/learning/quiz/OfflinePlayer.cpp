#include "learning/quiz/OfflinePlayer.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "learning/quiz/QuizManager.h"
#include "skin/ScreenRoom.h"
#include "state/skin/SkinLoadState.h"
#include "tour/FirstView.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"

namespace lumora {

/// The place relative to the upper right corner of the screen, beside the menu's button.
static constexpr glm::vec2 home(-FirstView::margin - FirstView::menuButtonSize - 8, -FirstView::margin);

void OfflinePlayer::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) { OfflinePlayerCheck(); });
    EventManager::onResetTour.Add(*this, [this] {
        if (canvas) canvas->GetObject().SetActive(false);
    });
}

void OfflinePlayer::OfflinePlayerCheck() {
    SessionStatus session = GuidedSession::Get().Status();
    bool shown = QuizManager::The().QuizAvailable() && !(session.available && session.joined) &&
                 preferences.allowLearning.Get() && preferences.showScoreToUser.Get();
    if (shown && !canvas) BuildPanel();
    if (canvas) canvas->GetObject().SetActive(shown);
}

void OfflinePlayer::BuildPanel() {
    Rectangle& place = PanelCanvas::Create("Score", Look::ScreenOrder::Tour, &GetObject());
    canvas = place.Get<PanelCanvas>();
    canvas->uprightWidth = FirstView::uprightWidth;
    LineLayout& row = Look::AddRow("Plate", place, 16);
    row.padding = {20, 11, 20, 11};
    auto& fit = row.GetObject().Add<FitContent>();
    fit.width = fit.height = true;
    Rectangle& plate = *row.Get<Rectangle>();
    Look::AddSmallPlate(plate);
    ScreenRoom::Add(plate);
    playerOfflinePanel = plate.GetObject().Add<CanvasGroup>();
    playerOfflinePanel->blocksRays = false;
    playerScore = Look::AddText("Points", plate, {}, Look::OneLine(Look::name));
    timeLeft = Look::AddText("Time", plate, {}, Look::OneLine(Look::text), Look::mist);
}

/// Beside the menu's button, or further left or down where something else stands there. A place that is free is kept,
/// whatever panels the skin opens.
glm::vec2 OfflinePlayer::PlaceOnScreen(const Rectangle& plate) {
    constexpr float step = 8;
    constexpr double pause = 0.25;
    if (!SkinLoadState::skinLoaded) return home;
    if (Time::UnscaledNow() < nextLookAtSkin) return plate.Position();
    nextLookAtSkin = Time::UnscaledNow() + pause;
    const Rectangle& screen = *canvas->Get<Rectangle>();
    ScreenRoom room(plate);
    auto isFree = [&](glm::vec2 corner) {
        return room.IsFree(screen, {screen.Local().Max() + corner - plate.Size(), plate.Size()});
    };
    if (isFree(plate.Position())) return plate.Position();
    for (float way = 0; way < screen.Size().y / 2; way += step)
        for (glm::vec2 place : {home - glm::vec2(way, 0), home - glm::vec2(0, way)})
            if (isFree(place)) return place;
    return home;
}

/// In a headset the plate stands above everything that opens.
void OfflinePlayer::Arrange() {
    constexpr float degreesUp = 27;
    // In the world the plate must not cover a skin's question.
    canvas->Get<Canvas>()->sortingLayer = canvas->InWorld() ? SortingLayer::Default : SortingLayer::GUI;
    Rectangle& plate = *playerOfflinePanel->Get<Rectangle>();
    glm::vec2 corner = canvas->InWorld() ? glm::vec2(0.5f) : glm::vec2(1);
    if (plate.Pivot() != corner) plate.Pin(corner, home, plate.Size());
    glm::vec2 place = canvas->InWorld() ? glm::vec2(0, canvas->HeightAt(degreesUp)) : PlaceOnScreen(plate);
    if (plate.Position() != place) plate.SetPosition(place);
}

void OfflinePlayer::Update() {
    if (!canvas || !canvas->GetObject().Active()) return;
    const QuizManager& quiz = QuizManager::The();
    bool showsScore = quiz.quizSettings.showscore;
    playerScore->GetObject().SetActive(showsScore);
    playerScore->SetText(LanguageTools::GetTranslation("Quiz/Score", {}, {WriteNumber(quiz.LatestScore().raw)}));
    std::string time = quiz.TimeLeftInWords();
    timeLeft->GetObject().SetActive(!time.empty());
    timeLeft->SetText(time);
    bool shown = (showsScore || !time.empty()) && StateManager::IsTour() && !StateManager::IsFaded();
    playerOfflinePanel->alpha = shown ? 1 : 0;
    Arrange();
}

} // namespace lumora
