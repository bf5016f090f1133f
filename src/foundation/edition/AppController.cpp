/*
 * Passes button presses on to the edition: first the general event of the button, then the one for
 * its letter.
 */
#include "foundation/edition/AppController.h"

namespace lumora {

void AppController::HandlePrimaryButtonPress() const {
    AddPrimaryButtonEvents();
    if (buttonEventA.HasListeners())
        buttonEventA(true);
    else
        buttonEventX();
}

void AppController::HandleSecondaryButtonPress() const {
    AddSecondaryButtonEvents();
    PressSecond();
}

void AppController::HandleMenuButtonPress() const {
    AddMenuButtonEvents();
    PressSecond();
}

// Shared by the second button and the menu button; Y is raised only without listeners to B.
void AppController::PressSecond() const {
    if (buttonEventB.HasListeners())
        buttonEventB(true);
    else
        buttonEventY();
}

} // namespace lumora
