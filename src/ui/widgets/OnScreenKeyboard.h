#pragma once

#include "engine/base/Maths.h"
#include "foundation/ports/Port.h"

#include <functional>
#include <string_view>

namespace lumora {

class Component;
class VRInputField;

/// The on-screen keys. Without them, users type with the device's own.
class OnScreenKeyboard : public Port<OnScreenKeyboard> {
public:
    /// Whether the device shows keys of its own: a tablet, and a phone that is not in its viewer.
    static bool UseNativeKeyboard();

    /// Called by the field itself when typing begins. The field decides about letters, the calculator or both. The keys
    /// appear below the field, its panel and `anchor`, a point in the world, and disappear when typing ends.
    virtual void ShowKeyboard(VRInputField& /*field*/, glm::vec3 /*anchor*/) {}
    /// Gets a text to type, or "Backspace", "Enter", "ArrowLeft", "ArrowRight".
    using KeyHandler = std::function<void(std::string_view key)>;
    /// For a web page with a field that has the focus: shows letters below the rectangle of the page's object, until
    /// they or the page are hidden. A press on them leaves the selection as it is.
    virtual void ShowKeyboardForWeb(Component& /*page*/, KeyHandler /*onKey*/) {}
    /// Hides the keyboard if it types into this field or page.
    virtual void HideKeyboard(const Component& /*target*/) {}
    /// Hides letters and calculator, whatever they type into.
    virtual void HideAll() {}
    /// Begins typing in the field with a calculator whose keys write into it.
    virtual void ShowCalculator(VRInputField& /*field*/) {}
};

} // namespace lumora
