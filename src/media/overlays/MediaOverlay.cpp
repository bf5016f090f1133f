#include "media/overlays/MediaOverlay.h"

#include "content/TellAuthor.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/scene/MethodTable.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/ViewDistances.h"
#include "foundation/values/RecordValues.h"
#include "media/films/FilmBar.h"
#include "media/overlays/OverlayBackdrop.h"
#include "media/overlays/OverlayDocument.h"
#include "media/overlays/OverlayFilm.h"
#include "scripts/ElementControl.h"
#include "scripts/MediaState.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "ui/canvases/InView.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/look/Look.h"
#include "ui/web/WebViewHolder.h"
#include "ui/widgets/PointerClickTrigger.h"
#include "ui/widgets/ScrollHelpers.h"
#include "ui/widgets/ScrollingText.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/InputHelper.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/GazeControl.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// In units of the canvas, which span the overlay's field of view.
constexpr float planeWidth = 832, barGap = 16, sideMargin = 36;
/// A longer text below a film scrolls.
constexpr int mostLines = 3;
constexpr float popoutFullFov = 60, popoutNormalFov = 40, popoutTime = 0.35f;

/// Adds a method that passes a command on to the medium beside the overlay.
bool AddMediumMethod(std::string_view name, bool (*command)(ScriptTarget&)) {
    return MethodTable::AddRepeatable<MediaOverlay>(name, [command](MediaOverlay& overlay, std::string_view) {
        for (auto* target : overlay.GetObject().GetAllBelow<ScriptTarget>())
            if (command(*target)) return;
    });
}

[[maybe_unused]] const bool overlayMethods[] = {
    AddMediumMethod("Play", [](ScriptTarget& medium) { return medium.Play({}); }),
    AddMediumMethod("Pause", [](ScriptTarget& medium) { return medium.Pause(); }),
    AddMediumMethod("Stop", [](ScriptTarget& medium) { return medium.Stop(); }),
    AddMediumMethod("Mute", [](ScriptTarget& medium) { return medium.Mute(true); }),
    AddMediumMethod("Unmute", [](ScriptTarget& medium) { return medium.Mute(false); }),
    MethodTable::AddRepeatable<MediaOverlay>("ButtonClick",
                                             [](MediaOverlay& overlay, std::string_view) { overlay.Click(); }),
    MethodTable::AddRepeatable<MediaOverlay>("Close",
                                             [](MediaOverlay& overlay, std::string_view) { overlay.Close(); })};

} // namespace

MediaOverlay& MediaOverlay::Create(std::string name, Record options, float distance, Stand stand, int order) {
    auto& overlay = Object::Create(std::move(name)).Add<MediaOverlay>();
    overlay.TakeOptions(std::move(options));
    overlay.distance = distance;
    overlay.stand = stand;
    glm::vec2 authored(GetDictFloat(overlay.options, "width"), GetDictFloat(overlay.options, "height"));
    if (stand == Stand::Pinned && authored.x > 0 && authored.y > 0) overlay.shape = authored;
    overlay.pinnedOrder = order;
    overlay.BuildCanvas();
    // On the screen there is room for only one opened medium.
    if (overlay.options["fadeblack"] == "1" || overlay.canvas->GetKind() != Canvas::Kind::World) overlay.Isolate();
    return overlay;
}

MediaOverlay& MediaOverlay::CreateWithin(std::string name, Record options, Rectangle& frame) {
    Rectangle& place = Rectangle::Create(std::move(name), frame).Fill();
    auto& overlay = place.GetObject().Add<MediaOverlay>();
    overlay.TakeOptions(std::move(options));
    overlay.stand = Stand::Framed;
    overlay.BuildPlane(place);
    return overlay;
}

void MediaOverlay::TakeOptions(Record given) {
    options = std::move(given);
    clickMode = GetDictInt(options, "clickmode");
    shownAddress = Address();
    ProjectTranslation::onLanguageChanged.Add(*this, [this] {
        if (std::exchange(shownAddress, Address()) != shownAddress) onAddressChanged();
    });
}

