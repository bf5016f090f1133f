#pragma once

#include "session/PlayerScript.h"

namespace lumora {

// How the station ties users to each other. At most one guide locks the others, all others are locked by that one, and
// a user who views somebody follows nobody. Who takes no part is free.

/// Only a guide's wish counts. Without it nobody follows anybody.
void SetFollowMe(PlayerScript& guide, bool on);
void SetLock(PlayerScript& guide, bool on);
/// Of one who leads no more: the others could not free themselves.
void LetAllGo(PlayerScript& guide);
/// Who comes, or comes back, follows and is locked like the others.
void TieNewcomer(PlayerScript& user);
/// Who takes no part any more leads nobody, and is led by nobody.
void Untie(PlayerScript& user);
/// Before a user goes.
void ReleaseLinks(PlayerScript& user);

} // namespace lumora
