#include "session/mirroring/StateKinds.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/ScenePaths.h"
#include "hotspots/HotspotVR.h"
#include "learning/quiz/QuizManager.h"
#include "learning/quiz/dialog/QuestionHandler.h"
#include "media/films/SkyboxVideoManager.h"
#include "media/overlays/MediaOverlay.h"
#include "scripts/VRScript.h"
#include "skin/SkinGlobals.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "state/tour/NodeObjects.h"
#include "tour/TourManager.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/HotspotMenu.h"
#include "ui/web/WebViewHolder.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// By the scene paths of the things.
using States = std::vector<std::pair<std::string, std::string>>;

struct Kind {
    /// Other devices know the kind by this name.
    std::string_view name;
    States (*write)(StateReader reader, const TourBeginning& beginning);
    void (*show)(Object& thing, std::string_view state, const TourBeginning& beginning);
};

template <class T> States StatesOf(StateReader, const TourBeginning&) {
    States states;
    for (auto* thing : NodeObjects::All<T>()) states.emplace_back(thing->GetObject().ScenePath(), thing->GetState());
    return states;
}

template <class T> void SetState(Object& thing, std::string_view state, const TourBeginning&) {
    if (T* component = thing.Get<T>()) component->SetState(state);
}

/// What a script has yet to show here may have been shown there already: then it would not come back.
States StatesOfElements(StateReader, const TourBeginning&) {
    States states;
    const auto yetToShow = VRScript::YetToShow();
    for (auto* element : NodeObjects::All<ElementControl>())
        if (!element->Hidden() || !yetToShow.contains(element))
            states.emplace_back(element->GetObject().ScenePath(), element->GetState());
    return states;
}

States TourLanguage(StateReader, const TourBeginning&) {
    const std::string& language = ProjectTranslation::GetCurrentLanguage();
    auto* tours = TourManager::Instance();
    if (!tours || language.empty()) return {};
    return {{tours->GetObject().ScenePath(), language}};
}

void SpeakLanguage(Object&, std::string_view language, const TourBeginning&) { ProjectTranslation::TakeOver(language); }

/// Who is led gets the variables that have changed, and keeps the own answers. The own quiz is put aside whole.
States PartsOfQuiz(StateReader reader, const TourBeginning& beginning) {
    States parts;
    auto* quiz = QuizManager::Instance();
    if (!quiz || reader == StateReader::Self) return parts;
    for (auto& part : reader == StateReader::Led ? beginning.ChangedVariables() : quiz->WriteParts())
        parts.emplace_back(quiz->GetObject().ScenePath(), std::move(part));
    return parts;
}

void TakePartOfQuiz(Object& thing, std::string_view part, const TourBeginning&) {
    if (auto* quiz = thing.Get<QuizManager>()) quiz->TakePart(part);
}

States ChangedLooks(StateReader, const TourBeginning& beginning) {
    auto changes = beginning.ChangesSince();
    return {changes.begin(), changes.end()};
}

void ShowLook(Object& thing, std::string_view changes, const TourBeginning& beginning) {
    if (auto* element = thing.Get<SkinElement>()) beginning.Show(*element, changes);
}

/// How far the user has come in what the tour's interface shows, such as a film or a document.
States PartsOfSkin(StateReader, const TourBeginning&) {
    States states;
    for (auto& element : SkinGlobals::SkinElements()) {
        bool seen = element->elementComponent && element->GetObject().ActiveInScene();
        if (std::string state = seen ? element->elementComponent->GetState() : ""; !state.empty())
            states.emplace_back(element->GetObject().ScenePath(), std::move(state));
    }
    return states;
}

void ShowPartOfSkin(Object& thing, std::string_view state, const TourBeginning&) {
    auto* element = thing.Get<SkinElement>();
    if (element && element->elementComponent) element->elementComponent->SetState(state);
}

/// What lies below this user's pointer. Who watches sees its lights and hints, as this user does.
States PointedAt(StateReader reader, const TourBeginning&) {
    States elements;
    if (reader == StateReader::Watcher) return elements;
    for (auto& element : SkinPointerCoordinator::Hovered())
        if (element) elements.emplace_back(element->GetObject().ScenePath(), "");
    return elements;
}

/// Lights and hints have come with the looks, and no pointer would take them away here.
void PassOver(Object& thing, std::string_view, const TourBeginning&) {
    if (auto* element = thing.Get<SkinElement>()) SkinPointerCoordinator::PassOver(*element);
}

/// Null while none is open.
QuestionFlow* ActiveQuestion() {
    auto* quiz = QuizManager::Instance();
    return quiz ? dynamic_cast<QuestionFlow*>(quiz->ActiveView()) : nullptr;
}

States OpenQuestion(StateReader reader, const TourBeginning&) {
    QuestionFlow* question = ActiveQuestion();
    // Who comes after the answer has come too late for this question.
    if (!question || (reader != StateReader::Watcher && question->IsAnswered())) return {};
    return {{question->GetObject().ScenePath(), question->GetState()}};
}

/// The view of a mark's question is made when the question first opens.
void ShowQuestion(Object& thing, std::string_view state, const TourBeginning&) {
    auto* question = thing.Get<QuestionFlow>();
    if (!question && thing.Get<HotspotVR>()) question = &thing.Add<QuestionHandler>();
    if (question) question->SetState(state);
}

