#include "session/panels/AlignTools.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Camera.h"
#include "engine/peers/VoiceChat.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "learning/quiz/OfflinePlayer.h"
#include "learning/quiz/QuizManager.h"
#include "panorama/decor/GUIArrows.h"
#include "session/LiveView.h"
#include "session/mirroring/GuiArrowsControl.h"
#include "session/panels/SwitchLook.h"
#include "skin/ScreenRoom.h"
#include "skin/elements/SkinElement.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/Navigator.h"
#include "state/tour/TourLists.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/headset/ControllerCanvasHandler.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

static constexpr float screenMargin = 24, listMargin = 20, barHeight = 72, barGap = 12;
static constexpr glm::vec2 home(screenMargin);
static constexpr auto barKind = Look::ButtonKind::Usual;
static constexpr auto barColours = VRButton::VRButtonTypes::Toolbar;

void AlignTools::Build() { Object::Create("SessionTools").Add<AlignTools>(); }

void AlignTools::Awake() {
    if (!Claim(*this)) return;
    PlayerScript::onUserStarted.Add(*this, [this](PlayerScript& player) {
        if (player.IsLocalPlayer() && !remoteCanvas) BuildTools();
    });
}

// Building.

/// Adds a row on a plate of its own.
static Rectangle& AddBar(std::string name, Rectangle& tools) {
    constexpr float inset = 12, gap = 8;
    LineLayout& row = Look::AddRow(std::move(name), tools, gap);
    row.padding = glm::vec4(inset);
    auto& fit = row.GetObject().Add<FitContent>();
    fit.width = fit.height = true;
    Rectangle& bar = *row.Get<Rectangle>();
    Look::AddPanel(bar);
    return bar;
}

/// Adds a button for this user's microphone, if the edition has microphones, one for the voices of others, and one that
/// shows and hides the list of users.
void AlignTools::AddCommonButtons(Rectangle& bar, CommonButtons& buttons) {
    RemoteControl& session = RemoteControl::The();
    if (Customization::Get().appSettings.allowMicrophone) {
        buttons.microphone =
            SwitchLook::AddIconButton("Microphone", bar, Look::Icon::microphone, Look::Icon::microphoneOff,
                                      "Buttons/EnableMic", "Buttons/DisableMic");
        buttons.microphone->onToggle.Add(session, [&session] { session.ToggleMuteMic(); });
    }
    buttons.speaker = SwitchLook::AddIconButton("Speaker", bar, Look::Icon::sound, Look::Icon::soundOff,
                                                "Buttons/EnableSpeaker", "Buttons/DisableSpeaker");
    buttons.speaker->onToggle.Add(session, [&session] { session.ToggleSpeaker(); });
    buttons.userList = SwitchLook::AddIconButton("Users", bar, Look::Icon::watched, Look::Icon::hidden,
                                                 "Buttons/ShowUserList", "Buttons/HideUserList");
    buttons.userList->onToggle.Add(*this, [this] { ToggleUserPanel(); });
}

void AlignTools::BuildTools() {
    screen = PanelCanvas::Create("RemoteCanvas", Look::ScreenOrder::Remote, &GetObject());
    screen->Get<PanelCanvas>()->screenOnly = true;
    remoteCanvas = Rectangle::Create("Tools", *screen);
    remoteFadeGroup = remoteCanvas->GetObject().Add<CanvasGroup>();
    ControllerHandler::The().ownTools.emplace_back(remoteCanvas->GetObject());
    BuildGuidePanel(*remoteCanvas);
    BuildPlayerPanel(*remoteCanvas);
    BuildJoinPanel(*remoteCanvas);
    for (auto& bar : {guidePanel, playerPanel, joinPanel}) ScreenRoom::Add(*bar);
    BuildResetScorePanel(*remoteCanvas);
    BuildWatching(*remoteCanvas);
    userPanel = UsersPanel::Build(*remoteCanvas);
    ShowModePanels(RemoteControl::The().serverMode);

    remoteFadeGroup->alpha = 0;
    auto fadeIn = [this] { remoteFadeGroup->FadeTo(1, 1, {}, Ease::SineInOut); };
    if (SplashController::splashFinished) // the event is raised then, while the splash still fades
        fadeIn();
    else
        SplashController::onSplashScreenFinished.Add(*this, fadeIn);
    XRManager::The().xrActiveStateChange.Add(*this, [this](bool) { Align(); });
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) { inNewPlace = true; });
    Pointers::Get().onPress.Add(*this, [this](auto&) { lastPress = Time::UnscaledNow(); });
    Align();
}

