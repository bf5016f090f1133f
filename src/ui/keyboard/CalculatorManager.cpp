#include "ui/keyboard/CalculatorManager.h"

#include "foundation/edition/Customization.h"

namespace lumora {

namespace {

constexpr int keypadColumns = 4;

struct CalculatorKey {
    std::string name, words;
    std::function<void(Calculator&)> press;
    /// The signs on a real keyboard that press this key.
    std::string typed = {};
};

CalculatorKey DigitKey(int digit) {
    std::string sign = std::to_string(digit);
    return {sign, sign, [digit](Calculator& calc) { calc.NumberPressed(digit); }, sign};
}

CalculatorKey OperatorKey(const char* name, const char* sign, Calculator::Operation operation, const char* typed) {
    return {name, sign, [operation](Calculator& calc) { calc.OperatorPressed(operation); }, typed};
}

/// Row by row.
std::vector<CalculatorKey> CalculatorKeys() {
    using enum Calculator::Operation;
    // clang-format off
    return {
        {"MC", "MC", &Calculator::MCPressed}, {"MR", "MR", &Calculator::MRPressed},
        {"MMinus", "M−", &Calculator::MMinusPressed}, {"MPlus", "M+", &Calculator::MPlusPressed},
        {"C", "C", &Calculator::CPressed, "\b"}, {"Root", "√", &Calculator::SqrtPressed},
        {"Percent", "%", &Calculator::PercentPressed, "%"}, OperatorKey("Divide", "÷", Divide, "/:"),
        DigitKey(7), DigitKey(8), DigitKey(9), OperatorKey("Times", "×", Times, "*x"),
        DigitKey(4), DigitKey(5), DigitKey(6), OperatorKey("Minus", "−", Minus, "-"),
        DigitKey(1), DigitKey(2), DigitKey(3), OperatorKey("Plus", "+", Plus, "+"),
        {"Sign", "±", &Calculator::PMPressed}, DigitKey(0),
        {"Dot", ".", &Calculator::DotPressed, ".,"},
        {"Equals", "=", &Calculator::EqualsPressed, "="},
        {"CE", "CE", &Calculator::CEPressed}};
    // clang-format on
}

} // namespace

CalculatorManager& CalculatorManager::Create(Rectangle& parent) {
    Rectangle& panel = KeyPanel::Create("Calculator", parent, size);
    auto& manager = panel.GetObject().Add<CalculatorManager>();
    manager.AddDisplay(panel);
    manager.AddKeys(panel);
    panel.GetObject().SetActive(false);
    return manager;
}

void CalculatorManager::AddDisplay(Rectangle& panel) {
    Rectangle& display = Rectangle::Create("Display", panel);
    KeyPanel::Put(display, {0, 0, keypadColumns, keypadColumns});
    Look::AddPlate(display, 12, Look::deep);
    const Colour& colour = Customization::Get().colorSettings.questionColor;
    outputText = Look::AddText("Output", display, {}, Look::title, colour, AlignX::Right);
    memoryText = Look::AddText("Memory", display, {}, Look::name, colour);
    for (auto& label : {outputText, memoryText}) label->Place().Fill(16, 0, 16, 0);
}

void CalculatorManager::AddKeys(Rectangle& panel) {
    int count = 0;
    auto next = [&count](float width) {
        int place = count++;
        return KeyPanel::Cell{float(place % keypadColumns), float(1 + place / keypadColumns), width, keypadColumns};
    };
    for (CalculatorKey& key : CalculatorKeys()) {
        VRButton& button = *KeyPanel::AddKey(key.name, panel, next(1), key.words).button;
        button.onClick.Add(*this, [this, press = key.press] {
            press(calc);
            ShowOutput();
        });
        for (char sign : key.typed) boundKeys[sign] = button;
    }
    KeyPanel::AddKey("OK", panel, next(3), "Dialog/OK", nullptr, Look::ButtonKind::Main)
        .button->onClick.Add(*this, [this] { onAccepted(calc.Output()); });
}

void CalculatorManager::OnEnable() {
    calc = {};
    if (outputText) ShowOutput();
}

void CalculatorManager::LateUpdate() {
    for (char sign : Input::State().typed + (Input::Down(Key::Backspace) ? "\b" : ""))
        if (boundKeys.contains(sign)) boundKeys[sign]->OnSubmit();
    if (Input::State().typed.find('=') != std::string::npos) onSumTyped(calc.Output());
}

void CalculatorManager::FinishSum(std::string_view typed) {
    if (typed.starts_with('-')) typed.remove_prefix(1); // the calculator takes a sign for an operator
    if (!calc.AwaitsEquals() || typed == calc.Output()) return;
    boundKeys['=']->OnSubmit();
    onSumTyped(calc.Output());
}

void CalculatorManager::ShowOutput() {
    outputText->SetText(calc.Output());
    memoryText->SetText(calc.HasMemory() ? "M" : "");
}

} // namespace lumora
