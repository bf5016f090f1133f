#pragma once

#include "session/mirroring/TourBeginning.h"

namespace lumora {

// What a user has open or has chosen in a place, as texts that only the things themselves read.

/// The state of one thing.
struct ThingState {
    std::string path;
    std::string_view kind;
    std::string text;
};

/// Who gets the states: the guide who watches this device, a user whom this one leads from now on, or this device
/// itself once its own user is back.
enum class StateReader { Watcher, Led, Self };

/// All states of this device for that reader, in the order in which they have to be shown.
std::vector<ThingState> WriteStates(StateReader reader, const TourBeginning& beginning);
/// Closes what this user has open and others can't be told of: a page or a medium that a link in a text has opened.
void CloseWhatHasNoState();
/// The scene path of the question that this user can still answer; empty while there is none.
std::string AskedQuestion();
/// Makes the thing so. Kinds of newer devices only leave a line in the log.
void ShowState(const ThingState& state, const TourBeginning& beginning);

} // namespace lumora
