#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// The ground and the keys, for both the letters and the calculator.
namespace KeyPanel {

inline constexpr glm::vec2 keySize{64, 56};
inline constexpr float gap = 8, inset = 16;

/// The size of a panel for this many keys across and down.
constexpr glm::vec2 SizeFor(float columns, float rows) {
    return {columns * (keySize.x + gap) - gap + 2 * inset + 8, rows * (keySize.y + gap) - gap + 2 * inset + 2};
}

/// Makes the panel. A press on it does not deselect the field that is typed into.
Rectangle& Create(std::string name, Rectangle& parent, glm::vec2 size);
/// A cell of a panel with `columns` columns; the row counts from the top.
struct Cell {
    float column, row, width, columns;
};
void Put(Rectangle& place, const Cell& cell);
/// Adds a key with a text or with an icon.
Look::ButtonParts AddKey(std::string name, Rectangle& panel, const Cell& cell, std::string_view words,
                         const char* icon = nullptr, Look::ButtonKind kind = Look::ButtonKind::Usual);

} // namespace KeyPanel
} // namespace lumora
