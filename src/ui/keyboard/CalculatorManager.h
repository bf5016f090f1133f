#pragma once

#include "engine/ui/InputField.h"
#include "ui/keyboard/Calculator.h"
#include "ui/keyboard/KeyPanel.h"

#include <map>

namespace lumora {

/// The calculator's panel. Keys of a real keyboard press the keys on it, and change the field's text, too.
class CalculatorManager : public Component {
public:
    static constexpr glm::vec2 size = KeyPanel::SizeFor(4, 8);
    static CalculatorManager& Create(Rectangle& parent);
    /// Begins with the number that stands in this field.
    void BeginFor(InputField& newField);
    /// After the field has received what was typed.
    void LateUpdate() override;
    /// Presses "=" where a sum waits for it; not after "109+", where the field still shows that number.
    void FinishSum(std::string_view typed);

    /// "OK" was pressed; gets the number as it is shown.
    Event<const std::string&> onAccepted;
    /// A sum was ended with "=" on a real keyboard.
    Event<const std::string&> onSumTyped;

private:
    void AddDisplay(Rectangle& panel);
    void AddKeys(Rectangle& panel);
    void ShowOutput();
    void FollowField(const std::string& before, const std::string& typed, bool isAlike);
    void Tell(const Event<const std::string&>& event);

    Calculator calc;
    Ref<InputField> field;
    /// The field's text in the last frame.
    std::string textBefore;
    /// Whether it has changed since by this device's user.
    bool isTypedHere = false;
    Subscription typing;
    std::map<char, Ref<VRButton>> boundKeys;
    Ref<Label> outputText, memoryText;
};

} // namespace lumora
