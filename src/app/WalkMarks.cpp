/*
 * Finds the marks of the present node that have something to show, opens one at a time and closes
 * it again, and remembers which media have told whether they are shown. ListenToMedia fills
 * toldMedia from an event; AwaitsPinnedPicture and OpenMark read it through IsShown, so they learn
 * nothing unless ListenToMedia ran first. OpenMark holds its mark as a Ref and tests it again
 * after a wait or a click, since either may make the mark vanish.
 */
#include "app/WalkMarks.h"

#include "foundation/ports/EventManager.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StateManager.h"
#include "hotspots/HotspotTools.h"
#include "media/overlays/MediaOverlay.h"
#include "media/sound/AudioPlayerControl.h"
#include "scripts/ElementControl.h"
#include "state/tour/NodeObjects.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/dialogs/ViewMessage.h"
#include "xr/devices/XRManager.h"

#include <optional>
#include <set>

namespace lumora {

std::string_view KindShownBy(const HotspotVR& mark) {
    // A polygon with a click script acts as a button, so a description alone does not make it
    // count as showing something.
    bool isButton = mark.hotspotType == HotspotType::Poly && !mark.vrScriptOnClick.empty();
    bool saysNothing = mark.x_mode == &HotspotModes::none && (mark.targetDesc.empty() || isButton);
    return saysNothing ? "" : mark.x_mode->report;
}

/// Whether this mark itself is hidden. Those that only wait as all marks of their place do are tried all the same.
static bool IsHiddenAlone(const HotspotVR& mark) {
    // Where all marks of a place wait, being hidden says nothing about a single mark, unless it
    // carries the _hidden marker itself.
    bool waitsWithAll = HotspotTools::AllWait(mark.nodeId) && !mark.HasMarker("_hidden");
    return !waitsWithAll && mark.elementControl && mark.elementControl->Hidden();
}

std::vector<Ref<HotspotVR>> MarksThatShowMore() {
    std::vector<Ref<HotspotVR>> marks;
    std::set<std::string> twins;
    for (HotspotVR* mark : NodeObjects::All<HotspotVR>()) {
        bool hidden = !mark->GetObject().ActiveInScene() || IsHiddenAlone(*mark);
        if (hidden || mark->OnlyHovers() || KindShownBy(*mark).empty() || twins.contains(mark->GetObject().Name()))
            continue;
        // Only a listed mark blocks its twin: when the first of a pair is hidden, the second can
        // still be listed.
        twins.insert(mark->otherHotspot);
        marks.emplace_back(mark);
    }
    return marks;
}

void TurnViewTo(const glm::quat& direction) {
    if (auto* xr = XRManager::Instance(); xr && !XRManager::vrActive) xr->rig.head->SetRotation(direction);
}

/// The media that have told whether they are shown.
static std::vector<std::pair<Ref<Object>, bool>> toldMedia;

void ListenToMedia(Component& listener) {
    toldMedia.clear();
    EventManager::onMediaShown.Add(listener, [](Object& medium, bool shown) {
        // Drops entries of destroyed objects and the medium's earlier one, so a medium has a
        // single entry with its latest word.
        std::erase_if(toldMedia, [&](auto& told) { return !told.first || told.first.Get() == &medium; });
        toldMedia.emplace_back(medium, shown);
    });
}

// Empty while the medium has told nothing, otherwise what it told last. Callers that test only for
// a value stop waiting on false as well.
static std::optional<bool> IsShown(const Object* medium) {
    auto told = std::ranges::find_if(toldMedia, [=](auto& entry) { return entry.first.Get() == medium; });
    return told == toldMedia.end() ? std::nullopt : std::optional(told->second);
}

bool AwaitsPinnedPicture() {
    return std::ranges::any_of(NodeObjects::All<MediaOverlay>(), [](MediaOverlay* overlay) {
        Object& picture = overlay->GetObject();
        auto* control = picture.Get<ElementControl>();
        bool seen =
            overlay->stand == MediaOverlay::Stand::Pinned && picture.tag == "Image" && control && !control->Hidden();
        return seen && !IsShown(&picture);
    });
}

Routine FetchSounds(double timeout) {
    for (auto* sound : World::Get().All<AudioPlayerControl>()) sound->Load();
    auto isThere = [](auto* sound) { return !sound->Source().IsOpen() || sound->Source().IsReady(); };
    // Collects the sounds anew at each check, as they may change during the wait. A source that is
    // not open counts as done, so a missing sound does not use up the timeout.
    co_await Until([=] { return std::ranges::all_of(World::Get().All<AudioPlayerControl>(), isThere); }, timeout);
    // A sound that is kept would tell again at the next place.
    for (auto* sound : World::Get().All<AudioPlayerControl>()) sound->authorKnows |= !sound->Source().IsOpen();
}

Routine CloseMessages() {
    while (ErrorManager::The().IsShowing() && DialogManager::GoBack()) co_await NextFrame();
}

// Leaves *shown as it was if the mark vanishes early, so the caller sets it beforehand and keeps
// it alive until the routine ends.
Routine OpenMark(Ref<HotspotVR> mark, bool* shown, double timeout) {
    TurnViewTo(Euler(-mark->tilt, -mark->pan, 0));
    co_await NextFrame();
    if (!mark) co_return;
    const HotspotMode* mode = mark->x_mode;
    // Clicking a mark that has opened by itself would close it.
    if (!mark->IsOpen() && !mark->Media()) mark->MyClick();
    if (!mark) co_return;

    if (mode == &HotspotModes::none) *shown = mark->IsOpen();
    if (mode == &HotspotModes::question) *shown = Quiz::Get().IsQuestionOpen();
    if (Ref<Object> media = mark->Media()) {
        co_await Until([&] { return !media || IsShown(media.Get()); }, timeout);
        *shown = media && IsShown(media.Get()).value_or(false);
    }
    // Media over the whole view fade in.
    co_await Seconds(0.3);
    co_await Until([] { return StateManager::fadeState == FadeState::Visible; }, timeout);
}

Routine CloseMark(Ref<HotspotVR> mark) {
    Quiz::Get().CloseQuestion();
    if (mark && mark->IsOpen()) mark->Close();
    if (mark && mark->Media()) mark->Media()->Destroy();
    ViewMessage::Hide();
    do co_await NextFrame();
    while (DialogManager::GoBack());
}

} // namespace lumora
