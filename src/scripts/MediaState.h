#pragma once

#include "engine/base/Json.h"
#include "scripts/ScriptTarget.h"

namespace lumora {

// Whether and where a film or a sound plays, as members of a JSON state for another device.

void WriteMediaTime(Json& state, const MediaTime& time);
/// Leaves the medium as it is when the state has no such members.
void FollowMediaTime(const Json& state, ScriptTarget& medium);

} // namespace lumora