void AlignTools::BuildGuidePanel(Rectangle& tools) {
    RemoteControl& session = RemoteControl::The();
    Rectangle& bar = AddBar("Guide", tools);
    guidePanel = bar;
    // The list covers the menu's button in the corner.
    menuButton = Look::AddIconButton("Menu", bar, "Tour/Menu", Look::Icon::menu, barKind, barColours).button;
    menuButton->onClick.Add(*this, [] { Navigator::Get().ShowTourDialog(); });
    followMeButton = SwitchLook::AddButton("FollowMe", bar, "Session/FollowMe", Look::Icon::followMe,
                                           "Buttons/StartFollowMe", "Buttons/StopFollowMe");
    followMeButton->onToggle.Add(*this, [&session] { session.ToggleFollowMe(); });
    lockButton = SwitchLook::AddButton("Lock", bar, "Session/Lock", Look::Icon::locked, "Buttons/StartLockUsers",
                                       "Buttons/StopLockUsers");
    lockButton->onToggle.Add(*this, [&session] { session.ToggleLockControls(); });
    pointerButton = SwitchLook::AddButton("Pointer", bar, "Session/Pointer", Look::Icon::pointer, "Session/ShowPointer",
                                          "Session/HidePointer");
    pointerButton->onToggle.Add(*this, [&session] { session.ToggleLaser(*session.localPlayer); });
    if (Customization::Get().appSettings.allowArrows) {
        arrowsButton = SwitchLook::AddButton("LookHere", bar, "Session/LookHere", Look::Icon::lookHere,
                                             "Session/LeadEyes", "Session/FreeEyes");
        arrowsButton->onToggle.Add(*this, [] { GuiArrowsControl::The().ToggleArrows(true); });
    }
    // The list may cover something in the tour's own interface.
    AddCommonButtons(bar, guideButtons);
}

void AlignTools::BuildPlayerPanel(Rectangle& tools) {
    RemoteControl& session = RemoteControl::The();
    Rectangle& bar = AddBar("Player", tools);
    playerPanel = bar;
    lockSign = Look::AddRow("Locked", bar, 8).Get<Rectangle>();
    Look::AddIcon("Sign", *lockSign, Look::Icon::locked, 20);
    lockWords = Look::AddText("Text", *lockSign, "Session/GuideLeads", Look::OneLine(Look::text));
    points = Look::AddText("Score", bar, {}, Look::OneLine(Look::name));
    timeLeft = Look::AddText("Time", bar, {}, Look::OneLine(Look::text), Look::mist);
    ownResetButton =
        Look::AddIconButton("ResetScore", bar, "Session/ResetScore", Look::Icon::startAgain, barKind, barColours)
            .button;
    ownResetButton->onClick.Add(*this, [&session] { session.ResetOwnScoreRequest(); });
    AddCommonButtons(bar, playerButtons);
    auto leave = Look::AddIconButton("Leave", bar, "Session/Leave", Look::Icon::close, barKind, barColours);
    leave.button->onClick.Add(*this, [&session] { session.LeaveSession(); });
}

void AlignTools::BuildJoinPanel(Rectangle& tools) {
    RemoteControl& session = RemoteControl::The();
    Rectangle& bar = AddBar("Join", tools);
    joinPanel = bar;
    bar.Get<LineLayout>()->padding.x = 20;
    bar.Get<LineLayout>()->spacing = 20;
    Look::AddText("Text", bar, "Session/JoinText", Look::OneLine(Look::text));
    auto join = Look::AddButton("JoinSession", bar, "Session/Join", nullptr, Look::ButtonKind::Main);
    join.button->onClick.Add(*this, [&session] { session.JoinSession(); });
}

void AlignTools::BuildResetScorePanel(Rectangle& tools) {
    RemoteControl& session = RemoteControl::The();
    Rectangle& bar = AddBar("ResetScore", tools);
    resetScorePanel = bar;
    bar.Get<LineLayout>()->padding.x = 20;
    Look::AddText("Question", bar, "Session/ResetScoreQuestion", Look::OneLine(Look::text));
    Look::AddButton("No", bar, "Session/Keep", nullptr, barKind, barColours).button->onClick.Add(*this, [&session] {
        session.CancelResetScore();
    });
    Look::AddButton("Yes", bar, "Session/Reset", nullptr, barKind, barColours).button->onClick.Add(*this, [&session] {
        session.ResetOwnScore();
    });
}

