#pragma once

#include "engine/ui/Graphic.h"
#include "engine/ui/PointerPlace.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// Makes a button of a shape in the world: put it beside the collider. Its clicks are repeated on the other devices of
/// a guided session.
class MeshButtonDefault : public Component, public SettingsClass, public PointerHover, public PointerClick {
public:
    using SettingsClass::SettingsClass;
    void Start() override { GiveShape(GetObject()); }
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

    /// Called for clicks by code, and for those that another device repeats. These also count while a guide holds this
    /// device.
    void OnClicked();
    Event<> OnClick;

    SETTING(bool, isInteractable, true, "it can be clicked");
    SETTING(bool, clickOnFocus, false, "where looking clicks, the first look does");
    SETTING(bool, keepGazeFocusOnClick, false, "looking goes on counting after a click by other means");
    SETTING(float, clickMinInterval, 0.2f, "seconds after any attempt in which the next does not count");
    /// Shows how long the user has looked at the button, instead of the reticle's ring.
    Ref<Ring> loader;

private:
    int hoverCount = 0;
    std::optional<double> lastClick;
};

} // namespace lumora
