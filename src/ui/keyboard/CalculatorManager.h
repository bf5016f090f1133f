#pragma once

#include "ui/keyboard/KeyPanel.h"

#include <map>

namespace lumora {

/// The calculator's panel. Its keys write into the field, where the sum stands as it is typed.
class CalculatorManager : public Component {
public:
    static constexpr glm::vec2 size = KeyPanel::SizeFor(4, 8);
    static CalculatorManager& Create(Rectangle& parent);
    /// Begins with the number that stands in this field.
    void BeginFor(VRInputField& newField);
    /// After the field has received what was typed.
    void LateUpdate() override;

private:
    void AddDisplay(Rectangle& panel);
    void AddKeys(Rectangle& panel);
    /// `accepts`: this is the key "OK".
    void Press(const std::function<void(Calculator&)>& press, bool accepts = false);

    Ref<VRInputField> field;
    std::map<char, Ref<VRButton>> boundKeys;
    Ref<Label> outputText, memoryText;
};

} // namespace lumora
