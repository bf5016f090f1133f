#pragma once

#include "engine/ui/Toggle.h"

#include <vector>

namespace lumora {

/// Toggles of which at most one is on.
class ToggleGroup : public Component {
public:
    /// Whether a user may switch the last one off; code always may.
    bool allowNone = false;
    Toggle* Current() const;

private:
    friend class Toggle;
    void SwitchOffOthers(const Toggle& chosen, bool tell);
    std::vector<Ref<Toggle>> members;
};

} // namespace lumora
