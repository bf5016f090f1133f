#pragma once

#include "foundation/edition/AppSettings.h"
#include "ui/dialogs/DialogPanel.h"

#include <vector>

namespace lumora {

/// The questions and notices of the program, closed. What their buttons do stands with whoever shows them, but for
/// those that need nobody else.
std::vector<DialogPanel*> BuildNamedDialogs(Rectangle& canvas);
/// One of the edition's own.
DialogPanel& BuildCustomDialog(Rectangle& canvas, const AppSettings::CustomDialog& custom);

} // namespace lumora