/// Shows whose view the guide is watching.
void AlignTools::BuildWatching(Rectangle& tools) {
    LineLayout& row = Look::AddRow("Watching", tools, 12);
    row.padding = {20, 11, 20, 11};
    auto& fit = row.GetObject().Add<FitContent>();
    fit.width = fit.height = true;
    watching = row.Get<Rectangle>();
    Look::AddSmallPlate(*watching);
    Look::AddLookSign("Sign", *watching, 32, Look::leaf);
    Rectangle& texts = *Look::AddColumn("Texts", *watching, 0).Get<Rectangle>();
    TextStyle small = Look::OneLine(Look::small), name = Look::OneLine(Look::name);
    small.tags = name.tags = false;
    watchedName = Look::AddText("Name", texts, {}, small, Look::mist);
    watchedPlace = Look::AddText("Place", texts, {}, name);
    watching->GetObject().SetActive(false);
}

// What is shown.

void AlignTools::ShowModePanels(RemoteControl::ServerMode mode) {
    const AlignTools* tools = Instance();
    if (tools && tools->remoteCanvas) {
        const PlayerScript* user = RemoteControl::The().localPlayer.Get();
        // A guide whom another one has locked can't lead either.
        bool locked = user && user->isLockedBy && !user->isHost;
        bool guide = user && user->isGuide && !locked, joined = user && user->isJoined;
        bool guided = mode == RemoteControl::ServerMode::Guided;
        bool leads = guide && (mode == RemoteControl::ServerMode::Viewer || (guided && joined));
        tools->joinPanel->GetObject().SetActive(guided && !joined);
        tools->playerPanel->GetObject().SetActive(guided && joined && !guide);
        tools->guidePanel->GetObject().SetActive(leads &&
                                                 (!guided || Customization::Get().appSettings.allowRemoteControl));
        tools->userPanel->GetObject().SetActive(leads);
        tools->resetScorePanel->GetObject().SetActive(false);
    }
    if (auto* alone = OfflinePlayer::Instance()) alone->OfflinePlayerCheck();
}

void AlignTools::ToggleUserPanel() {
    Object& panel = userPanel->GetObject();
    panel.SetActive(!panel.Active());
}

void AlignTools::AskToResetScore(bool on) {
    if (resetScorePanel) resetScorePanel->GetObject().SetActive(on);
}

// Places.

AlignTools::Stand AlignTools::WantedStand() {
    if (ControllerHandler::LacksButtons()) return Stand::Room;
    auto* hand = ControllerCanvasHandler::Instance();
    return XRManager::VrInitialized() && hand && hand->panelsCanvas ? Stand::Hand : Stand::Screen;
}

void AlignTools::Align() {
    stand = WantedStand();
    screen->Get<PanelCanvas>()->screenOnly = stand != Stand::Room;
    Object& tools = remoteCanvas->GetObject();
    tools.SetParent(
        stand == Stand::Hand ? &ControllerCanvasHandler::The().panelsCanvas->GetObject() : &screen->GetObject(), false);
    tools.SetLocalScale(1);
    tools.SetLocalRotation(Euler(0, 0, 0));
    remoteCanvas->SetDepth(0);
    switch (stand) {
    case Stand::Screen: return AlignToScreen();
    case Stand::Hand: return AlignToController();
    case Stand::Room: return AlignToViewer();
    }
}

void AlignTools::AlignToScreen() {
    remoteCanvas->Fill();
    PlaceBars(home);
    PlaceList();
}

/// Without a guide's tools, the list stands in the middle, but never over the menu.
static bool ListStandsInCorner() {
    return Customization::Get().appSettings.allowRemoteControl || StateManager::IsMenu();
}

void AlignTools::PlaceList() {
    listInCorner = ListStandsInCorner();
    Rectangle& users = *userPanel->Get<Rectangle>();
    glm::vec2 corner(listInCorner ? 1 : 0.5f, 1);
    users.Pin(corner, {listInCorner ? -listMargin : 0, -screenMargin}, users.Size());
}

