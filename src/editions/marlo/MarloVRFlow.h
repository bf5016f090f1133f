#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

class MarloMenu;

/// Works together with a MarloMenu. It leads from the menu into a tour on the phone's flat screen, in landscape, and
/// back. In between, the viewer can watch the tour in a headset.
class MarloVRFlow : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(float, exitDialogSeconds, 4, "seconds for which a viewer is told to take the headset off");

    void Start() override;
    /// Leaves the headset while the menu is shown, for example after a start in a headset: the menu is flat and can't
    /// be used there.
    void Update() override;

    void BeginEntryFlow(const std::string& address);
    void BeginExitFlow();
    /// Closes whatever is open; if nothing is, leaves the tour.
    void HandleBackButton();

private:
    Routine EnterTour(std::string address);
    Routine LeaveVR();
    Routine ReturnTo2D();
    /// Shows the web menu when the player has gone to its own menu by another way: by a button of the tour, or because
    /// a tour failed to open.
    Routine FollowToMenu();
    void OnExitedXR();

    Ref<MarloMenu> marloMenu;
    RoutineHandle exitDialogRoutine;
    bool entryRunning = false, exitFlowRunning = false, returnTo2DRunning = false;
};

} // namespace lumora
