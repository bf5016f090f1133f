#include "editions/extras/PanelExtras.h"

#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/PointerPlace.h"
#include "library/MainMenu.h"

namespace lumora {

static const bool aboutMethods[] = {
    MethodTable::Add<AboutHandler>("ClickDropdown", [](AboutHandler& about, auto) { about.ClickDropdown(); }),
    MethodTable::Add<AboutHandler>("CloseAbout", [](AboutHandler& about, auto) { about.CloseAbout(); }),
    MethodTable::Add<AboutHandler>("ShowAbout", [](AboutHandler& about, std::string_view number) {
        about.ShowAbout(ReadInteger(number).value_or(1));
    })};

static void SetShown(const Ref<Object>& object, bool on) {
    if (object) object->SetActive(on);
}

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
    if (panel) panel->SetPosition(panelPosition + *place - *pressed);
}

void ButtonSetup::Update() {
    Object* text = GetObject().Child("Text");
    if (auto* label = text ? text->Get<Label>() : nullptr) label->SetText(buttonText);
}

void AboutHandler::Start() {
    ShowDropdown();
    ShowPanel(false);
    for (auto& page : infoImages) SetShown(page, true);
    dropdownActive = false;
}

void AboutHandler::ShowPanel(bool on) { SetShown(dropdownPanel, on); }

void AboutHandler::ClickDropdown() {
    if (dropdownActive) return CloseAbout();
    ShowDropdown();
    if (auto* menu = MainMenu::Instance()) menu->ResetMenu();
}

void AboutHandler::ShowDropdown() {
    SetShown(dropdownMenu, true);
    ShowPanel(true);
    for (auto& button : buttons) SetShown(button, true);
    dropdownActive = true;
}

void AboutHandler::HideDropdown() {
    SetShown(dropdownMenu, false);
    dropdownActive = false;
}

void AboutHandler::HideInfo() {
    for (auto& page : infoImages) SetShown(page, false);
}

void AboutHandler::ShowAbout(int number) {
    HideDropdown();
    HideInfo();
    if (number >= 1 && number <= int(infoImages.size())) SetShown(infoImages[size_t(number - 1)], true);
}

void AboutHandler::CloseAbout() {
    HideInfo();
    HideDropdown();
    if (auto* menu = MainMenu::Instance()) menu->GetStorage();
}

} // namespace lumora
