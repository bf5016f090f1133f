#pragma once

#include "engine/ui/InputField.h"

namespace lumora {

/// What the buttons beside a field do, for those who have no keyboard.
class PasteToInputfield : public Component {
public:
    explicit PasteToInputfield(InputField& field) : destinationInputField(field) {}

    /// In place of all that the field holds.
    void PasteFromClipboard() { Fill(Input::Source().Clipboard()); }
    void ClearInputField() { Fill({}); }

private:
    void Fill(std::string_view text) {
        if (destinationInputField) destinationInputField->SetText(text);
    }
    Ref<InputField> destinationInputField;
};

} // namespace lumora
