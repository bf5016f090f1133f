#include "learning/quiz/OfflinePlayer.h"

#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "learning/quiz/QuizManager.h"
#include "tour/FirstView.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"

namespace lumora {

void OfflinePlayer::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) { OfflinePlayerCheck(); });
    EventManager::onResetTour.Add(*this, [this] {
        if (canvas) canvas->GetObject().SetActive(false);
    });
}

void OfflinePlayer::OfflinePlayerCheck() {
    SessionStatus session = GuidedSession::Get().Status();
    bool shown = QuizManager::Instance()->QuizAvailable() && !(session.available && session.joined) &&
                 Preferences::GetBool("pano", "bAllowLearning") && Preferences::GetBool("pano", "bShowScoreToUser");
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
    playerOfflinePanel = plate.GetObject().Add<CanvasGroup>();
    playerOfflinePanel->blocksRays = false;
    playerScore = Look::AddText("Points", plate, {}, Look::OneLine(Look::name));
    timeLeft = Look::AddText("Time", plate, {}, Look::OneLine(Look::text), Look::mist);
}

/// On a screen beside the menu's button; in a headset above all that opens.
void OfflinePlayer::Arrange() {
    constexpr float margin = 24, menuButton = 48 + 8, degreesUp = 27;
    // In space it must not lie over a skin's question.
    canvas->Get<Canvas>()->sortingLayer = canvas->InWorld() ? SortingLayer::Default : SortingLayer::GUI;
    Rectangle& plate = *playerOfflinePanel->Get<Rectangle>();
    glm::vec2 corner = canvas->InWorld() ? glm::vec2(0.5f) : glm::vec2(1);
    glm::vec2 place =
        canvas->InWorld() ? glm::vec2(0, canvas->HeightAt(degreesUp)) : -glm::vec2(margin + menuButton, margin);
    if (plate.Pivot() != corner) plate.Pin(corner, place, plate.Size());
    if (plate.Position() != place) plate.SetPosition(place);
}

void OfflinePlayer::Update() {
    if (!canvas || !canvas->GetObject().Active()) return;
    const QuizManager& quiz = *QuizManager::Instance();
    bool showsScore = quiz.quizSettings.showscore;
    playerScore->GetObject().SetActive(showsScore);
    playerScore->SetText(LanguageTools::GetTranslation("Quiz/Score", {}, {WriteNumber(quiz.latestScore.raw)}));
    float limit = quiz.quizSettings.timelimit;
    bool isUp = limit > 0 && quiz.session.Elapsed() >= limit;
    bool showsTime = isUp || (limit > 0 && !quiz.session.HasEnded() && !quiz.TimeLimitHandled());
    timeLeft->GetObject().SetActive(showsTime);
    timeLeft->SetText(isUp ? LanguageTools::GetTranslation("Quiz/TimeUp") : quiz.session.TimeRemainingFormatted(limit));
    bool shown = (showsScore || showsTime) && StateManager::IsTour() && !StateManager::IsFaded();
    playerOfflinePanel->alpha = shown ? 1 : 0;
    Arrange();
}

} // namespace lumora
