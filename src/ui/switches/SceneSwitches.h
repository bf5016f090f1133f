#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/ObjectSwitcher.h"

#include <functional>

namespace lumora {

// Small components with which an edition hides, shows, moves and silences things in the scene.

/// Calls `action` at each click on the owner's object. Use it when the owner starts, since the object's other
/// components decide what a click is: buttons also react to keys, and those in the world to other devices.
void ListenToClicks(Component& owner, std::function<void()> action);

/// Makes its object take the role of a part of the program.
class SceneRole : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;

    enum class Role { loadingIndicator, galleryObject, cardboardMenu };
    SETTING(
        Role, as, Role::loadingIndicator,
        "the sign while a place loads, what is there while bEnableGallery is on, or a phone's panel before its view");
};

class DisableOnCreate : public Component {
public:
    void Awake() override { GetObject().SetActive(false); }
};

class DisableObjectsOnCreate : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;

    SETTING(bool, disableOnCreate, true, "off: it does nothing");
    SETTING(std::vector<std::string>, objectsToDisable, {}, "paths of the objects that are hidden");
};

/// Switches other objects when its object is clicked.
class SwitchOnClick : public Component, public ObjectSwitcher {
public:
    using ObjectSwitcher::ObjectSwitcher;
    void Start() override;
};

/// Shows another object when its own is clicked, and hides it at the next click.
class ToggleObject : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void ToggleActive();

    SETTING(Ref<Object>, toggleObject, {}, "what is shown and hidden");
    SETTING(bool, active, false, "it is shown at first");
};

class MoveAfterSplash : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;
    void MoveToTarget();

    SETTING(glm::vec3, startPosition, glm::vec3(0), "in its parent, during the splash");
    SETTING(glm::vec3, targetPosition, glm::vec3(0), "two seconds after it");
    SETTING(bool, hideUntilSplashFinished, false, "it is not seen during the splash");
};

/// Silences the sounds of its object, or its web page, in the menu and until the next tour's file has come.
class MuteForMenu : public Component {
public:
    void Update() override;

private:
    bool mutedByMenu = false;
};

} // namespace lumora
