#pragma once

#include "ui/keyboard/KeyPanel.h"

namespace lumora {

/// The panel of letters and signs. It begins with the letters of the user's language; the globe leads through the
/// other alphabets.
class LetterKeys : public Component {
public:
    static constexpr glm::vec2 size = KeyPanel::SizeFor(10, 4);
    static LetterKeys& Create(Rectangle& parent);

    /// By its code, "de" or "de-AT"; English where it has no keys of its own.
    void SetLanguage(std::string_view code);
    /// Back to small letters, or to the digits.
    void Begin(bool withDigits);

    /// A text to type, or "Backspace", "Enter", "ArrowLeft", "ArrowRight".
    Event<std::string_view> onKey;

private:
    enum class Capitals { Off, Once, Locked };
    void AddCommands(Rectangle& panel);
    void ShowKeys();
    void ShowRow(int row, std::string_view letters, float columns);
    void Type(std::string text);
    void Shift();

    std::array<std::vector<Look::ButtonParts>, 3> rows;
    Look::ButtonParts shift, erase, signs;
    size_t alphabet = 0;
    Capitals capitals = Capitals::Off;
    bool showsSigns = false;
};

} // namespace lumora