Address MediaOverlay::AddressIn(const Record& options) {
    std::string translated = ProjectTranslation::GetTranslation(options["url"]);
    bool asResolved = translated == options["url"] && !options["x_url"].empty();
    return TourState::Named(asResolved ? options["x_url"] : translated);
}

void MediaOverlay::BuildCanvas() {
    holder = Object::Create("Holder", Object::Create("Visual", GetObject()));
    bool opened = stand == Stand::Opened;
    Rectangle& place = Canvas::CreateInWorld("Canvas", {0, 0}, 1, holder.Get());
    canvas = place.Get<Canvas>();
    if (opened) DrawingOrder::Put(*canvas, {SortingLayer::GUI, Look::ScreenOrder::Remote});
    opened ? StandInView() : MoveHolder(false, 0);
    BuildPlane(place);
    if (!opened) return;
    EventManager::onMenuShown.Add(*this, [this] { Close(); });
    NoteOpened(GetObject());
    EventManager::onOpened();
    if (auto* devices = XRManager::Instance()) devices->xrActiveStateChange.Add(*this, [this](bool) { ChangeView(); });
    // Somebody else may put the headset on, and look elsewhere. The new pose is known in the next frame.
    ControllerButtons::headsetWornEvent.Add(*this, [this] {
        After(0, [this] {
            // A film all around is before any eyes. Of several that are open beside each other, one is enough, unless
            // it lies in the dark around a film.
            if (!surrounds && Foremost() == this && (isolated || !IsOneInView())) ComeIntoView(GetObject(), true);
        });
    });
}

/// In a headset the overlay stands at its mark, otherwise over the screen.
void MediaOverlay::StandInView() {
    Object& place = canvas->GetObject();
    if (!XRManager::vrActive) {
        holder->SetLocalScale(1);
        return canvas->SetKind(Canvas::Kind::Screen);
    }
    canvas->SetKind(Canvas::Kind::World);
    canvas->Get<Rectangle>()->SetSizeOffset({0, 0});
    place.SetLocalPosition({0, 0, 0});
    place.SetLocalRotation({1, 0, 0, 0});
    place.SetLocalScale(1);
    MoveHolder(false, 0);
}

/// Called when a headset was put on or taken off.
void MediaOverlay::ChangeView() {
    StandInView();
    // For a film all around, only the bar has to be placed.
    if (surrounds && XRManager::vrActive) holder->Parent()->SetRotation(NodeObjects::rig->Rotation());
    Fit();
    if (backdrop) {
        backdrop->Destroy();
        Darken();
    } else if (!isolated && !XRManager::vrActive) {
        Isolate();
    }
}

void MediaOverlay::BuildPlane(Rectangle& place) {
    mediaPlane = Rectangle::Create("Plane", place);
    barPlace = Rectangle::Create("Controls", *mediaPlane).Pin({0.5f, 0}, {0, -barGap - FilmBar::height / 2}, {0, 0});
    if (options["hidepinned"] == "1") mediaPlane->GetObject().Add<CanvasGroup>().alpha = 0;
    Fit();
    // Keys find only what stands on a canvas, as this object does not.
    if (stand == Stand::Pinned && clickMode != 0)
        mediaPlane->GetObject().Add<PointerClickTrigger>().onClick.Add(
            *this, [this](PointerEvent event) { OnPointerClick(event); });
    if (stand == Stand::Pinned) return;

    place.onResized.Add(*this, [this] { Fit(); });
    ScreenEdges::onChanged.Add(*this, [this] { Fit(); });
    loader = Rectangle::Create("Loader", place, glm::vec2(88));
    Look::AddPanel(*loader);
    Look::AddTurningRing("Ring", *loader);
}

