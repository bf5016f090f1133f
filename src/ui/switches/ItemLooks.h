#pragma once

#include "engine/pointers/Pointer.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

// Small components with which an edition changes the look of a part of the interface.

/// While a pointer is on its object, gives a graphic another colour and makes an object larger.
class ColorChanger : public Component, public SettingsClass, public PointerHover {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void OnPointerEnter(PointerEvent&) override { Change(hoverColor, scaleAmount); }
    void OnPointerExit(PointerEvent&) override { Change(originalColor, 1); }

    SETTING(Ref<Object>, targetImage, {}, "the object whose graphic is coloured");
    SETTING(Colour, hoverColor, Colour(1, 0, 0, 1), "under the pointer");
    SETTING(Ref<Object>, objectToScale, {}, "the object that grows");
    SETTING(float, scaleAmount, 1.1f, "by so much");
    SETTING(float, tweenTime, 0.5f, "in so many seconds");

private:
    void Change(const Colour& colour, float scale);
    Colour originalColor{1};
    glm::vec3 originalLocalScale{1};
};

/// Makes an item of a list as high as the first text below it needs, each time the item is shown.
class AutoResizeItem : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override { RecalculateSize(); }
    void Start() override { RecalculateSize(); }
    void RecalculateSize();

    SETTING(float, padding, 10, "units beyond the text");
};

/// Draws a line from its object straight ahead, as long as the distance of a reticle.
class LaserPointerSimple : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void LateUpdate() override;

    SETTING(Ref<Object>, reticle, {}, "where it ends; none: as far as reticles usually are");
};

} // namespace lumora
