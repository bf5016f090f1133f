#include "engine/ui/Toggle.h"

#include "engine/ui/ToggleGroup.h"

namespace lumora {

void Toggle::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && !event.second) Flip();
}

void Toggle::OnSubmit() { Flip(); }

void Toggle::Flip() {
    bool isLastOne = on && group && !group->allowNone;
    if (CanInteract() && !isLastOne) SetOn(!on);
}

void Toggle::SetOn(bool value, bool tell) {
    if (on == value) return;
    on = value;
    SetChosen(on);
    if (mark) mark->SetActive(on);
    if (on && group) group->SwitchOffOthers(*this, tell);
    if (tell) onChanged(on);
}

void Toggle::SetGroup(ToggleGroup* newGroup) {
    if (group) std::erase(group->members, this);
    group = newGroup;
    if (!group) return;
    group->members.push_back(this);
    if (on) group->SwitchOffOthers(*this, true);
}

void Toggle::SetMark(Object* newMark) {
    mark = newMark;
    if (mark) mark->SetActive(on);
}

} // namespace lumora
