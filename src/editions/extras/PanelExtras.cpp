/*
 * Lets a title bar drag its panel, and gives a button its parts and words. A drag is measured in
 * the panel's parent, because the panel itself moves with the pointer.
 */
#include "editions/extras/PanelExtras.h"

#include "engine/ui/Graphic.h"
#include "engine/ui/PointerPlace.h"
#include "ui/look/Look.h"

namespace lumora {

std::optional<glm::vec2> DragTitleBar::PointerPlace(const PointerEvent& event) const {
    Object* around = dragContent ? dragContent->Parent() : nullptr;
    auto* room = around ? around->Get<Rectangle>() : nullptr;
    return room ? PlaceIn(*room, event) : std::nullopt;
}

void DragTitleBar::OnPotentialDrag(PointerEvent& event) {
    pressed = PointerPlace(event);
    if (auto* panel = pressed ? dragContent->Get<Rectangle>() : nullptr) panelPosition = panel->Position();
}

void DragTitleBar::OnDrag(PointerEvent& event) {
    auto place = PointerPlace(event);
    auto* panel = pressed && place ? dragContent->Get<Rectangle>() : nullptr;
    // Counted from the press, so small errors do not add up: a panel at 10, pressed at 50 and
    // dragged to 65, goes to 25.
    if (panel) panel->SetPosition(panelPosition + *place - *pressed);
}

void ButtonSetup::BuildParts() {
    // Existing children are kept, so a second call adds no second button.
    if (auto* place = Get<Rectangle>(); place && GetObject().Children().empty())
        Look::AddButton("Button", *place, buttonText);
}

void ButtonSetup::Update() {
    if (shownText == buttonText) return;
    shownText = buttonText;
    Object* made = GetObject().Child("Button");
    Object* text = (made ? *made : GetObject()).Child("Text");
    if (auto* label = text ? text->Get<Label>() : nullptr) Look::SetWords(*label, buttonText);
}

} // namespace lumora
