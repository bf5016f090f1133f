#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// The ground and the keys that the letters and the calculator have alike.
namespace KeyPanel {

inline constexpr glm::vec2 keySize{64, 56};
inline constexpr float gap = 8, inset = 16;

/// With room for so many keys across and down.
constexpr glm::vec2 SizeFor(float columns, float rows) {
    return {columns * (keySize.x + gap) - gap + 2 * inset + 8, rows * (keySize.y + gap) - gap + 2 * inset + 2};
}

/// A press on it leaves the field that is typed into selected.
Rectangle& Create(std::string name, Rectangle& parent, glm::vec2 size);
/// A cell of a panel that is so many columns wide; the row counts from the top.
struct Cell {
    float column, row, width, columns;
};
void Put(Rectangle& place, const Cell& cell);
/// With words or with an icon.
Look::ButtonParts AddKey(std::string name, Rectangle& panel, const Cell& cell, std::string_view words,
                         const char* icon = nullptr, Look::ButtonKind kind = Look::ButtonKind::Usual);

} // namespace KeyPanel
} // namespace lumora
