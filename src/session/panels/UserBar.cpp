#include "session/panels/UserBar.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/ui/ScrollView.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "session/LiveView.h"
#include "session/RemoteControl.h"
#include "session/WayToOthers.h"
#include "session/panels/UserSpeaking.h"
#include "ui/look/ButtonTip.h"
#include "ui/widgets/FlowLayout.h"

namespace lumora {

static constexpr float viewAngle = 64;

static bool AllowsRemoteControl() { return Customization::Get().appSettings.allowRemoteControl; }

/// The edition's colours, including those for a button that is on.
static StateColours ColoursOfButtons() {
    auto& edition = Customization::Get().colorSettings;
    StateColours colours = edition.remoteButtonColors;
    colours.selected = StateColours(edition.remoteButtonColorsToggled).selected;
    colours.disabled = Look::none;
    return colours;
}

static PlayerScript* OwnUser() {
    auto* session = RemoteControl::Instance();
    return session ? session->localPlayer.Get() : nullptr;
}

/// Whether this device shows the user's view.
static bool IsWatched(const PlayerScript& user) { return user.isViewed && &user != OwnUser(); }

UserBar::Whereabouts UserBar::WhereIs(const PlayerScript& user, const PlayerScript& local) {
    bool samePlace = user.tourNodePan->IsSamePlace(*local.tourNodePan);
    if (!user.isJoined) return Whereabouts::Away;
    if (!local.menuActive->empty()) {
        if (*user.menuActive == *local.menuActive) return Whereabouts::Here;
        return samePlace ? Whereabouts::InMenu : Whereabouts::Elsewhere;
    }
    if (samePlace) return user.menuActive->empty() ? Whereabouts::Here : Whereabouts::InMenu;
    return user.tourNodePan->TourXml == local.tourNodePan->TourXml ? Whereabouts::SameTour : Whereabouts::Elsewhere;
}

// Building.

UserBar& UserBar::Create(Rectangle& list, PlayerScript& player) {
    LineLayout& column = Look::AddColumn("User", list, 4);
    column.fillAcross = true;
    auto& bar = column.GetObject().Add<UserBar>();
    bar.player = player;
    Rectangle& place = *column.Get<Rectangle>();
    bar.BuildRow(place);
    bar.BuildInfo(place);
    bar.BuildResetConfirm(place);
    bar.UpdateStatusIcons();
    return bar;
}

void UserBar::BuildRow(Rectangle& column) {
    constexpr float height = 64;
    userButton = Look::AddButton("Row", column, {}, nullptr, Look::ButtonKind::Quiet);
    Rectangle& row = *userButton.place;
    auto& line = *row.Get<LineLayout>();
    line.padding = {12, 0, 12, 0};
    line.alignment = {0, 0.5f};
    row.Get<LayoutElement>()->preferred.y = height;
    userButton.button->onToggle.Add(*this, [this] { TogglePanoInfo(); });

    BuildRadar(row);
    LineLayout& texts = Look::AddColumn("Texts", row, 0);
    texts.fillAcross = true;
    Look::TakeRest(*texts.Get<Rectangle>());
    TextStyle plainName = Look::OneLine(Look::name), plainPlace = Look::OneLine(Look::small);
    plainName.tags = plainPlace.tags = false; // other users have chosen these texts, so tags are not applied
    usernameText = Look::AddText("Name", *texts.Get<Rectangle>(), {}, plainName);
    placeText = Look::AddText("Place", *texts.Get<Rectangle>(), {}, plainPlace, Look::mist);
    guideSign = Look::AddIcon("Guides", row, Look::Icon::guide, 20);
    statusIcon = Look::AddIcon("Status", row, "", 20);
    UserSpeaking::Create(row, *player);
    scoreText = Look::AddText("Score", row, {}, Look::name, Look::white, AlignX::Right);
    scoreText->GetObject().Add<LayoutElement>().smallest.x = 32;
    for (auto& [label, atRest] : {std::pair(usernameText, Look::white),
                                  {placeText, Look::mist},
                                  {guideSign, Look::white},
                                  {statusIcon, Look::white},
                                  {scoreText, Look::white}})
        userButton.button->AddColours(*label, {atRest, Look::ink, Look::ink, atRest, atRest});
    ShowName();
    ShowScore();
}

void UserBar::BuildRadar(Rectangle& row) {
    constexpr float size = 32;
    Rectangle& place = Rectangle::Create("Radar", row, glm::vec2(size));
    place.GetObject().Add<LayoutElement>().preferred = glm::vec2(size);
    radar = Rectangle::Create("Ring", place, glm::vec2(size - 2)).GetObject().Add<Ring>().SetThickness(2.5f);
    radarView = Rectangle::Create("View", place, glm::vec2(size - 6)).GetObject().Add<Ring>().SetFill(viewAngle / 360);
    radar->pointerTarget = radarView->pointerTarget = false;
}

void UserBar::BuildInfo(Rectangle& column) {
    LineLayout& info = Look::AddColumn("Info", column);
    info.padding = {12, 8, 12, 0};
    info.fillAcross = true;
    panoInfoPanel = info.Get<Rectangle>();
    panoInfoPanel->GetObject().SetActive(false);
    auto add = [&](Look::ButtonParts parts, void (UserBar::*action)()) {
        parts.button->AddColours(*parts.plate, ColoursOfButtons());
        parts.button->onToggle.Add(*this, [this, action] { (this->*action)(); });
        return parts;
    };
    Rectangle& panel = FlowLayout::Create("Buttons", *panoInfoPanel, glm::vec2(8));
    panel.Get<FlowLayout>()->firstAlone = true;
    liveViewButton = add(Look::AddButton("LiveView", panel, "Session/LiveView"), &UserBar::ToggleViewUser);
    gotoPanoButton =
        add(Look::AddIconButton("GoTo", panel, "Session/GoTo", Look::Icon::nextPlace), &UserBar::GotoPlayerPanorama);
    guideButton = add(Look::AddIconButton("Guide", panel, "Session/Guide", Look::Icon::guide), &UserBar::ToggleGuide);
    laserButton =
        add(Look::AddIconButton("Laser", panel, "Session/ShowPointer", Look::Icon::pointer), &UserBar::ToggleLaser);
    scoreButton = add(Look::AddIconButton("ResetScore", panel, "Session/ResetScore", Look::Icon::startAgain),
                      &UserBar::ResetScoreRequest);
}

void UserBar::BuildResetConfirm(Rectangle& column) {
    LineLayout& confirm = Look::AddColumn("ResetConfirm", column, 8);
    confirm.padding = {12, 8, 12, 0};
    confirm.fillAcross = true;
    resetConfirm = confirm.Get<Rectangle>();
    Look::AddText("Question", *resetConfirm, "Session/ResetScoreQuestion", Look::text);
    Rectangle& answers = FlowLayout::Create("Answers", *resetConfirm, glm::vec2(8));
    Look::AddButton("No", answers, "Session/Keep").button->onClick.Add(*this, [this] { CloseResetRequest(); });
    Look::AddButton("Yes", answers, "Session/Reset").button->onClick.Add(*this, [this] { ResetScore(); });
    resetConfirm->GetObject().SetActive(false);
}

// Contents.

void UserBar::UpdateButtons() {
    PlayerScript* local = OwnUser();
    if (!player || !local) return; // the other users are known before this device's own
    bool joined = player->isJoined, leads = local->isGuide, mayLead = joined && AllowsRemoteControl();
    bool own = player == local;
    userButton.button->SetInteractable(joined);
    if (!joined && panoInfoPanel->GetObject().Active()) ShowPanoInfo(false); // a press could not close it any more

    guideSign->GetObject().SetActive(player->isGuide);
    guideButton.button->Switch(player->isGuide);
    guideButton.place->Get<ButtonTip>()->SetWords(player->isGuide ? "Session/NoGuide" : "Session/Guide");
    guideButton.button->SetInteractable(leads && !player->isHost);
    laserButton.button->Switch(player->broadcastLaser || IsWatched(*player));
    laserButton.button->SetInteractable(leads);
    for (auto& parts : {guideButton, laserButton}) parts.place->GetObject().SetActive(mayLead);
    scoreButton.place->GetObject().SetActive(mayLead);
    scoreButton.button->SetInteractable(own || leads);

    liveViewButton.button->Switch(IsWatched(*player));
    liveViewButton.button->SetButtonText(IsWatched(*player) ? "Session/EndLiveView" : "Session/LiveView");
    liveViewButton.place->GetObject().SetActive(local->isViewer && !own);
    gotoPanoButton.place->GetObject().SetActive(!own && !IsWatched(*player));
}

void UserBar::UpdateStatusIcons() {
    bool asks = false;
    const char* icon = "";
    if (player->isLocking)
        icon = Look::Icon::locked;
    else if (player->followMe)
        icon = Look::Icon::followMe;
    else if (IsWatched(*player))
        icon = Look::Icon::watched;
    else if (player->hasQuestion)
        asks = true;
    statusIcon->SetStyle(asks ? Look::name : TextStyle{.font = "Phosphor", .size = 20, .lineHeight = 20});
    statusIcon->SetText(asks ? "?" : icon);
}

void UserBar::ShowName() { usernameText->SetText(Replace(player->ShownName(), "* ", "")); }
void UserBar::ShowScore() { scoreText->SetText(std::to_string(*player->score)); }

void UserBar::Update() {
    if (player) UpdateRadar();
}

void UserBar::UpdateRadar() {
    PlayerScript* local = OwnUser();
    if (!local) return;
    Whereabouts where = WhereIs(*player, *local);
    player->inSameRoom = where == Whereabouts::Here;
    placeText->SetText(PlaceName(where));
    static const std::map<Whereabouts, Colour> colours{{Whereabouts::Here, Look::leaf},
                                                       {Whereabouts::SameTour, Look::white},
                                                       {Whereabouts::InMenu, Look::mist},
                                                       {Whereabouts::Elsewhere, Look::clay},
                                                       {Whereabouts::Away, Look::edge}};
    auto state = userButton.button->CurrentState();
    bool lit = state == WidgetState::Highlighted || state == WidgetState::Pressed;
    for (auto& ring : {radar, radarView})
        if (const Colour& colour = lit ? Look::ink : colours.at(where); ring->Tint() != colour) ring->SetTint(colour);
    radarView->GetObject().SetActive(where != Whereabouts::Away);
    if (!player->playerViewMimic) return;
    glm::vec3 ahead = player->playerViewMimic->Forward();
    // A head never stays quite still, and less than a degree is not visible here.
    radarView->SetStart(std::round(glm::degrees(std::atan2(ahead.x, ahead.z))) - viewAngle / 2);
}

std::string UserBar::PlaceName(Whereabouts where) const {
    const TourNodePan& at = *player->tourNodePan;
    if (where == Whereabouts::Away) return LanguageTools::GetTranslation("Session/Away");
    if (!player->menuActive->empty()) return LanguageTools::GetTranslation("Session/InMenu");
    if (where == Whereabouts::Elsewhere || at.NodeTitle.empty()) return at.ShownTour();
    return ProjectTranslation::GetTranslation(at.NodeTitle); // in the language in which this device shows the tour
}

std::vector<UserBar*> UserBar::AllRows() const { return GetObject().Parent()->GetAllBelow<UserBar>(true); }

void UserBar::ShowPanoInfo(bool enable) {
    for (UserBar* row : AllRows()) {
        bool shown = row == this && enable;
        row->panoInfoPanel->GetObject().SetActive(shown);
        row->userButton.button->SetChosen(shown);
        if (!shown) row->CloseResetRequest();
    }
    if (!enable) return;
    UpdateButtons();
    StartRoutine(ScrollToAll());
}

/// Brings what has opened below the name into sight. The list has grown by then, and often has room for it.
Routine UserBar::ScrollToAll() {
    for (int frames = 0; frames < 2; frames++) co_await NextFrame();
    if (auto* list = GetObject().GetAbove<ScrollView>()) list->Reveal(*Get<Rectangle>());
}

void UserBar::TogglePanoInfo() { ShowPanoInfo(!panoInfoPanel->GetObject().Active()); }

// Functions of the buttons.

static bool Leads() {
    PlayerScript* local = OwnUser();
    return local && (local->isGuide || local->isHost);
}

void UserBar::ToggleGuide() {
    if (Leads()) RemoteControl::The().ToggleGuideMode(*player);
}

void UserBar::ToggleLaser() {
    if (Leads()) RemoteControl::The().ToggleLaser(*player);
}

void UserBar::ToggleViewUser() {
    LiveView* view = LiveView::Instance();
    if (!view) return;
    if (view->viewingPlayer == player)
        view->StopViewing();
    else
        view->ViewUser(player.Get());
    for (UserBar* row : AllRows()) row->UpdateButtons();
}

void UserBar::GotoPlayerPanorama() {
    PlayerScript* local = OwnUser();
    if (!local || local->isFollowing || local->isLockedBy || local->isViewing)
        return Log::Info("[UserBar GotoPlayerPanorama] Cannot goto player panorama while following, locked or viewing");
    WayToOthers::The().MatchPano(*player);
    TogglePanoInfo();
}

void UserBar::ResetScoreRequest() {
    PlayerScript* local = OwnUser();
    if (!local || (player != local && !local->isGuide)) return;
    resetConfirm->GetObject().SetActive(true);
    StartRoutine(ScrollToAll());
}

void UserBar::ResetScore() {
    if (player == OwnUser())
        RemoteControl::The().ResetOwnScore();
    else
        RemoteControl::The().CmdSetScoreForPlayer(player.Get(), 0);
    CloseResetRequest();
}

void UserBar::CloseResetRequest() { resetConfirm->GetObject().SetActive(false); }

} // namespace lumora