/// `corner` is where the bars begin, from the lower left; from the lower right when it is negative.
void AlignTools::PlaceBars(glm::vec2 corner) {
    barCorner = corner;
    float side = corner.x < 0 ? 1 : 0;
    for (auto& bar : {guidePanel, playerPanel, joinPanel}) bar->Pin({side, 0}, corner, bar->Size());
    // A question about a press stands beside the button.
    resetScorePanel->Pin({side, 0}, corner + glm::vec2(0, barHeight + barGap), resetScorePanel->Size());
}

/// Whether the mouse rests on the tools, or on something of the skin that was not clicked just now: what shows there
/// for that will go with the mouse.
bool AlignTools::MouseHoldsBars() const {
    constexpr double afterClick = 3;
    auto hit = Pointers::Get().Under(PointerId::Mouse);
    if (!hit || !hit->object) return false;
    bool rests = Time::UnscaledNow() - lastPress > afterClick;
    return hit->object->IsBelow(remoteCanvas->GetObject()) || (rests && hit->object->GetAbove<SkinElement>());
}

/// Two of the bars never stand together.
const Rectangle* AlignTools::ShownBar() const {
    for (auto& bar : {guidePanel, playerPanel, joinPanel})
        if (bar->GetObject().Active()) return bar.Get();
    return nullptr;
}

/// A tour's interface may have buttons of its own in the bars' place, or open something there. Bars that stand free
/// stay, whatever opens and closes elsewhere, and so do those under the pointer. In the next place they may come back,
/// and out of the middle of the picture as soon as there is room.
void AlignTools::MakeWayForSkin() {
    constexpr double pause = 0.5;
    constexpr float step = 8;
    if (!SkinLoadState::skinLoaded || XRManager::vrActive) {
        if (barCorner != home) PlaceBars(home);
        return;
    }
    if (Time::UnscaledNow() < nextLookAtSkin) return;
    nextLookAtSkin = Time::UnscaledNow() + pause;
    const Rectangle* bar = ShownBar();
    if (!bar) return;
    ScreenRoom room(*bar);
    auto isFree = [&](glm::vec2 corner) {
        float from = corner.x < 0 ? screen->Size().x + corner.x - bar->Size().x : corner.x;
        return room.IsFree(*screen, {screen->Local().min + glm::vec2(from, corner.y), bar->Size()});
    };
    bool overPicture = barCorner.y > screen->Size().y / 4;
    bool moves = !MouseHoldsBars() && (inNewPlace || overPicture || !isFree(barCorner));
    // What slides in has come to rest by the second look.
    if (!std::exchange(wantedToMove, moves) || !moves) return;
    inNewPlace = false;
    for (float height = screenMargin; height < screen->Size().y / 2; height += step)
        for (float side : {screenMargin, -screenMargin})
            if (isFree({side, height})) return PlaceBars({side, height});
}

/// The tools are above and beside the panel on the controller. Below it, the controller's own laser passes.
void AlignTools::AlignToController() {
    constexpr float unitInMillimetres = 0.66f, panelWidth = 320, panelHeight = 190;
    remoteCanvas->GetObject().SetLocalScale(unitInMillimetres);
    remoteCanvas->Pin({0.5f, 0.5f}, {0, 0}, {0, 0});
    Gather(panelHeight / 2 + barGap, {panelWidth / 2 + barGap, panelHeight / 2});
}

/// Who has no controller in the hand finds the tools in the room, as far away as other panels: below whatever is looked
/// at, and turned towards the eyes.
void AlignTools::AlignToViewer() {
    constexpr float degreesBelow = 30, away = PanelCanvas::distance / PanelCanvas::unitSize;
    constexpr glm::vec2 list{400, 300};
    float angle = glm::radians(degreesBelow), eyes = screen->Get<PanelCanvas>()->HeightAt(0);
    remoteCanvas->Pin({0.5f, 0.5f}, {0, eyes - std::sin(angle) * away}, {0, 0});
    remoteCanvas->SetDepth((std::cos(angle) - 1) * away);
    remoteCanvas->GetObject().SetLocalRotation(Euler(degreesBelow, 0, 0));
    Gather(-barHeight / 2, list);
}

/// Places the tools around the middle: the bars begin at this height, and the list hangs from its upper left corner.
void AlignTools::Gather(float bars, glm::vec2 list) {
    auto place = [](Rectangle& tool, glm::vec2 pivot, glm::vec2 position) {
        tool.SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f}).SetPivot(pivot).SetPosition(position);
    };
    for (auto& bar : {guidePanel, playerPanel, joinPanel}) place(*bar, {0.5f, 0}, {0, bars});
    place(*resetScorePanel, {0.5f, 0}, {0, bars + barHeight + barGap});
    place(*userPanel->Get<Rectangle>(), {0, 1}, list);
}

