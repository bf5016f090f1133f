#pragma once

#include "foundation/edition/AppSettings.h"
#include "ui/dialogs/DialogPanel.h"

#include <vector>

namespace lumora {

/// Makes the program's questions and notices, closed. The functions of their buttons are added by the classes that show
/// them, except for functions that need no other class.
std::vector<DialogPanel*> BuildNamedDialogs(Rectangle& canvas);
/// Makes a panel of the edition's own.
DialogPanel& BuildCustomDialog(Rectangle& canvas, const AppSettings::CustomDialog& custom);

} // namespace lumora
