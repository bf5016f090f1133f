#pragma once

#include "engine/base/Event.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// What the edition does with the buttons of controllers and with a few other inputs. EditionEvent binds the events; a
/// switch turns off what the program does by itself.
class AppController : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(bool, overridePrimaryButtonActions, false, "the first button does only what the edition wants");
    SETTING(bool, overrideSecondaryButtonActions, false, "so does the second button");
    SETTING(bool, overrideMenuButtonActions, false, "so does the menu button");
    SETTING(bool, overrideEmptyClickActions, false, "so does a click on the background");
    SETTING(bool, overrideEscapeClickActions, false, "so does the escape key");
    SETTING(bool, overrideExitCommandActions, false, "so does a skin's command to leave the tour");

    SETTING(bool, showButtonLabelA, false, "button A has a label");
    SETTING(std::string, buttonTextA, "SHOW/HIDE TOOLBAR", "its text");
    SETTING(bool, showButtonLabelB, true, "button B has a label");
    SETTING(std::string, buttonTextB, "BACK TO MAIN MENU", "its text");
    SETTING(bool, showButtonLabelX, false, "button X has a label");
    SETTING(std::string, buttonTextX, "SHOW/HIDE TOOLBAR", "its text");
    SETTING(bool, showButtonLabelY, true, "button Y has a label");
    SETTING(std::string, buttonTextY, "BACK TO MAIN MENU", "its text");
    SETTING(bool, showJoystickLabelLeft, true, "the left stick has a label");
    SETTING(std::string, joystickTextLeft, "SCROLL", "its text");
    SETTING(bool, showTriggerLabelLeft, true, "the left trigger has a label");
    SETTING(std::string, triggerTextLeft, "PRESS TRIGGER TO ACTIVATE", "its text");
    SETTING(bool, showJoystickLabelRight, true, "the right stick has a label");
    SETTING(std::string, joystickTextRight, "SCROLL", "its text");
    SETTING(bool, showTriggerLabelRight, true, "the right trigger has a label");
    SETTING(std::string, triggerTextRight, "PRESS TRIGGER TO ACTIVATE", "its text");

    Event<> OnHeadsetWorn, OnHeadsetRemoved;
    Event<> AddPrimaryButtonEvents, AddSecondaryButtonEvents, AddMenuButtonEvents;
    Event<> AddEmptyClickEvents, AddEscapeClickEvents, AddExitCommandEvents;
    /// A and B are on the right controller. X and Y are raised only when nobody listens to A and B.
    Event<bool> buttonEventA, buttonEventB;
    Event<> buttonEventX, buttonEventY;
    /// Words from another device or program, for a component that the edition has placed.
    Event<const std::string&> onMessage;

    void HandleHeadsetWorn() const { OnHeadsetWorn(); }
    void HandleHeadsetRemoved() const { OnHeadsetRemoved(); }
    void HandleEmptyClick() const { AddEmptyClickEvents(); }
    void HandleEscapeClick() const { AddEscapeClickEvents(); }
    void HandleExitCommand() const { AddExitCommandEvents(); }
    void HandlePrimaryButtonPress() const;
    /// The menu button reaches the same events of B and Y.
    void HandleSecondaryButtonPress() const;
    void HandleMenuButtonPress() const;

private:
    void PressSecond() const;
};

} // namespace lumora
