#pragma once

#include "ui/dialogs/DialogPanel.h"

#include <vector>

namespace lumora {

/// The questions and notices of the program, closed. What their buttons do stands with whoever shows them, but for
/// those that need nobody else.
std::vector<DialogPanel*> BuildNamedDialogs(Rectangle& canvas);

} // namespace lumora
