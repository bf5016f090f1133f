#pragma once

#include "engine/base/Maths.h"
#include "foundation/ports/Port.h"

namespace lumora {

class VRInputField;

/// The keys that stand in the view. Without them, a field is typed into with the device's own.
class OnScreenKeyboard : public Port<OnScreenKeyboard> {
public:
    /// The field says whether it wants letters, the calculator or both. `anchor` is a point in the world.
    virtual void ShowKeyboard(VRInputField& /*field*/, glm::vec3 /*anchor*/) {}
    /// When it types into this field.
    virtual void HideKeyboard(const VRInputField& /*field*/) {}
};

} // namespace lumora
