#include "ui/keyboard/CalculatorManager.h"

#include "foundation/edition/Customization.h"

namespace lumora {

namespace {

constexpr int keypadColumns = 4;

struct CalculatorKey {
    std::string name, words;
    std::function<void(Calculator&)> press;
    std::vector<Key> realKeys = {};
};

CalculatorKey DigitKey(int digit) {
    // On a keyboard the zero comes after the nine.
    auto from = [digit](Key one) { return Key(int(one) + (digit + 9) % 10); };
    return {std::to_string(digit),
            std::to_string(digit),
            [digit](Calculator& calc) { calc.NumberPressed(digit); },
            {from(Key::Digit1), from(Key::Keypad1)}};
}

CalculatorKey OperatorKey(const char* name, const char* sign, Calculator::Operation operation, Key real) {
    return {name, sign, [operation](Calculator& calc) { calc.OperatorPressed(operation); }, {real}};
}

/// Row by row.
std::vector<CalculatorKey> CalculatorKeys() {
    using enum Calculator::Operation;
    // clang-format off
    return {
        {"MC", "MC", &Calculator::MCPressed}, {"MR", "MR", &Calculator::MRPressed},
        {"MMinus", "M−", &Calculator::MMinusPressed}, {"MPlus", "M+", &Calculator::MPlusPressed},
        {"C", "C", &Calculator::CPressed, {Key::Backspace}}, {"Root", "√", &Calculator::SqrtPressed},
        {"Percent", "%", &Calculator::PercentPressed}, OperatorKey("Divide", "÷", Divide, Key::KeypadDivide),
        DigitKey(7), DigitKey(8), DigitKey(9), OperatorKey("Times", "×", Times, Key::KeypadMultiply),
        DigitKey(4), DigitKey(5), DigitKey(6), OperatorKey("Minus", "−", Minus, Key::KeypadMinus),
        DigitKey(1), DigitKey(2), DigitKey(3), OperatorKey("Plus", "+", Plus, Key::KeypadPlus),
        {"Sign", "±", &Calculator::PMPressed}, DigitKey(0),
        {"Dot", ".", &Calculator::DotPressed, {Key::Period, Key::KeypadPeriod}},
        {"Equals", "=", &Calculator::EqualsPressed, {Key::Equals}},
        {"CE", "CE", &Calculator::CEPressed, {Key::Delete}}};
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
        for (Key real : key.realKeys) boundKeys.push_back({real, button});
    }
    KeyPanel::AddKey("OK", panel, next(3), "Dialog/OK", nullptr, Look::ButtonKind::Main)
        .button->onClick.Add(*this, [this] { onAccepted(calc.Output()); });
}

void CalculatorManager::OnEnable() {
    calc = {};
    if (outputText) ShowOutput();
}

void CalculatorManager::Update() {
    for (auto& [key, button] : boundKeys)
        if (Input::Down(key)) button->OnSubmit();
}

void CalculatorManager::ShowOutput() {
    outputText->SetText(calc.Output());
    memoryText->SetText(calc.HasMemory() ? "M" : "");
}

} // namespace lumora
