#pragma once

#include "ui/keyboard/KeyPanel.h"

namespace lumora {

/// The panel of letters and signs. It begins with the letters of the user's language; the globe leads through the
/// other alphabets.
class LetterKeys : public Component {
public:
    static constexpr glm::vec2 size = KeyPanel::SizeFor(10, 4);
    static LetterKeys& Create(Rectangle& parent);

    /// Takes a code such as "de" or "de-AT". A language without keys of its own gets the English ones.
    void SetLanguage(std::string_view code);
    /// Returns to small letters, or to the digits.
    void Begin(bool withDigits);

    /// Gets a text to type, or "Backspace", "Enter", "ArrowLeft", "ArrowRight".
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
