#include "tour/WayOut.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/Input.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "hotspots/HotspotTools.h"
#include "media/overlays/MediaOverlay.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/SkinWayOut.h"
#include "state/tour/NodeState.h"
#include "tour/TourManager.h"
#include "ui/canvases/Fades.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/headset/MagnifyingGlass.h"
#include "ui/look/DrawingOrder.h"
#include "ui/web/WebViewHandler.h"
#include "ui/web/WebViewHolder.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/GazeControl.h"

#include <set>

namespace lumora {

namespace {

/// A kind of thing that can be open over a place.
struct Kind {
    enum Owner { User, Quiz, Skin } owner;
    /// Whether it covers all that stands below it in the table. The others lie as `DrawingOrder` has them.
    bool coversAll;
    /// What of it lies in front; null while none is open.
    const Object* (*foremost)();
    /// Closes that; false when it stays.
    bool (*close)();
};

template <class T> const Object* ObjectOf(const T* component) { return component ? &component->GetObject() : nullptr; }

const Object* TourMenu() {
    return TourManager::IsTourDialogOpen() ? ObjectOf(DialogManager::GetDialog("TourDialog")) : nullptr;
}

const Object* Browser() {
    auto* browser = WebViewHolder::Instance();
    return browser && browser->IsOpen() ? &browser->GetObject() : nullptr;
}

/// The medium may have gone by itself; the place is still put aside for it.
const Object* MediumAlone() {
    if (!NodeState::mediaPlayingIsolated) return nullptr;
    const Object* medium = NodeState::mediaPlayingIsolatedObj.Get();
    return medium ? medium : &TourManager::The().GetObject();
}

constexpr Kind kinds[] = {
    {Kind::User, true, TourMenu, [] { return TourManager::The().HideTourDialog(), true; }},
    {Kind::User, true, Browser, [] { return WebViewHolder::The().HideWebView(), true; }},
    {Kind::User, true, MediumAlone, [] { return WayOut::CloseIsolatedMedia(), true; }},
    {Kind::User, false, [] { return ObjectOf(MediaOverlay::Foremost()); }, MediaOverlay::DismissForemost},
    {Kind::User, false, HotspotTools::ForemostPanel, [] { return HotspotTools::CloseAll(), true; }},
    {Kind::Quiz, false, [] { return Quiz::Get().AskingObject(); }, [] { return Quiz::Get().CloseQuestion(); }},
    {Kind::Skin, false, [] { return ObjectOf(FindCloseInSkin()); }, PressCloseInSkin},
};

/// A user whom a guide holds may leave a question, and what has opened on this device alone.
bool MayClose(const Object& object) { return !GuideHoldsControls() || IsOpenHereAlone(object) || !IsWithheld(object); }

std::string PlaceOf(const Object& object) { return NodeState::currentNodeId + "/" + object.ScenePath(); }

/// What the way back has closed since the user has last clicked or typed, and what is soon open again all the same. A
/// tour may open it whenever it is closed: then it doesn't hold the next step back.
struct StepsBack : Component {
    void Awake() override {
        Pointers::Get().onPress.Add(*this, [this](auto&) { closed.clear(); });
        GazeControl::onClick.Add(*this, [this] { closed.clear(); });
    }
    void Update() override {
        auto keys = Input::State().keysDown;
        for (Key back : {Key::Escape, Key::Back}) keys.reset(size_t(back));
        if (keys.any() || Input::State().gamepadSouth.down) closed.clear();
        // What a tour shows from time to time can be closed each time.
        constexpr double soon = 2;
        if (Time::UnscaledNow() - lastStep > soon) KeepOpenOnes();
    }
    void Note(std::string place) {
        closed.insert(std::move(place));
        lastStep = Time::UnscaledNow();
    }
    void KeepOpenOnes() {
        std::erase_if(closed, [](const std::string& place) {
            return std::ranges::none_of(kinds, [&](const Kind& kind) {
                const Object* object = kind.foremost();
                return object && PlaceOf(*object) == place;
            });
        });
    }
    static StepsBack& The() { return TourManager::The().GetObject().GetOrAdd<StepsBack>(); }

