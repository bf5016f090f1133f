#include "ui/keyboard/KeyPanel.h"

namespace lumora::KeyPanel {

namespace {
struct KeyGround : Component, SelectionKeeper {};
} // namespace

Rectangle& Create(std::string name, Rectangle& parent, glm::vec2 size) {
    Rectangle& panel = Rectangle::Create(std::move(name), parent, size);
    Look::AddPanel(panel);
    panel.GetObject().Add<KeyGround>();
    return panel;
}

void Put(Rectangle& place, const Cell& cell) {
    constexpr float edge = inset + 1;
    float step = (place.GetObject().Parent()->Get<Rectangle>()->Size().x - 2 * edge + gap) / cell.columns;
    place.Pin({0, 1}, {edge + cell.column * step, -edge - cell.row * (keySize.y + gap)},
              {cell.width * step - gap, keySize.y});
}

Look::ButtonParts AddKey(std::string name, Rectangle& panel, const Cell& cell, std::string_view words, const char* icon,
                         Look::ButtonKind kind) {
    Look::ButtonParts key = Look::AddButton(std::move(name), panel, words, icon, kind);
    key.place->Get<FitContent>()->width = false;
    key.place->Get<LineLayout>()->padding = glm::vec4(0);
    Put(*key.place, cell);
    key.button->isKey = true;
    if (key.label) key.label->SetStyle({.size = 24, .weight = FontWeight::Medium, .lineHeight = 32, .tags = false});
    return key;
}

} // namespace lumora::KeyPanel