void MediaOverlay::MoveHolder(bool out, float seconds) {
    if (!canvas || canvas->GetKind() != Canvas::Kind::World) return;
    float fov = !out ? GetDictFloat(options, "fov") : clickMode == 1 ? popoutFullFov : popoutNormalFov;
    float away = out ? ViewDistances::mediaTargetDistance : distance;
    float width = 2 * std::tan(glm::radians(std::clamp(fov, 0.0f, 179.0f)) / 2) * away;
    auto angle = [&](const char* name) { return out ? 0 : GetDictFloat(options, name); };
    glm::quat turn = Euler(0, 0, -angle("rotz")) * Euler(angle("rotx"), angle("roty"), 0);
    Stance stance = out ? BeforeViewer(width, away) : Stance{{0, 0, away}};
    Tween::Position(*holder, stance.place, {.seconds = seconds});
    Tween::Rotation(*holder, stance.turn * turn, {.seconds = seconds});
    Tween::Scale(*holder, glm::vec3(width / planeWidth), {.seconds = seconds});
    if (stand != Stand::Pinned) return;
    out ? DrawingOrder::BringToFront(*canvas) : DrawingOrder::PutBack(*canvas, DrawingOrder::Pinned + pinnedOrder);
}

/// In a window, what comes forward stands as straight as the window itself, also for somebody who looks steeply down.
/// Near an edge it would be cut off: so it also comes nearer to the middle, as far as it has to, and is made small
/// enough.
MediaOverlay::Stance MediaOverlay::BeforeViewer(float& width, float away) const {
    constexpr float margin = 0.02f;
    constexpr int steps = 20;
    Stance stance{{0, 0, away}};
    const Camera* camera = Camera::Main();
    if (!camera || XRManager::vrActive || !IsInView(GetObject().ToWorld(stance.place))) return stance;
    bool hasBar = !barPlace->GetObject().Children().empty();
    float bar = hasBar ? (barGap + FilmBar::height) / planeWidth : 0, height = shape.y / shape.x + 2 * bar;
    glm::vec2 pixels = camera->PixelSize(), room = camera->Window().size * (1 - 2 * margin) * away;
    width = std::min({width, room.x, room.y / height});
    const Object& eye = camera->GetObject();
    glm::quat own = GetObject().Rotation(), straight = eye.Rotation();
    auto isWhole = [&](glm::vec3 middle) {
        return std::ranges::all_of(std::array{-0.5f, 0.5f}, [&](float right) {
            return std::ranges::all_of(std::array{-0.5f, 0.5f}, [&](float up) {
                glm::vec3 corner = straight * glm::vec3(width * right, width * height * up, 0);
                glm::vec3 seen = camera->WorldToScreen(GetObject().Position() + middle + corner);
                return seen.z > 0 && Rect{margin / 2 * pixels, (1 - margin) * pixels}.Contains(glm::vec2(seen));
            });
        });
    };
    stance.turn = glm::conjugate(own) * straight;
    for (int step = 0; step <= steps; step++) {
        glm::vec3 ahead = glm::slerp(own, straight, float(step) / steps) * glm::vec3(0, 0, 1);
        glm::vec3 middle = ahead * (away / glm::dot(ahead, eye.Forward()));
        stance.place = glm::conjugate(own) * middle;
        if (isWhole(middle)) break;
    }
    return stance;
}

void MediaOverlay::Fit() {
    if (stand == Stand::Pinned) return void(mediaPlane->SetSizeOffset(shape * planeWidth / shape.x));
    if (canvas && canvas->GetKind() != Canvas::Kind::World) PanelCanvas::FitScreen(*canvas);
    if (description && canvas) FitDescription();
    float bar = barGap + FilmBar::height + descriptionHeight;
    glm::vec2 room(planeWidth), taken(0);
    if (stand == Stand::Framed) {
        room = Get<Rectangle>()->Size() - glm::vec2(0, bar);
    } else if (canvas->GetKind() != Canvas::Kind::World) {
        glm::vec2 screen = canvas->Get<Rectangle>()->Size();
        taken = ScreenEdges::taken * screen;
        room = glm::min(room, glm::max(screen - taken - glm::vec2(0, bar) - 2 * sideMargin, 100.0f));
    }
    bool hasBar = !barPlace->GetObject().Children().empty();
    // For a film all around, the plane is empty: it only keeps the bar low.
    glm::vec2 size = surrounds ? room : shape * std::min(room.x / shape.x, room.y / shape.y);
    mediaPlane->SetSizeOffset(size).SetPosition({-taken.x / 2, (taken.y + (hasBar ? bar : 0)) / 2});
}

