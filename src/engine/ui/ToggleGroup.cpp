#include "engine/ui/ToggleGroup.h"

namespace lumora {

Toggle* ToggleGroup::Current() const {
    auto chosen = std::ranges::find_if(members, [](auto& member) { return member && member->IsOn(); });
    return chosen == members.end() ? nullptr : chosen->Get();
}

void ToggleGroup::SwitchOffOthers(const Toggle& chosen, bool tell) {
    std::erase_if(members, [](auto& member) { return !member; });
    for (auto& member : std::vector(members))
        if (member && !(member == &chosen)) member->SetOn(false, tell);
}

} // namespace lumora