void AlignTools::Update() {
    if (!remoteCanvas) return;
    if (stand != WantedStand()) Align(); // controllers and hands come and go
    bool onScreen = stand == Stand::Screen;
    if (onScreen) MakeWayForSkin();
    if (onScreen && listInCorner != ListStandsInCorner()) PlaceList();
    // The bar with the guide's tools keeps its place below the list.
    constexpr float header = 48 + 8 + 24, usualRoom = 400;
    float bar = barCorner.y + barHeight + 16;
    userPanel->SetRoom(onScreen ? screen->Size().y - screenMargin - header - bar : usualRoom);
    ShowWhatIsOn();
    // In the menu the tools stand over it, beside the cards, and over a headset's view. The settings need the whole
    // screen, unless they are those that a visitor sees.
    bool watches = watching->GetObject().Active();
    bool overMenu = StateManager::IsMenu() && (TourLists::currentMenu != "Settings" || watches);
    screen->Get<Canvas>()->order = overMenu ? Look::ScreenOrder::Menu + 2 : Look::ScreenOrder::Remote;
    ShowVisitorsTools();
    if (hasWords) widthWithWords = guidePanel->Size().x;
    bool fits = widthWithWords <= screen->Size().x - 2 * screenMargin;
    if (bool on = !onScreen || (fits && !SkinLoadState::skinParsed); std::exchange(hasWords, on) != on) ShowWords(on);
    ShowWhomWeWatch();
    PutListAside();
    TellWhatIsTaken();
}

/// Whether nothing else has room beside the list.
bool AlignTools::IsNarrow() const {
    constexpr float leastBeside = 360;
    return stand == Stand::Screen && screen->Size().x - UsersPanel::width - listMargin < leastBeside;
}

/// In a narrow window the list makes way for the menu, a question and a headset's picture. Its button brings it back.
void AlignTools::PutListAside() {
    const Camera* camera = Camera::Main();
    bool away = IsNarrow() && (StateManager::IsMenu() || Quiz::Get().IsQuestionOpen() || (camera && camera->covered));
    bool shown = userPanel->GetObject().Active();
    if (away == listIsAside || (away && !shown)) return;
    listIsAside = away;
    if (shown == away) ToggleUserPanel();
}

void AlignTools::ShowWhatIsOn() {
    const RemoteControl& session = RemoteControl::The();
    const PlayerScript* user = session.localPlayer.Get();
    // The menu would open in the view of a watched visitor.
    menuButton->SetInteractable(!watching->GetObject().Active());
    for (auto& buttons : {guideButtons, playerButtons}) {
        buttons.speaker->ChangeButtonIcon(!session.IsSpeakerOff());
        buttons.userList->ChangeButtonIcon(userPanel->GetObject().Active());
        if (!user || !buttons.microphone || !session.voiceChat) continue;
        buttons.microphone->ChangeButtonIcon(!session.voiceChat->IsMuted());
        buttons.microphone->SetInteractable(user->isMicAllowed || user->isHost || user->isGuide);
    }
    if (!user) return;
    followMeButton->ChangeButtonIcon(user->followMe);
    lockButton->ChangeButtonIcon(user->isLocking);
    points->SetText(LanguageTools::GetTranslation("Quiz/Score", {}, {std::to_string(*user->score)}));
    ShowPointingTools(*user);
}

/// While a headset's picture is shown, its guide can't see what pointer and arrows would mean.
void AlignTools::ShowPointingTools(const PlayerScript& user) {
    const Camera* camera = Camera::Main();
    pointerButton->ChangeButtonIcon(user.broadcastLaser);
    pointerButton->SetInteractable(!camera || !camera->covered);
    if (!arrowsButton) return;
    arrowsButton->ChangeButtonIcon(GUIArrows::The().AreShown());
    arrowsButton->SetInteractable(GuiArrowsControl::CanToggle());
}

/// Whether these words have room in a visitor's bar. `width` is theirs, also while they are hidden.
bool AlignTools::HasRoom(const Label& words, float& width) const {
    bool shown = words.GetObject().Active();
    if (shown) width = words.Place().Size().x;
    return stand != Stand::Screen || playerPanel->Size().x + (shown ? 0 : width) <= screen->Size().x - 2 * screenMargin;
}

