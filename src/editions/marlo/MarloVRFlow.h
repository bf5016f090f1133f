#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

class MarloMenu;

/// Beside a MarloMenu: leads from it into a tour on the flat screen of a phone that lies on its side, and back. The
/// viewer may look at the tour in a headset meanwhile.
class MarloVRFlow : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(float, exitDialogSeconds, 4, "seconds for which a viewer is told to take the headset off");

    void Start() override;
    /// A program that starts in a headset leaves it for the menu: that is flat, and can't be pressed from there.
    void Update() override;

    void BeginEntryFlow(const std::string& address);
    void BeginExitFlow();
    /// What is open goes first, then the tour.
    void HandleBackButton();

private:
    Routine EnterTour(std::string address);
    Routine LeaveVR();
    Routine ReturnTo2D();
    /// The player has gone to its menu by another way: a button of the tour, say, or because a tour did not open.
    Routine FollowToMenu();
    void OnExitedXR();

    Ref<MarloMenu> marloMenu;
    RoutineHandle exitDialogRoutine;
    bool entryRunning = false, exitFlowRunning = false, returnTo2DRunning = false;
};

} // namespace lumora
