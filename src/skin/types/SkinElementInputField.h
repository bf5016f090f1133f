#pragma once

#include "skin/elements/SkinElementSubComponent.h"
#include "ui/widgets/VRInputField.h"

namespace lumora {

/// A text with the class "inputfield". Typed text is written to a variable at once: to one of the skin or, in a
/// hotspot, to one of that hotspot.
class SkinElementInputField : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override { Refresh(); }
    void OnContextChanged() override { Refresh(); }

    /// Repeats an answer that is typed on a device which leads this one.
    void RepeatAnswer(std::string_view typed);

    /// For the quiz.
    VRInputField* GetInputField() const { return inputField.Get(); }

private:
    void Build();
    void OpenKeyboard();
    /// Whether typed text answers the question of the element's hotspot.
    bool IsAnswer() const;
    std::string Prefill() const;
    void ShowPlaceholder();
    /// Shows the placeholder, and the value of the variable.
    void Refresh();
    void Write(const std::string& typed);
    void SetVariable(const std::string& typed);

    Ref<VRInputField> inputField;
    Ref<Label> placeholderText;
    std::string varName, rawPrefill, rawPlaceholder;
    /// The variable belongs to the hotspot. A field in a proxy keeps its own variable, whichever hotspot is pointed at.
    bool inHotspot = false;
    /// On while typed text is being written to the variable.
    bool writing = false;
};

} // namespace lumora
