#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <vector>

namespace lumora {

/// The actions of an edition on an event of AppController, or on a click on the object.
class EditionEvent : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;
    void Start() override;

    enum class Name {
        onClick,
        OnHeadsetWorn,
        OnHeadsetRemoved,
        AddPrimaryButtonEvents,
        AddSecondaryButtonEvents,
        AddMenuButtonEvents,
        AddEmptyClickEvents,
        AddEscapeClickEvents,
        AddExitCommandEvents,
        buttonEventA,
        buttonEventB,
        buttonEventX,
        buttonEventY,
        enterXREvent,
        exitXREvent,
        onDoubleClick,
        onTripleClick,
        onMessage
    };
    SETTING(Name, on, Name::AddPrimaryButtonEvents, "the event");
    SETTING(std::string, message, "", "for onMessage: the words that must have come; empty: any");
    SETTING(std::vector<Ref<Object>>, show, {}, "objects that are shown");
    SETTING(std::vector<Ref<Object>>, hide, {}, "objects that are hidden");
    SETTING(std::vector<Ref<Object>>, toggle, {}, "objects that are shown and hidden by turns");
    SETTING(Ref<Object>, target, {}, "an object on which a method is called");
    SETTING(std::string, component, "", "the class that has it");
    SETTING(std::string, method, "", "its name: one that the class offers");
    SETTING(std::string, parameter, "", "what it is given");
    SETTING(std::string, dialog, "", "a panel that opens: one of AppSettings.customDialogCanvas, or the program's own");
    SETTING(bool, toggleSkinToolbar, false, "the skin's variable vis_toolbar is turned over");
    SETTING(std::string, script, "", "a tour script that runs last");

private:
    void Act();
};

} // namespace lumora
