#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Whether a guide holds this device's controls. The station goes along with a visitor who leads, but its own controls
/// stay free: its guide must be able to end that.
bool GuideHoldsControls();

/// Whether the user may point at and click this element now. While a guide holds the headset, only the elements of an
/// open question answer, or of one to try again, if the edition allows that, and whatever the session clicks by itself.
/// While another user's view is shown, nothing in it answers: it would no longer be what that user sees. Every
/// clickable element asks this before it reacts.
bool IsInteractionAllowed(const Object& element);
/// The opposite, for callers that ask in every frame: the log says nothing of them.
bool IsWithheld(const Object& element);

/// Call this when something opens over the tour: a medium, a page or a text.
void NoteOpened(Object& opened);
/// Whether the object belongs to what no guide's click has opened here, while a guide holds the controls. Its user can
/// close it: nobody else could.
bool IsOpenHereAlone(const Object& object);
/// Whether a guide has opened the object here: its user may scroll a page in it, and press nothing.
bool IsOnlyRead(const Object& object);

} // namespace lumora
