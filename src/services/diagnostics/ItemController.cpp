/*
 * Builds a row of the element list and keeps it up to date. Create makes a button, adds the
 * component to the button's own object and ties its press to ToggleShow. From then on Update reads
 * the element's state in each frame, so the tick also follows changes that scripts make.
 */
#include "services/diagnostics/ItemController.h"

#include "scripts/VRScript.h"

namespace lumora {

static const char* IconOf(const ElementControl& element) {
    // Looks for the sign anywhere in the skin's id, and comes before the table: a question gets
    // its icon whatever its type is.
    auto isQuestion = [&](const char* sign) { return element.elementSkinId.find(sign) != std::string::npos; };
    if (isQuestion("question_mc") || isQuestion("question_locate")) return Look::Icon::text;
    static constexpr std::pair<std::string_view, const char*> icons[] = {
        {"Hotspot", Look::Icon::lookHere}, {"Polygon", Look::Icon::capitals}, {"Image", Look::Icon::picture},
        {"Video", Look::Icon::play},       {"Audio", Look::Icon::sound},      {"Flare", Look::Icon::command},
        {"Web", Look::Icon::webPage}};
    for (auto& [type, icon] : icons)
        if (element.elementType == type) return icon;
    // Types that the table does not hold get this neutral icon.
    return Look::Icon::grip;
}

// The order of choice is id, then skin id, then the name of the scene object.
std::string ItemController::NameOfElement(const ElementControl& element) {
    if (!element.elementId.empty()) return element.elementId;
    return element.elementSkinId.empty() ? element.GetObject().Name() : element.elementSkinId;
}

ItemController& ItemController::Create(Rectangle& list, ElementControl& element) {
    std::string name = NameOfElement(element);
    auto parts = Look::AddButton(name, list, name, IconOf(element), Look::ButtonKind::Quiet);
    parts.label->SetStyle(Look::Plain(parts.label->Style()));
    Look::TakeRest(parts.label->Place());
    auto& row = parts.place->GetObject().Add<ItemController>();
    row.element = element;
    row.script =
        Look::AddText("Script", *parts.place, " ", Look::OneLine(Look::Plain(Look::small)), Look::mist, AlignX::Right);
    row.visibleCheckmark = Look::AddIcon("Visible", *parts.place, Look::Icon::tick, 20);
    parts.button->AddColours(*row.visibleCheckmark, *parts.button->ColoursOf(*parts.icon));
    // A sound has nothing to show or hide.
    parts.button->SetInteractable(element.elementType != "Audio");
    parts.button->onToggle.Add(row, [&row] { row.ToggleShow(); });
    return row;
}

void ItemController::Update() {
    // The row may outlast its element; it then keeps what it showed last.
    if (!element) return;
    visibleCheckmark->SetText(element->Hidden() ? "" : Look::Icon::tick);
    auto running = VRScript::Running(element.Get());
    // If several scripts run for the element, the row tells the last in the list.
    std::string text = running.empty() ? "" : running.back().currentCommand + " " + running.back().status;
    if (script->Text() != text) script->SetText(text);
}

void ItemController::ToggleShow() {
    if (element) element->ToggleShow();
}

} // namespace lumora
