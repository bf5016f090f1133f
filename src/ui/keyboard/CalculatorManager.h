#pragma once

#include "ui/keyboard/Calculator.h"
#include "ui/keyboard/KeyPanel.h"

namespace lumora {

/// The calculator's panel. The keys of a real keyboard press its own.
class CalculatorManager : public Component {
public:
    static constexpr glm::vec2 size = KeyPanel::SizeFor(4, 8);
    static CalculatorManager& Create(Rectangle& parent);
    void OnEnable() override;
    void Update() override;

    /// "OK" was pressed, with the number as it is shown.
    Event<const std::string&> onAccepted;

private:
    void AddDisplay(Rectangle& panel);
    void AddKeys(Rectangle& panel);
    void ShowOutput();

    struct BoundKey {
        Key key;
        Ref<VRButton> button;
    };
    Calculator calc;
    std::vector<BoundKey> boundKeys;
    Ref<Label> outputText, memoryText;
};

} // namespace lumora
