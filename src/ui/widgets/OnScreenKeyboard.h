#pragma once

#include "engine/base/Maths.h"
#include "foundation/ports/Port.h"

#include <functional>
#include <string_view>

namespace lumora {

class Component;
class VRInputField;

/// The keys that stand in the view. Without them, a field is typed into with the device's own.
class OnScreenKeyboard : public Port<OnScreenKeyboard> {
public:
    /// The device brings up keys of its own: a tablet, and a phone that is not in its viewer.
    static bool UseNativeKeyboard();

    /// A field calls this itself when typing begins, and says whether it wants letters, the calculator or both. They
    /// stand below the field, its panel and `anchor`, a point in the world, and go when typing ends.
    virtual void ShowKeyboard(VRInputField& /*field*/, glm::vec3 /*anchor*/) {}
    /// Hears a text to type, or "Backspace", "Enter", "ArrowLeft", "ArrowRight".
    using KeyHandler = std::function<void(std::string_view key)>;
    /// For a web page whose field has the focus: letters, below the rectangle of the page's object, until they are
    /// hidden or the page is. A press on them leaves the selection as it is.
    virtual void ShowKeyboardForWeb(Component& /*page*/, KeyHandler /*onKey*/) {}
    /// When it types into this field or page.
    virtual void HideKeyboard(const Component& /*target*/) {}
    /// Letters and calculator, whatever they type into.
    virtual void HideAll() {}
    /// Begins typing in the field with a cleared calculator, whose "OK" writes into it.
    virtual void ShowCalculator(VRInputField& /*field*/) {}
};

} // namespace lumora
