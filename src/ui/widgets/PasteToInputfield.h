#pragma once

#include "engine/ui/InputField.h"

namespace lumora {

/// The functions of the buttons beside a field, for users without a keyboard.
class PasteToInputfield : public Component {
public:
    explicit PasteToInputfield(InputField& field) : destinationInputField(field) {}

    /// Replaces the whole content of the field.
    void PasteFromClipboard() { Fill(Input::Source().Clipboard()); }

private:
    void Fill(std::string_view text) {
        if (destinationInputField) destinationInputField->SetText(text);
    }
    Ref<InputField> destinationInputField;
};

} // namespace lumora