/// The document or film beside the open question, with which it opens. A skin's question has its own among the parts of
/// the skin.
States MediumOfQuestion(StateReader, const TourBeginning&) {
    auto* dialog = dynamic_cast<QuestionHandler*>(ActiveQuestion());
    auto* medium = dialog ? dialog->GetObject().GetBelow<MediaOverlay>() : nullptr;
    if (!medium) return {};
    return {{medium->GetObject().ScenePath(), medium->GetState()}};
}

/// Null where an edition has a menu of its own.
HotspotMenu* TourMenu() {
    DialogPanel* panel = DialogManager::GetDialog("TourDialog");
    return panel ? panel->Get<HotspotMenu>() : nullptr;
}

States OpenTourMenu(StateReader reader, const TourBeginning&) {
    auto* tours = TourManager::Instance();
    if (!tours || !tours->IsTourDialogOpen() || reader == StateReader::Self) return {};
    const HotspotMenu* menu = TourMenu();
    return {{tours->GetObject().ScenePath(), WriteJson(Json{{"page", menu ? menu->CurrentPage() : 0}})}};
}

void ShowTourMenu(Object&, std::string_view state, const TourBeginning&) {
    TourManager::The().ShowTourDialog();
    int page = 0;
    auto json = ParseJson(state);
    if (HotspotMenu* menu = TourMenu(); menu && json && Fill(*json, "page", page)) menu->ShowPage(page);
}

States StateOfQuiz(StateReader reader, const TourBeginning&) {
    auto* quiz = QuizManager::Instance();
    if (!quiz || reader != StateReader::Watcher) return {};
    return {{quiz->GetObject().ScenePath(), quiz->GetState()}};
}

/// With LIVE VIEW, the film all around plays and stands as the watched user's does.
States OwnFilm(StateReader reader, const TourBeginning&) {
    auto* film = SkyboxVideoManager::Instance();
    if (!film || !film->PanoMediaPlayer().ShownTime() || reader != StateReader::Self) return {};
    auto time = film->Time();
    // One that had ended plays to its end once more, where it may leave the place.
    bool goesOn = time->playing || time->givesWay || time->current >= time->duration;
    return {{film->GetObject().ScenePath(), goesOn ? "Plays" : ""}};
}

void LetFilmGoOn(Object& thing, std::string_view plays, const TourBeginning&) {
    constexpr double lastMoment = 0.2;
    auto* film = thing.Get<SkyboxVideoManager>();
    auto time = film ? film->Time() : std::nullopt;
    if (!time || time->duration == 0) return; // it has yet to open
    bool ended = time->current >= time->duration;
    if (ended && !film->LeadsOn()) return;
    // Nobody is led on who watches another user. So a film that has ended meanwhile ends once more.
    if (ended) film->SeekTo(time->duration - lastMoment, true);
    plays.empty() ? void(film->Pause()) : film->PlayNow();
}

/// A mark's click may run scripts and opens media, so what it could change comes after the marks. The quiz's own state
/// says that all of it has come.
const Kind kinds[] = {
    {"Language", TourLanguage, SpeakLanguage},
    {"HotspotVR", StatesOf<HotspotVR>, SetState<HotspotVR>},
    {"ElementControl", StatesOfElements, SetState<ElementControl>},
    {"MediaOverlay", StatesOf<MediaOverlay>, SetState<MediaOverlay>},
    {"SkyboxVideoManager", OwnFilm, LetFilmGoOn},
    {"QuizSnapshot", PartsOfQuiz, TakePartOfQuiz},
    {"SkinElement", ChangedLooks, ShowLook},
    {"SkinMedium", PartsOfSkin, ShowPartOfSkin},
    {"PointedAt", PointedAt, PassOver},
    {"QuestionFlow", OpenQuestion, ShowQuestion},
    {"MediaOverlay", MediumOfQuestion, SetState<MediaOverlay>},
    {"TourManager", OpenTourMenu, ShowTourMenu},
    {"QuizManager", StateOfQuiz, SetState<QuizManager>},
};

} // namespace

std::vector<ThingState> WriteStates(StateReader reader, const TourBeginning& beginning) {
    std::vector<ThingState> all;
    for (const Kind& kind : kinds)
        for (auto& [path, state] : kind.write(reader, beginning)) all.push_back({path, kind.name, std::move(state)});
    return all;
}

void CloseWhatHasNoState() {
    std::vector<const Object*> ofMarks;
    for (auto* mark : NodeObjects::All<HotspotVR>()) ofMarks.push_back(mark->Media());
    auto isOfMark = [&](const Object& opened) {
        return std::ranges::any_of(ofMarks, [&](auto* one) { return one && (one == &opened || one->IsBelow(opened)); });
    };
    for (auto* overlay : NodeObjects::All<MediaOverlay>())
        if (overlay->stand == MediaOverlay::Stand::Opened && !isOfMark(overlay->GetObject())) overlay->Close();
    auto* browser = WebViewHolder::Instance();
    if (browser && browser->IsOpen() && !isOfMark(browser->GetObject())) browser->HideWebView(false);
}

std::string AskedQuestion() {
    const QuestionFlow* question = ActiveQuestion();
    return question && !question->IsAnswered() ? question->GetObject().ScenePath() : "";
}

void ShowState(const ThingState& state, const TourBeginning& beginning) {
    Object* thing = GetGameObjectByPath(state.path);
    if (!thing) return;
    auto kind = std::ranges::find(kinds, state.kind, &Kind::name);
    if (kind == std::end(kinds)) return Log::Warning("[StateKinds] No state of this kind is known: {}", state.kind);
    kind->show(*thing, state.text, beginning);
}

} // namespace lumora
