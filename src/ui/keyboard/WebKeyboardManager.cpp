#include "ui/keyboard/WebKeyboardManager.h"

#include "engine/pointers/Pointers.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/keyboard/CalculatorManager.h"
#include "ui/keyboard/KeyboardPlace.h"
#include "ui/keyboard/LetterKeys.h"

namespace lumora {

void WebKeyboardManager::Build() { Object::Create("Keyboard").Add<WebKeyboardManager>(); }

void WebKeyboardManager::Awake() {
    if (!Claim(*this)) return;
    PlugIn();
    SetEnabled(false);
}

void WebKeyboardManager::BuildKeys() {
    Rectangle& canvas = Canvas::CreateOnScreen("Keys", Look::ScreenOrder::Keyboard, &GetObject());
    canvas.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    letters = LetterKeys::Create(canvas);
    letters->onKey.Add(*this, [this](std::string_view key) { OnKeyPressed(key); });
    calculator = CalculatorManager::Create(canvas);
    place = canvas.GetObject().Add<KeyboardPlace>(*letters->Get<Rectangle>(), *calculator->Get<Rectangle>());
}

void WebKeyboardManager::ShowKeyboard(VRInputField& field, glm::vec3 anchor) {
    if (inputField == &field) return;
    Show(field, field.useKeyboard, field.useCalculator, anchor);
    inputField = field;
    calculator->BeginFor(field);
    using enum InputField::Content;
    auto content = field.GetContent();
    letters->Begin(content == Integer || content == Decimal || content == Sum);
}

void WebKeyboardManager::ShowCalculator(VRInputField& field) {
    field.Activate();
    Show(field, inputField == &field && letters->GetObject().Active(), true, field.GetWorldAnchorForKeyboard());
    inputField = field;
    calculator->BeginFor(field);
}

void WebKeyboardManager::ShowKeyboardForWeb(Component& page, KeyHandler onKey) {
    if (UseNativeKeyboard()) return;
    if (target != &page) {
        Show(page, true, false, {});
        letters->Begin(false);
    }
    toPage = std::move(onKey);
}

void WebKeyboardManager::Show(Component& newTarget, bool withLetters, bool withCalculator,
                              std::optional<glm::vec3> anchor) {
    if (!place) BuildKeys();
    HideAll();
    target = newTarget;
    SetEnabled(true);
    place->GetObject().SetActive(true);
    if (withLetters) CanvasGroupFader::ShowPanel(letters->GetObject());
    if (withCalculator) {
        auto& group = calculator->GetObject().GetOrAdd<CanvasGroup>();
        group.alpha = 0;
        CanvasGroupFader::Show(&group, 0.5f, Ease::CubicOut);
    }
    place->StandAt(newTarget.GetObject().GetOrAdd<Rectangle>(), anchor);
}

void WebKeyboardManager::HideKeyboard(const Component& whose) {
    if (target == &whose) HideAll();
}

void WebKeyboardManager::HideAll() {
    target = nullptr;
    inputField = nullptr;
    toPage = {};
    SetEnabled(false);
    if (!place || !letters || !calculator) return;
    letters->GetObject().SetActive(false);
    calculator->GetObject().SetActive(false);
    place->GetObject().SetActive(false);
}

void WebKeyboardManager::LateUpdate() {
    if (!IsWanted()) HideAll();
}

/// With a gamepad, the selection leaves the field to reach the keys.
bool WebKeyboardManager::IsWanted() const {
    if (!target || !target->GetObject().ActiveInScene() || Input::Down(Key::Escape)) return false;
    // Without the keys, the panel moves back, and would leave the button that is being pressed.
    const InputState& input = Input::State();
    if (toPage || Input::Mouse(MouseButton::Left).held || input.pen.held || !input.touches.empty()) return true;
    Object* selected = Pointers::Get().Selected();
    return selected && (selected == &target->GetObject() || selected->IsBelow(GetObject()));
}

void WebKeyboardManager::OnKeyPressed(std::string_view key) {
    // The handler is copied, since the page may close the keyboard.
    if (KeyHandler page = toPage) return page(key);
    if (inputField) TypeInto(*inputField, key);
}

void WebKeyboardManager::TypeInto(InputField& field, std::string_view key) {
    if (key == "Backspace") return field.DeleteBackward();
    if (key == "Enter") {
        if (!field.Active()) field.Activate();
        return field.OnSubmit();
    }
    if (key != "ArrowLeft" && key != "ArrowRight") return field.Insert(key);
    Letters places(field.Text());
    size_t caret = key == "ArrowLeft" ? places.Previous(field.Caret()) : places.Next(field.Caret());
    field.SetSelection(caret, caret);
}

} // namespace lumora
