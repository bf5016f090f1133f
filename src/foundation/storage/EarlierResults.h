#pragma once

#include "engine/base/Files.h"

namespace lumora {

/// Moves what quizzes have left in one folder to another: saved answers, reports, and what waits to be sent. No file is
/// overwritten. Earlier players kept all that in the folder for tours when the device's settings lay there.
/// False when some could not be moved: they can be later.
bool TakeOverResults(const Path& from, const Path& to);

} // namespace lumora
