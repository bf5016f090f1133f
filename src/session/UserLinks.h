#pragma once

#include "session/PlayerScript.h"

namespace lumora {

// How the station connects users. At most one guide locks the others, all others are locked by that guide, and a user
// who views another one follows nobody. Users who take no part are free.

/// Does nothing unless the user is a guide. With `on` false, nobody follows anybody.
void SetFollowMe(PlayerScript& guide, bool on);
void SetLock(PlayerScript& guide, bool on);
/// Frees the others when a guide no longer leads: they could not free themselves.
void LetAllGo(PlayerScript& guide);
/// Makes a user who joins, or comes back, follow and be locked like the others.
void TieNewcomer(PlayerScript& user);
/// For a user who no longer takes part: ends all leading and following.
void Untie(PlayerScript& user);
/// Call this before a user is removed.
void ReleaseLinks(PlayerScript& user);

} // namespace lumora
