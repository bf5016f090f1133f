#pragma once

#include "engine/ui/InputField.h"
#include "foundation/preferences/Preference.h"
#include "ui/look/ButtonSounds.h"
#include "ui/widgets/Calculator.h"

#include <string>

namespace lumora {

/// A field for every kind of pointer. When typing ends, its text is written to a preference and a variable of the tour,
/// if those are set. The other devices of a guided session see the text being typed, unless it is a preference or a
/// password.
class VRInputField : public InputField, public PointerClick {
public:
    void Awake() override;
    void OnEnable() override;
    void Start() override { Load(); }
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    /// A sum is only worked out at first.
    void OnSubmit() override;
    /// A sum becomes its result.
    void WorkOut();

    /// Called for typing that another device repeats: nothing is stored, and no event is raised.
    void SetInputFieldValue(std::string_view value);
    /// Clear and PasteFromClipboard also begin typing.
    void Clear() { Exchange({}); }
    void PasteFromClipboard();
    /// Begins typing with the device's keyboard, if no message is in front. A calculator comes at once where there is
    /// room for it, the on-screen keyboard when the field is pressed.
    void AwaitKeys();
    static bool IsThereAKeyboard();
    glm::vec3 GetWorldAnchorForKeyboard() const;

    /// The preference that the field shows and sets, if any.
    AnyPreference* preference = nullptr;
    /// On: the stored value is not shown.
    bool startWithEmptyPreferenceValue = false;
    std::string customVariableName;
    /// On: also writes a variable that is read-only.
    bool customVariableOverride = false;

    /// `shared`: other devices see the text being typed. `asksForKeyboard`: the on-screen keyboard opens.
    bool shared = true, asksForKeyboard = true;
    bool useKeyboard = true, useCalculator = false;
    /// Has the sum that stands in the field.
    Calculator calculator;
    /// Opens the keyboard in a way of its own.
    std::function<void()> openKeyboard;
    /// On: in a headset the calculator stands at the left, since there is something else at the right.
    bool calculatorAtLeft = false;
    /// The keyboard's place: x and y on this object, or on the field without one; z in metres towards the viewer.
    Ref<Object> anchorForKeyboardTransform;
    glm::vec3 anchorForKeyboard{0};
    ButtonSounds sounds;

private:
    bool IsShared() const { return shared && !preference && GetContent() != Content::Password; }
    void Load();
    void Exchange(std::string_view newText);
    void AskForKeyboard(bool fromRealDevices);
    void SendToRemote() const;
    void Commit();

    /// The text that was last loaded or stored.
    std::string setValue;
};

} // namespace lumora
