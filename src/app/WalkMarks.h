#pragma once

#include "engine/scene/Routine.h"
#include "hotspots/HotspotVR.h"

#include <string_view>
#include <vector>

namespace lumora {

// What a walk does with the marks of the node that is shown.

/// "description", "image", "video", "pdf", "audio", "page" or "question"; empty for one that leads elsewhere.
std::string_view KindShownBy(const HotspotVR& mark);
/// Those that a visitor sees; of a mark for both eyes, one.
std::vector<Ref<HotspotVR>> MarksThatShowMore();

/// On a flat screen.
void TurnViewTo(const glm::quat& direction);
/// Turns to it, presses it, and waits for what it opens.
Routine OpenMark(Ref<HotspotVR> mark, bool* shown, double timeout);
/// Also puts away the message of one that failed.
Routine CloseMark(Ref<HotspotVR> mark);

} // namespace lumora
