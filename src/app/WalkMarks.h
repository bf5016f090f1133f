#pragma once

#include "engine/scene/Routine.h"
#include "hotspots/HotspotVR.h"

#include <string_view>
#include <vector>

namespace lumora {

// How a walk uses the marks of the present node.

/// The thing that a mark shows, as reports call it (`HotspotModeRow::report`); empty for a mark that leads elsewhere.
std::string_view KindShownBy(const HotspotVR& mark);
/// The marks that a visitor sees and that show more. Of a pair for both eyes, only one is listed.
std::vector<Ref<HotspotVR>> MarksThatShowMore();

/// Call this before the first tour opens: a mark that opens by itself may tell of its medium before the walk comes to
/// it.
void ListenToMedia(Component& listener);
/// Whether a picture that is pinned into the present node and can be seen has yet to come.
bool AwaitsPinnedPicture();
/// Fetches the sounds that wait for a click, too: each tells by itself when it is missing or broken.
Routine FetchSounds(double timeout);
/// Closes the messages that lie over the view.
Routine CloseMessages();
/// Turns the view on a flat screen to this direction.
void TurnViewTo(const glm::quat& direction);
/// Turns to the mark, presses it, and waits for the medium or panel that it opens.
Routine OpenMark(Ref<HotspotVR> mark, bool* shown, double timeout);
/// Also closes the message of a medium that has failed.
Routine CloseMark(Ref<HotspotVR> mark);

} // namespace lumora
