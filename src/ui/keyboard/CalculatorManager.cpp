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
        {"C", "C", &Calculator::CPressed}, {"Root", "√", &Calculator::SqrtPressed},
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
        button.onClick.Add(*this, [this, press = key.press] {
            press(calc);
            // The first number of a sum stays in its field, though it was selected.
            if (calc.AwaitsEquals() && field && field->Caret() != field->Anchor())
                field->SetSelection(field->Text().size(), field->Text().size());
            ShowOutput();
        });
        for (char sign : key.typed) boundKeys[sign] = button;
    }
    KeyPanel::AddKey("OK", panel, next(3), "Dialog/OK", nullptr, Look::ButtonKind::Main)
        .button->onClick.Add(*this, [this] { Tell(onAccepted); });
}

void CalculatorManager::BeginFor(InputField& newField) {
    field = newField;
    typing = field->onChanged.Add([this](auto&) { isTypedHere = true; });
    textBefore = field->Text();
    calc = {};
    calc.Begin(textBefore, false);
    ShowOutput();
}

void CalculatorManager::LateUpdate() {
    const std::string& typed = Input::State().typed;
    const std::string before = std::exchange(textBefore, field ? field->Text() : std::string());
    bool isAlike = calc.Output() == (before.empty() ? "0" : before);
    for (char sign : typed)
        if (boundKeys.contains(sign)) boundKeys[sign]->OnSubmit();
    if (typed.find('=') != std::string::npos) Tell(onSumTyped);
    // What another device types leaves alone what was entered on these keys.
    bool isOwn = std::exchange(isTypedHere, false) || (isAlike && !calc.AwaitsEquals());
    if (textBefore != before) return isOwn ? FollowField(before, typed, isAlike) : void();
    bool isClicked = textBefore.empty() || (field && !field->Active()); // then the entry is only on the display
    if (!isClicked || !Input::Down(Key::Backspace)) return;
    calc.BackPressed();
    ShowOutput();
}

/// A number that stood in the field and on the display stays the same in both. While a sum waits, the field has its
/// digits in a row, and only the last ones are on the display.
void CalculatorManager::FollowField(const std::string& before, const std::string& typed, bool isAlike) {
    if (typed != "-" && typed.find_first_not_of("0123456789.,") != std::string::npos) return;
    const std::string& text = textBefore;
    bool isNew = text == typed && !before.empty(), isShorter = typed.empty() && before.starts_with(text);
    bool isSign = text == "-" + before;
    isAlike &= typed.empty() || isSign || !calc.AwaitsEquals();
    if (isAlike || isNew || (typed.empty() && !isShorter))
        calc.Begin(text, true);
    else if (isShorter)
        for (size_t lost = before.size() - text.size(); lost > 0; lost--) calc.BackPressed();
    ShowOutput();
}

/// Nobody has typed what the field shows afterwards.
void CalculatorManager::Tell(const Event<const std::string&>& event) {
    event(calc.Output());
    if (field) textBefore = field->Text();
}

void CalculatorManager::FinishSum(std::string_view typed) {
    if (!calc.AwaitsEquals() || (calc.ShowsTotal() && typed == calc.Output())) return;
    boundKeys['=']->OnSubmit();
    Tell(onSumTyped);
}

void CalculatorManager::ShowOutput() {
    outputText->SetText(calc.Output());
    memoryText->SetText(calc.HasMemory() ? "M" : "");
}

} // namespace lumora