Rectangle& MediaOverlay::AddPicture(std::string name) {
    Rectangle& picture = Rectangle::Create(std::move(name), *mediaPlane).Fill();
    barPlace->GetObject().MoveToLastSibling();
    return picture;
}

void MediaOverlay::Shown(glm::vec2 pixels) {
    shape = glm::max(pixels, 1.0f);
    Fit();
    if (loader) loader->GetObject().Destroy();
    if (!std::exchange(told, true)) EventManager::onMediaShown(GetObject(), true);
}

void MediaOverlay::Complain(const std::string& message, const Failure& reason) const {
    Log::Error("[MediaOverlay] {}: {}", shownAddress.ForLog(), reason ? reason.ForLog() : message);
    // The user has not asked for a pinned medium.
    if (stand != Stand::Pinned) Dialogs::Get().ShowError(message, options["title"], 5);
    if (!reason) return;
    auto* control = Get<ElementControl>();
    // A question's medium has an id that the player gave it.
    const std::string& id = options[options.Has("authored_id") ? "authored_id" : "id"];
    TellAuthor(control ? LowerAscii(control->elementType) : "medium", id,
               shownAddress ? shownAddress.Text() : options["url"], reason);
}

void MediaOverlay::Fail(const std::string& message, const Failure& reason) {
    Complain(message, reason);
    if (!std::exchange(told, true)) EventManager::onMediaShown(GetObject(), false);
    Close();
}

void MediaOverlay::AddCloseButton() {
    Look::ButtonParts close = Look::AddIconButton("Close", *mediaPlane, "Dialog/Close", Look::Icon::close);
    close.place->Pin({1, 1}, {-8, -8}, glm::vec2(48));
    close.button->onClick.Add(*this, [this] { Dismiss(); });
}

void MediaOverlay::Describe(std::string_view text) {
    if (text.empty()) return;
    Rectangle& place = Rectangle::Create("Description", *barPlace);
    Look::AddSmallPlate(place);
    description = ScrollingText::Create("Text", place, Look::text, mostLines);
    description->GetLabel().SetAlignment(AlignX::Centre, AlignY::Top);
    description->Get<Rectangle>()->Fill(barGap, barGap / 2, barGap, barGap / 2);
    description->GetObject().GetBelow<ScrollView>(true)->GetObject().Add<ScrollWatcher>();
    description->SetText(text);
    Fit();
}

/// Makes the plate as wide as its words, or as the room for the medium.
void MediaOverlay::FitDescription() {
    bool onScreen = canvas->GetKind() != Canvas::Kind::World;
    float room = onScreen ? canvas->Get<Rectangle>()->Size().x - 2 * sideMargin : planeWidth;
    float widest = std::clamp(room, 100.0f, planeWidth);
    const Label& words = description->GetLabel();
    float width = std::min(std::ceil(words.SizeFor(0).x), widest - 2 * barGap);
    float height = std::min(words.SizeFor(width).y, mostLines * words.Style().lineHeight);
    glm::vec2 size = glm::vec2(width, height) + glm::vec2(2 * barGap, barGap);
    descriptionHeight = barGap / 2 + size.y;
    description->GetObject().Parent()->Get<Rectangle>()->Pin({0.5f, 0.5f},
                                                             {0, -(FilmBar::height + barGap + size.y) / 2}, size);
}

// Showing a medium alone.

void MediaOverlay::Isolate() {
    // Closed by its own method, so that the code that has opened the other overlay is told.
    Object* other = NodeState::mediaPlayingIsolatedObj.Get();
    if (auto* overlay = other ? other->Get<MediaOverlay>() : nullptr) overlay->Close();
    if (auto* browser = WebViewHolder::Instance()) browser->HideWebView(false);
    isolated = true;
    NodeState::Isolate(GetObject());
    Darken();
}

