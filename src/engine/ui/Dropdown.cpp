/*
 * Keeps one chosen text out of several and shows it in a label, while an optional list offers a
 * row for each text. SetParts supplies the label, the list and the row builder, and until then
 * Open does nothing. Opening builds the rows anew and closing destroys them, so options may change
 * between openings without any row to update.
 */
#include "engine/ui/Dropdown.h"

#include "engine/pointers/Pointers.h"

namespace lumora {

namespace {
struct OpenList : Component, KeyList {};
} // namespace

void Dropdown::SetParts(Label& newLabel, Rectangle& newList,
                        std::function<Toggle&(Object& list, const std::string& text)> newMakeRow) {
    label = newLabel;
    list = newList;
    makeRow = std::move(newMakeRow);
    list->GetObject().Add<OpenList>();
    list->GetObject().SetActive(false);
    ShowText();
}

void Dropdown::SetOptions(std::vector<std::string> newOptions) {
    Close();
    options = std::move(newOptions);
    // Keeps the choice within the new options without raising onChanged: 4 becomes 2 when three
    // remain, and -1 when none do.
    index = std::min(index, int(options.size()) - 1);
    ShowText();
}

void Dropdown::SetIndex(int option, bool tell) {
    if (option < -1 || option >= int(options.size()) || option == index) return;
    index = option;
    ShowText();
    if (tell) onChanged(index);
}

void Dropdown::ShowText() {
    if (label) label->SetText(index < 0 ? std::string() : options[size_t(index)]);
}

void Dropdown::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && !event.second) OnSubmit();
}

void Dropdown::OnSubmit() {
    if (!CanInteract()) return;
    open ? Close() : Open();
}

void Dropdown::Update() {
    Selectable::Update();
    if (open && Input::Down(Key::Escape)) Close();
}

void Dropdown::OnDisable() {
    Selectable::OnDisable();
    Close();
}

void Dropdown::Open() {
    if (open || !list || !makeRow) return;
    open = true;
    Object& holder = list->GetObject();
    holder.SetActive(true);
    bool byKeys = Pointers::Get().Selected() == &GetObject();
    for (int option = 0; option < int(options.size()); option++) {
        Toggle& row = makeRow(holder, options[size_t(option)]);
        // Set before the listener is added and without telling, so that building the list picks
        // nothing.
        row.SetOn(option == index, false);
        row.onChanged.Add(*this, [this, option](bool) { Pick(option); });
        if (option == std::max(index, 0)) Pointers::Get().Select(&row.GetObject());
    }
    // After a click nothing is selected, but the first arrow key begins in the list.
    if (!byKeys) Pointers::Get().Select(nullptr);
    pressElsewhere = Pointers::Get().onPress.Add([this](const PointerEvent& event) {
        Object* met = event.hit.object.Get();
        // The dropdown itself counts as inside. If its press closed the list, the click that
        // follows would open it again.
        bool mine = met && (met->IsBelow(GetObject()) || met == &GetObject() || met->IsBelow(list->GetObject()));
        if (!mine) Close();
    });
}

void Dropdown::Pick(int option) {
    // Closed first, so that listeners of onChanged find the list shut and may set new options.
    Close();
    SetIndex(option);
}

void Dropdown::Close() {
    if (!std::exchange(open, false)) return;
    pressElsewhere.End();
    if (!list || !Pointers::Exists()) return; // the program is ending
    Object* selected = Pointers::Get().Selected();
    // Asked before the rows are destroyed, since afterwards the selection could no longer be
    // traced to the list.
    bool byKeys = selected && selected->IsBelow(list->GetObject());
    list->GetObject().DestroyChildren();
    list->GetObject().SetActive(false);
    if (byKeys) Pointers::Get().Select(&GetObject());
}

} // namespace lumora
