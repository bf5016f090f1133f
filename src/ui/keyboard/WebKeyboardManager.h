#pragma once

#include "ui/widgets/OnScreenKeyboard.h"
#include "ui/widgets/VRInputField.h"

namespace lumora {

class CalculatorManager;
class KeyboardPlace;
class LetterKeys;

/// The on-screen keyboard, with its calculator. It types into a field or a web page. Its keys are built when they are
/// first needed. Typed text is never logged.
class WebKeyboardManager : public Component, public OnScreenKeyboard, public Singleton<WebKeyboardManager> {
public:
    static void Build();
    void Awake() override;
    void LateUpdate() override;

    void ShowKeyboard(VRInputField& field, glm::vec3 anchor) override;
    void ShowKeyboardForWeb(Component& page, KeyHandler onKey) override;
    void HideKeyboard(const Component& whose) override;
    void HideAll() override;
    void ShowCalculator(VRInputField& field) override;

private:
    void BuildKeys();
    void Show(Component& newTarget, bool withLetters, bool withCalculator, std::optional<glm::vec3> anchor);
    void OnKeyPressed(std::string_view key);
    void TypeInto(InputField& field, std::string_view key);
    bool IsWanted() const;

    Ref<KeyboardPlace> place;
    Ref<LetterKeys> letters;
    Ref<CalculatorManager> calculator;
    /// The field or the page; only one of the two references to it is set.
    Ref<Component> target;
    Ref<VRInputField> inputField;
    KeyHandler toPage;
};

} // namespace lumora