    /// By their places in the tour and in the scene: the next place often has marks with the same ids.
    std::set<std::string> closed;

private:
    double lastStep = 0;
};

bool Close(const Kind& kind, const Object& object) {
    std::string place = PlaceOf(object);
    if (!kind.close()) return false;
    StepsBack::The().Note(std::move(place));
    return true;
}

/// A user whom a guide holds has no way past it.
bool HasReturned(const Object& object) {
    return !GuideHoldsControls() && StepsBack::The().closed.contains(PlaceOf(object));
}

void CloseAllOf(Kind::Owner owner) {
    // In a tour's interface, closing one panel may open another one for ever.
    constexpr int most = 20;
    for (const Kind& kind : kinds)
        for (int i = 0; kind.owner == owner && i < most && kind.foremost() && kind.close(); i++) continue;
}

/// Leaves what belongs to the program and lies over tour and menu alike: messages, its panels, and their pages. True
/// also when a panel is open that can't be left.
bool LeaveDialog() {
    bool asks = ErrorManager::The().IsShowing();
    // These pages belong to dialogs and stand in front of them, but behind messages.
    if (!asks && WebViewHandler::HideAll()) return true;
    // The tour's menu is closed as such, so that it also closes on the other devices of a session.
    if (!asks && DialogManager::currentOpenDialog == "tourdialog") return false;
    if (DialogManager::GoBack()) return true;
    const std::string& open = DialogManager::currentOpenDialog;
    const DialogPanel* panel = open.empty() ? nullptr : DialogManager::GetDialog(open);
    return panel && panel->IsShown() && !panel->dismissible;
}

/// Leaves what Tab has selected, so that the arrow keys look around again. Other ways back than the key go on at once.
bool LeaveSelection() {
    if (!Input::Up(Key::Escape) || !Pointers::Get().Selected()) return false;
    Pointers::Get().Select(nullptr);
    return true;
}

/// Nothing is open: this is where the way back leads from a place.
void LeavePlace() {
    StepsBack::The().KeepOpenOnes();
    TourManager& tours = TourManager::The();
    if (TourState::MenuAllowed()) {
        bool hasTourMenu = preferences.backButtonTourMenu.Get() && TourManager::TourDialogAllowed();
        hasTourMenu && !TourManager::IsTourComing() ? tours.ShowTourDialog() : tours.ShowMenu(true);
    } else if (LumoraConfig::Get().backButtonUsesQuitDialog) {
        tours.ShowQuitDialog();
    } else if (!TourState::currentTourXml.empty()) { // a user who waits for a guide has no places to choose from yet
        tours.ShowTourDialog();
    }
}

void LeaveMenu() {
    if (Browser()) return WebViewHolder::The().HideWebView();
    if (WayOut::leaveMenuPanel && WayOut::leaveMenuPanel()) return;
    if (LumoraConfig::Get().backButtonUsesQuitDialog)
        TourManager::The().ShowQuitDialog();
    else if (NodeState::tourLoaded)
        TourManager::The().HideMenu();
}

} // namespace

void WayOut::ExitIsolatedOrToggleMenu() {
    // The lens lies over everything else, and is this viewer's own.
    if (auto* lens = MagnifyingGlass::Instance(); lens && lens->IsActive()) return lens->Deactivate();
    if (GuideHoldsControls() && !ControllerHandler::messageShown) {
        if (StateManager::IsMenu() || !(CloseForemost() || LeaveSelection()))
            Log::Info("[TourManager ExitIsolatedOrToggleMenu] Not allowed to exit while locked");
        return;
    }
    if (!SplashController::splashFinished) return;
    if (!ControllerHandler::messageShown && GuidedSession::Get().StopWatching()) return;
    if (LeaveDialog()) return;
    if (StateManager::IsMenu()) return LeaveMenu();
    if (!(CloseForemost() || LeaveSelection())) LeavePlace();
}

bool WayOut::IsAnythingOpen() {
    return std::ranges::any_of(kinds, [](auto& kind) { return kind.owner != Kind::Skin && kind.foremost(); });
}

bool WayOut::CloseForemost() {
    const Kind* front = nullptr;
    const Object* frontObject = nullptr;
    for (const Kind& kind : kinds) {
        const Object* object = kind.foremost();
        if (!object) continue;
        bool mayClose = MayClose(*object) && !HasReturned(*object);
        if (kind.coversAll) return mayClose && Close(kind, *object); // what lies below it is out of sight
        if (!mayClose) continue;
        if (!front || DrawingOrder::Of(*frontObject) < DrawingOrder::Of(*object)) front = &kind, frontObject = object;
    }
    return front && Close(*front, *frontObject);
}

void WayOut::CloseAllButSkin() { CloseAllOf(Kind::User); }

void WayOut::CloseAllOpened() {
    CloseAllOf(Kind::User);
    if (!Quiz::Get().IsQuestionOpen()) CloseAllOf(Kind::Skin);
}

void WayOut::CloseIsolatedMedia() {
    GuidedSession::Get().SendClick("Escape", TourManager::The().GetObject(), "TourManager", "CloseIsolatedMedia");
    if (!NodeState::mediaPlayingIsolated) {
        // What a guide's screen shows alone stands among the marks in a headset.
        if (GuidedSession::Get().Status().repeating) MediaOverlay::DismissForemost();
        return;
    }
    Object* medium = NodeState::mediaPlayingIsolatedObj.Get();
    NodeState::EndIsolation(medium);
    if (auto* overlay = medium ? medium->Get<MediaOverlay>() : nullptr) overlay->Close();
    RevealPanorama();
}

} // namespace lumora