/// Shows a visitor's points and time, if the tour allows it. A locked visitor has only what still works.
void AlignTools::ShowVisitorsTools() {
    RemoteControl& session = RemoteControl::The();
    bool locked = session.localPlayer && session.localPlayer->isLockedBy;
    const QuizManager& quiz = QuizManager::The();
    bool available = quiz.QuizAvailable(), counts = available && quiz.quizSettings.showscore;
    std::string time = available ? quiz.TimeLeftInWords() : "";
    lockSign->GetObject().SetActive(locked);
    playerButtons.userList->GetObject().SetActive(!locked);
    ownResetButton->GetObject().SetActive(counts && !locked);
    points->GetObject().SetActive(counts);
    if (timeLeft->Text().size() != time.size()) timeWidth = 0; // other words may have room
    timeLeft->SetText(time);
    // In a narrow window the sign alone says that the guide leads, and a message has said that the time is up.
    lockWords->GetObject().SetActive(HasRoom(*lockWords, lockWordsWidth));
    timeLeft->GetObject().SetActive(!time.empty() && HasRoom(*timeLeft, timeWidth));
    float inset = locked || counts || !time.empty() ? 20 : 12;
    if (std::exchange(playerPanel->Get<LineLayout>()->padding.x, inset) != inset) playerPanel->MarkDirty();
}

/// Questions and descriptions must open beside the list and above the bar.
void AlignTools::TellWhatIsTaken() const {
    bool list = userPanel->GetObject().Active() && listInCorner;
    glm::vec2 taken(list && !IsNarrow() ? UsersPanel::width + listMargin : 0, ShownBar() ? barHeight + barCorner.y : 0);
    if (watching->GetObject().Active() && WatchingStandsAbove()) taken.y += barGap + watching->Size().y;
    ScreenEdges::Take(stand != Stand::Screen ? glm::vec2(0) : taken / glm::max(screen->Size(), 1.0f));
}

/// A skin has buttons of its own along the lower edge: without their texts, the guide's buttons leave more room for
/// them.
void AlignTools::ShowWords(bool on) {
    for (VRButton* button : guidePanel->GetObject().GetAllBelow<VRButton>(true)) {
        if (!button->buttonText) continue;
        auto& line = *button->Get<LineLayout>();
        line.padding.x = line.padding.z = on ? 20 : 12;
        button->buttonText->GetObject().SetActive(on);
    }
}

void AlignTools::ShowWhomWeWatch() {
    LiveView* view = LiveView::Instance();
    PlayerScript* watched = view ? view->viewingPlayer.Get() : nullptr;
    watching->GetObject().SetActive(watched && stand == Stand::Screen);
    inNewPlace |= std::exchange(shownVisitor, watched) != watched;
    if (!watched) return;
    const TourNodePan& at = *watched->tourNodePan;
    watchedName->SetText(LanguageTools::GetTranslation("Session/Watching", {}, {watched->ShownName()}));
    std::string place = at.ShownTour();
    if (!at.NodeTitle.empty()) place += ", " + ProjectTranslation::GetTranslation(at.NodeTitle);
    if (!watched->menuActive->empty()) place = LanguageTools::GetTranslation("Session/InMenu");
    if (watched->readsReport) place = LanguageTools::GetTranslation("Session/ReadsReport");
    watchedPlace->SetText(place);
    // Nothing opens beside the bar or behind it.
    glm::vec2 size = watching->Size(), along(guidePanel->Size().x + barGap, (barHeight - size.y) / 2);
    if (WatchingStandsAbove()) along = {0, barHeight + barGap};
    bool fromRight = barCorner.x < 0;
    watching->Pin({fromRight ? 1 : 0, 0}, barCorner + glm::vec2(fromRight ? -along.x : along.x, along.y), size);
}

/// Whether the sign has no room beside the bar. In the menu, the button for the headsets is there, and in a tour's own
/// interface mostly the tour's buttons.
bool AlignTools::WatchingStandsAbove() const {
    float width = guidePanel->Size().x + barGap + watching->Size().x;
    return StateManager::IsMenu() || SkinLoadState::skinLoaded || width > screen->Size().x - 2 * screenMargin;
}

} // namespace lumora
