#pragma once

#include "engine/ui/InputField.h"
#include "ui/look/ButtonSounds.h"

#include <string>

namespace lumora {

/// A field for every kind of pointer. When typing ends, its text goes to a preference and a variable of the tour, where
/// it names them. The other devices of a guided session see it being typed, unless it is a preference or a password.
class VRInputField : public InputField, public PointerClick {
public:
    void Awake() override;
    void OnEnable() override;
    void Start() override { Load(); }
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;

    /// How another device repeats typing: nothing is stored or told.
    void SetInputFieldValue(std::string_view value);
    /// Both begin typing.
    void Clear() { Exchange({}); }
    void PasteFromClipboard();
    glm::vec3 GetWorldAnchorForKeyboard() const;

    /// A global one.
    std::string preferenceName;
    /// What is stored does not show.
    bool startWithEmptyPreferenceValue = false;
    std::string customVariableName;
    /// Also a variable that is read-only.
    bool customVariableOverride = false;

    /// Off: other devices do not see it being typed, and no keyboard is asked for.
    bool shared = true, asksForKeyboard = true;
    bool useKeyboard = true, useCalculator = false;
    /// Where the keyboard stands: x and y on this object, or on the field without one; z in metres towards the viewer.
    Ref<Object> anchorForKeyboardTransform;
    glm::vec3 anchorForKeyboard{0};
    ButtonSounds sounds;

private:
    bool IsShared() const { return shared && preferenceName.empty() && GetContent() != Content::Password; }
    void Load();
    void Exchange(std::string_view newText);
    void AskForKeyboard();
    void SendToRemote() const;
    void Commit();

    /// What was last loaded or stored.
    std::string setValue;
};

} // namespace lumora
