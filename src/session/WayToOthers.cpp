#include "session/WayToOthers.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/Addresses.h"
#include "learning/quiz/QuizManager.h"
#include "library/MainMenu.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "session/TourPlaces.h"
#include "session/mirroring/SyncStateManager.h"
#include "state/tour/ComingTours.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourLists.h"
#include "tour/TourManager.h"
#include "ui/dialogs/ErrorManager.h"

namespace lumora {

namespace {

/// Rows in the list of users show even less.
constexpr size_t longestTitle = 300;

PlayerScript* LocalPlayer() { return RemoteControl::The().localPlayer.Get(); }

/// The first one that is not empty.
std::string FirstOf(std::initializer_list<std::string> texts) {
    auto found = std::ranges::find_if(texts, [](auto& text) { return !text.empty(); });
    return found == texts.end() ? "" : *found;
}

} // namespace

void WayToOthers::Awake() {
    if (!Claim(*this)) return;
    EventManager::onTourFailed.Add(*this, [this](auto&) {
        failedTour = NameForOthers(TourState::currentTourXml);
        missingTour.clear();
        // Nothing stands here any more, and the guide's list says so.
        placeIsNews |= NodeState::currentNodeId.empty();
        TellPlace();
        PlayerScript* watched = LiveView::The().viewingPlayer.Get();
        if (watched && watched->tourNodePan->TourXml == failedTour) StayHere(*watched);
    });
    EventManager::onResetTour.Add(*this, [this] { ownPlace = {}; });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) {
        failedTour.clear();
        missingTour.clear();
        tourCameLate = true;
    });
    EventManager::onTourTilesReady.Add(*this, [this] { CatchUp(); });
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) { TellPlace(); });
}

void WayToOthers::UpdatePlayerPano(std::string_view tourXml, std::string_view nodeId, std::string_view targetPan) {
    const TourData& tour = TourState::open;
    std::string node(nodeId), address = NameForOthers(tourXml);
    std::string tourTitle = FirstOf(
        {tour.tourDict["tour_title"], tour.tourDict["masternode_title"], tour.tourDict["start_title"], address});
    std::string nodeTitle = FirstOf({TourState::NodeValues(node)["userdata_title"], node});
    ownPlace = {address, node, std::string(targetPan),
                CutUtf16(LanguageParameters::FormatText(tourTitle), longestTitle),
                CutUtf16(LanguageParameters::FormatText(nodeTitle), longestTitle)};
    placeIsNews = true;
    // The guide waits for those who are led: they arrive when the place stands.
    const PlayerScript* self = LocalPlayer();
    bool led = self && (self->isFollowing || self->isLockedBy);
    if (!led || NodeState::extrasLoaded) TellPlace();
}

std::string WayToOthers::NameForOthers(std::string_view tourXml) const {
    // The station leads by its own name, which older visitors look for.
    const PlayerScript* self = LocalPlayer();
    bool leads = self && self->isHost && !self->isLockedBy && !LiveView::The().IsAway();
    return tourXml == ledTo.address && !leads ? ledTo.name : SharedTourAddress(tourXml);
}

void WayToOthers::TellPlace() {
    PlayerScript* self = LocalPlayer();
    if (!self || LiveView::The().IsAway()) return;
    if (std::exchange(placeIsNews, false)) self->CmdTourNodePanChange(ownPlace);
}

void WayToOthers::BeBack() {
    PlayerScript* self = LocalPlayer();
    if (!self) return;
    // Where the own place no longer opens, the user is somewhere else.
    placeIsNews = false;
    if (!ownPlace.Node.empty()) UpdatePlayerPano(TourState::currentTourXml, ownPlace.Node, ownPlace.Pan);
    if (auto* quiz = QuizManager::Instance()) {
        self->CmdSetQuestionMode(quiz->ActiveQuestionMode());
        RemoteControl::The().ReportScore(quiz->LatestScore().raw);
    }
    if (!self->isLockedBy) return;
    MatchPano(*self->isLockedBy);
    MatchMenu(*self->isLockedBy);
    SyncStateManager::The().Welcome(*self); // the others have gone on with their guide
}

void WayToOthers::MatchPano(PlayerScript& user) {
    if (LocalPlayer() == &user) return;
    awaitingTour.Stop();
    const TourNodePan& place = user.tourNodePan;
    bool inMenu = !user.menuActive->empty(), nowhere = place.TourXml.empty() || place.Node.empty();
    if (!nowhere && !(place == ownPlace)) {
        RoutineHandle way = StartRoutine(GoTo(user));
        if (way.Running()) awaitingTour = way; // else this device may be on another way by now
        return;
    }
    // What did not open here meanwhile no longer keeps this user from the others, unless it is this place itself.
    if (auto* messages = ErrorManager::Instance(); messages && !nowhere && !NodeState::TilesMissing())
        messages->WithdrawThoseOfPlaces();
    if (inMenu)
        ShowPageOf(user);
    else if (!nowhere && StateManager::IsMenu())
        TourManager::The().HideMenu();
}