void MediaOverlay::Darken() {
    constexpr float justBehind = 1.05f;
    auto& veil = canvas->GetKind() == Canvas::Kind::World ? OverlayBackdrop::Around(GetObject(), distance * justBehind)
                                                          : OverlayBackdrop::OnScreen(*canvas);
    backdrop = veil.GetObject();
    veil.onClick.Add(*this, [this] {
        if (IsInteractionAllowed(GetObject())) Dismiss();
    });
}

bool MediaOverlay::Hears(Key key) const {
    // In a headset's view on the screen, the keys are those of a controller.
    return isolated && !XRManager::vrActive && InputHelper::KeyDownFor(key, GetObject());
}

void MediaOverlay::Surround() {
    if (!NodeObjects::rig || surrounds) return;
    if (!isolated) Isolate();
    surrounds = true;
    NodeState::Isolate(GetObject(), true);
    backdrop->Destroy();
    GetObject().SetPosition(ViewDistances::surroundedPosition);
    NodeObjects::rig->SetPosition(ViewDistances::surroundedPosition);
}

void MediaOverlay::Close() {
    if (IsDestroyed()) return;
    if (backdrop) backdrop->Get<OverlayBackdrop>()->Leave();
    backdrop = nullptr;
    GetObject().Destroy();
    GuidedSession::Unsent unsent;
    onClosed();
}

void MediaOverlay::Dismiss() {
    GuidedSession::Get().SendClick("MediaOverlay", GetObject(), Type().name, "Close");
    Close();
}

MediaOverlay* MediaOverlay::Foremost() {
    MediaOverlay* foremost = nullptr;
    for (auto* overlay : NodeObjects::All<MediaOverlay>()) {
        if (overlay->IsDestroyed() || !(overlay->stand == Stand::Opened || overlay->IsPoppedOut())) continue;
        bool covered = foremost && DrawingOrder::Of(overlay->GetObject()) < DrawingOrder::Of(foremost->GetObject());
        if (!covered) foremost = overlay;
    }
    return foremost;
}

bool MediaOverlay::DismissForemost() {
    MediaOverlay* foremost = Foremost();
    if (!foremost) return false;
    if (foremost->stand == Stand::Opened) return foremost->Dismiss(), true;
    foremost->SendClick();
    return foremost->Click();
}

bool MediaOverlay::IsOneInView() {
    auto* browser = WebViewHolder::Instance();
    return (browser && browser->IsInView()) || std::ranges::any_of(NodeObjects::All<MediaOverlay>(), [](auto* overlay) {
               bool isBefore = overlay->stand == Stand::Opened ? !overlay->surrounds : overlay->IsPoppedOut();
               return isBefore && IsAheadInView(overlay->GetObject());
           });
}

void MediaOverlay::OnDestroy() {
    if (isolated) NodeState::EndIsolation(&GetObject());
    if (!surrounds || NodeState::positionAway || !NodeObjects::rig) return;
    // The menu may have moved the viewer already.
    if (glm::distance(NodeObjects::rig->Position(), ViewDistances::surroundedPosition) < 1)
        NodeObjects::rig->SetPosition(ViewDistances::tourPosition);
}

// Clicks.

/// The film or sound of an overlay, with its time; null when there is none.
static ScriptTarget* PlayerOf(const MediaOverlay& overlay, std::optional<MediaTime>& time) {
    for (auto* target : overlay.GetObject().GetAllBelow<ScriptTarget>())
        if ((time = target->Time())) return target;
    return nullptr;
}

/// Whether this overlay reacts to clicks. The right eye's copy follows the left eye's.
bool MediaOverlay::TakesClicks() const {
    return GetObject().Layer() != Layer::RightEye &&
           (clickMode != 0 || options["id"].find("_hover") != std::string::npos);
}

