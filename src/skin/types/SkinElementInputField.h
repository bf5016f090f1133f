#pragma once

#include "skin/elements/SkinElementSubComponent.h"
#include "ui/widgets/VRInputField.h"

namespace lumora {

/// A text with the class "inputfield". What is typed into it goes to a variable at once: to one of the skin, or, in a
/// hotspot, to one of that hotspot.
class SkinElementInputField : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override { Refresh(); }
    void OnContextChanged() override { Refresh(); }

    /// What is typed as a question's answer on a device that leads this one.
    void RepeatAnswer(std::string_view typed);

    /// For the quiz.
    VRInputField* GetInputField() const { return inputField.Get(); }

private:
    void Build();
    /// What is typed answers its hotspot's question.
    bool IsAnswer() const;
    std::string Evaluate(const std::string& source) const;
    /// Shows the placeholder, and what the variable holds.
    void Refresh();
    void Write(const std::string& typed);
    void SetVariable(const std::string& typed);

    Ref<VRInputField> inputField;
    Ref<Label> placeholderText;
    std::string varName, rawPrefill, rawPlaceholder;
    /// Its variable is the hotspot's. One that only stands in for hotspots keeps its own, whichever is pointed at.
    bool inHotspot = false;
    /// Its variable changes by what is typed.
    bool writing = false;
};

} // namespace lumora