/// Goes where this user is, as soon as the tour is found here and, if it comes as a package, is installed.
Routine WayToOthers::GoTo(Ref<PlayerScript> user) {
    const TourNodePan place = user->tourNodePan;
    bool isOpen = place.TourXml == ownPlace.TourXml && place.TourTitle == ownPlace.TourTitle;
    std::string address = isOpen ? TourState::currentTourXml : LiveView::The().OwnTour().Text();
    if (!isOpen) co_await FindOwnTour(place.TourXml, place.TourTitle, address);
    if (Path file = Address::OfTour(address).File(); !file.empty() && ComingTours::Has(file)) {
        co_await ComingTours::Await(file);
        // Meanwhile the other one may have gone on.
        if (user && !ComingTours::Has(file)) MatchPano(*user);
    } else if (user) {
        OpenPlaceOf(*user, address);
    }
}

void WayToOthers::OpenPlaceOf(PlayerScript& user, const std::string& address) {
    const TourNodePan& place = user.tourNodePan;
    if (address.empty()) return Log::Info("[WayToOthers MatchPano] There is no place {}", place.TourXml);
    bool sameTour = TourState::currentTourXml == address;
    if (sameTour && place.IsSamePlace(ownPlace) && place.Pan == ownPlace.Pan) {
        ownPlace.TourTitle = place.TourTitle; // on this device, the same tour may have another one
        return MatchPano(user);
    }
    // A tour whose loading was called off, for example for the menu, has no nodes yet.
    bool opened = !NodeState::currentNodeId.empty() || !NodeState::nodeToLoad.empty();
    // This user may have opened the same tour from another folder.
    bool isHere = sameTour && (opened || TourManager::IsTourComing());
    if (!isHere && LocalFileMissing(address)) {
        const PlayerScript* self = LocalPlayer();
        bool led = self && (self->isFollowing == &user || self->isLockedBy == &user);
        bool toldBefore = std::exchange(missingTour, place.TourXml) == place.TourXml;
        // Whoever is led hears of it once, and not at each step of the guide.
        if (!led || !toldBefore) StayHere(user);
        return;
    }
    ledTo = {place.TourXml, address};
    if (sameTour && place.TourXml == failedTour) return;
    // The place would else open behind the menu.
    if (sameTour && opened && StateManager::IsMenu() && user.menuActive->empty()) TourManager::The().HideMenu();
    if (sameTour && TourManager::IsTourComing()) return; // CatchUp will compare the places again
    Log::Info("[WayToOthers MatchPano] To {}: {} {}", user.Name(), place.TourXml, place.Node);
    if (sameTour && opened) return TourManager::The().OpenPanoramaFromSession(place.Node, place.Pan);
    Address tour = RemoteControl::The().IsNear(user) ? Address::OfTour(address) : Address::OfOtherDevice(address);
    TourManager::The().StartTourFromSession(tour, TourType::Storage, true, place.Node, place.Pan);
}

/// Called when a user whom this one wants to see, or follows, is in a tour that does not open here.
void WayToOthers::StayHere(const PlayerScript& user) {
    bool viewed = LiveView::The().viewingPlayer == &user;
    if (viewed) LiveView::The().StopViewing();
    Log::Info("[WayToOthers] {} does not open here", user.tourNodePan->TourXml);
    std::vector<std::string> names{AsPlainLetters(user.ShownName()), AsPlainLetters(user.tourNodePan->TourTitle)};
    ErrorManager::ShowError({.title = LanguageTools::GetTranslation(viewed ? "Session/LiveViewEnded" : "Arrival/Title"),
                             .text = LanguageTools::GetTranslation("Session/LacksTour", {}, names),
                             .ofPlace = !viewed});
}

/// The user whom this one follows may have gone on while the tour was loading.
void WayToOthers::CatchUp() {
    const PlayerScript* self = LocalPlayer();
    if (!std::exchange(tourCameLate, false) || !self) return;
    PlayerScript* leader = LiveView::The().viewingPlayer.Get();
    if (!leader && LiveView::The().IsAway()) return;
    if (!leader) leader = self->isLockedBy ? self->isLockedBy.Get() : self->isFollowing.Get();
    if (leader && leader->menuActive->empty()) MatchPano(*leader);
}

void WayToOthers::MatchMenu(PlayerScript& user) {
    if (!LocalPlayer()) return;
    if (user.menuActive->empty()) {
        if (StateManager::IsMenu()) MatchPano(user);
        return;
    }
    if (!StateManager::IsMenu()) TourManager::The().ShowMenu(true);
    if (StateManager::IsMenu()) awaitingTour.Stop(); // else this device has no menu, and the tour is still wanted
    ShowPageOf(user);
}

/// The settings are everybody's own: who is led stays on the page before, and sees no controls that don't answer.
void WayToOthers::ShowPageOf(const PlayerScript& user) {
    bool watched = LiveView::The().viewingPlayer == &user;
    if (watched || *user.menuActive != "Settings") ShowMenuPage(*user.menuActive);
}

std::string WayToOthers::OwnMenuPage() {
    if (!StateManager::IsMenu()) return {};
    // An edition's own menu has no pages that others know. They pass over this name, but know where the user is.
    return Customization::Get().appSettings.useCustomMenu ? "OwnMenu" : TourLists::currentMenu;
}

/// An edition with a menu of its own has none of the pages that the other devices name.
void WayToOthers::ShowMenuPage(const std::string& page) {
    if (auto* menu = MainMenu::Instance(); menu && page != TourLists::currentMenu) menu->ShowMenuItem(page);
}

} // namespace lumora
