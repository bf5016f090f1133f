#include "ui/keyboard/CalculatorManager.h"

#include "foundation/edition/Customization.h"

namespace lumora {

namespace {

constexpr int keypadColumns = 4;

struct CalculatorKey {
    std::string name, words;
    std::function<void(Calculator&)> press;
    /// The sign on a real keyboard that presses this key; the others go into the field.
    char typed = 0;
};

CalculatorKey DigitKey(int digit) {
    std::string sign = std::to_string(digit);
    return {sign, sign, [digit](Calculator& calc) { calc.NumberPressed(digit); }};
}

CalculatorKey OperatorKey(const char* name, const char* sign, Calculator::Operation operation) {
    return {name, sign, [operation](Calculator& calc) { calc.OperatorPressed(operation); }};
}

/// Row by row.
std::vector<CalculatorKey> CalculatorKeys() {
    using enum Calculator::Operation;
    // clang-format off
    return {
        {"MC", "MC", &Calculator::MCPressed}, {"MR", "MR", &Calculator::MRPressed},
        {"MMinus", "M−", &Calculator::MMinusPressed}, {"MPlus", "M+", &Calculator::MPlusPressed},
        {"C", "C", &Calculator::CPressed}, {"Root", "√", &Calculator::SqrtPressed},
        {"Percent", "%", &Calculator::PercentPressed, '%'}, OperatorKey("Divide", "÷", Divide),
        DigitKey(7), DigitKey(8), DigitKey(9), OperatorKey("Times", "×", Times),
        DigitKey(4), DigitKey(5), DigitKey(6), OperatorKey("Minus", "−", Minus),
        DigitKey(1), DigitKey(2), DigitKey(3), OperatorKey("Plus", "+", Plus),
        {"Sign", "±", &Calculator::PMPressed}, DigitKey(0),
        {"Dot", ".", &Calculator::DotPressed},
        {"Equals", "=", &Calculator::EqualsPressed, '='},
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
    outputText = Look::AddText("Output", display, {}, Look::OneLine(Look::title), colour, AlignX::Right);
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
        button.onClick.Add(*this, [this, press = key.press] { Press(press); });
        if (key.typed) boundKeys[key.typed] = button;
    }
    KeyPanel::AddKey("OK", panel, next(3), "Dialog/OK", nullptr, Look::ButtonKind::Main)
        .button->onClick.Add(*this, [this] { Press(&Calculator::Finish, true); });
}

void CalculatorManager::BeginFor(VRInputField& newField) {
    field = newField;
    field->calculator = {};
    field->calculator.Read(field->Text());
    field->calculator.BeginNumber();
}

void CalculatorManager::Press(const std::function<void(Calculator&)>& press, bool accepts) {
    if (!field) return;
    if (field->Caret() != field->Anchor()) field->calculator.BeginNumber();
    press(field->calculator);
    // A text only gets what is accepted.
    if (!accepts && field->GetContent() != InputField::Content::Sum) return;
    field->SetText(field->calculator.Sum());
    field->SetSelection(field->Text().size(), field->Text().size());
}

void CalculatorManager::LateUpdate() {
    if (!field) return;
    bool isSum = field->GetContent() == InputField::Content::Sum;
    if (isSum) field->calculator.Read(field->Text());
    const std::string& typed = Input::State().typed;
    for (char sign : typed)
        if (sign == '%' && isSum && !field->calculator.AwaitsEquals())
            field->calculator.PercentTyped();
        else if (boundKeys.contains(sign))
            boundKeys[sign]->OnSubmit();
    // In a text, the result takes the place of what was typed.
    if (!field->useKeyboard && typed.find('=') != typed.npos) Press(&Calculator::Finish, true);
    outputText->SetText(field->calculator.Output());
    memoryText->SetText(field->calculator.HasMemory() ? "M" : "");
}

} // namespace lumora