/// An overlay that is clicked as soon as it is looked at.
static bool AsksForLook(const MediaOverlay& overlay) {
    return ContainsIgnoringCase(overlay.options["id"], "_clickonfocus");
}

/// Whether somebody looks at a film that plays: to watch it, and not to stop it.
static bool IsWatched(const MediaOverlay& overlay, const PointerEvent& event) {
    std::optional<MediaTime> time;
    return event.pointer == PointerId::Gaze && overlay.clickMode == 2 && !AsksForLook(overlay) &&
           PlayerOf(overlay, time) && time->playing;
}

void MediaOverlay::OnPointerEnter(PointerEvent& event) {
    if (!GazeControl::timerActive || !(AsksForLook(*this) || IsWatched(*this, event))) return;
    OnPointerClick(event);
    // Looking at the overlay for longer must not click it a second time.
    GazeControl::SetGazeObject(GetObject(), {}, nullptr, {});
    GazeControl::OverrideProgress(GetObject(), 0);
}

void MediaOverlay::OnPointerClick(PointerEvent& event) {
    if (event.button != MouseButton::Left || event.second || IsWatched(*this, event)) return;
    if (!event.hit.object || event.hit.object->IsBelow(barPlace->GetObject())) return;
    if (!IsInteractionAllowed(GetObject())) return;
    SendClick();
    Click();
}

void MediaOverlay::SendClick() const {
    GuidedSession::Get().SendClick("MediaOverlay", GetObject(), Type().name, "ButtonClick");
}

bool MediaOverlay::Click() {
    // A script reaches the copies for both eyes: only one is clicked, or the second click would undo the first.
    if (GetObject().Layer() != Layer::RightEye || linkedOverlayName.empty()) ButtonClick(true);
    return true;
}

bool MediaOverlay::SetOpen(bool open) {
    if (clickMode == 2)
        onOpenWanted(open);
    else if (!PopsOut() || mediaClicked != open)
        ButtonClick(true);
    return true;
}

void MediaOverlay::ButtonClick(bool firstClick) {
    if (options["destroyonclick"] == "1") return Close();
    if (auto* group = mediaPlane->Get<CanvasGroup>()) group->alpha = 1 - group->alpha;
    if (!PopsOut()) {
        onClicked();
    } else {
        MoveHolder(mediaClicked = !mediaClicked, popoutTime);
        onPopped(mediaClicked);
    }
    if (!firstClick || linkedOverlayName.empty()) return;
    for (auto* twin : NodeObjects::All<MediaOverlay>())
        if (twin->GetObject().Name() == linkedOverlayName) twin->ButtonClick(false);
}

void MediaOverlay::PopBack() {
    if (!std::exchange(mediaClicked, false)) return;
    MoveHolder(false, popoutTime);
    onPopped(false);
}

// State.

std::string MediaOverlay::GetState() const {
    Json state{{"popped", mediaClicked}};
    if (auto* document = Get<OverlayDocument>()) state["page"] = document->Page();
    // What pauses for an opened medium does so on every device.
    bool givesWay = NodeState::mediaPlayingIsolated && !isolated;
    if (std::optional<MediaTime> time; !givesWay && PlayerOf(*this, time)) {
        // Behind the menu, a film has only made way, and goes on by itself.
        auto* film = Get<OverlayFilm>();
        time->playing |= film && film->HasMadeWay();
        WriteMediaTime(state, *time);
    }
    return WriteJson(state);
}

void MediaOverlay::SetState(std::string_view json) {
    auto state = ParseJson(json);
    if (!state || !state->is_object())
        return Log::Error("[MediaOverlay SetState] The state can not be read: {:.200}", json);
    bool popped = mediaClicked;
    int page = 0;
    if (Fill(*state, "popped", popped) && popped != mediaClicked && PopsOut()) ButtonClick(true);
    if (auto* document = Get<OverlayDocument>(); document && Fill(*state, "page", page)) document->ShowPage(page);
    std::optional<MediaTime> time;
    if (ScriptTarget* player = PlayerOf(*this, time)) FollowMediaTime(*state, *player);
}

} // namespace lumora
