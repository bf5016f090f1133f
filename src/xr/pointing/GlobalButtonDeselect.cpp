#include "xr/pointing/GlobalButtonDeselect.h"

#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "engine/ui/Button.h"
#include "xr/devices/InputHelper.h"

#include <algorithm>

namespace lumora {

static void DeselectOnLift() {
    const InputState& input = Input::State();
    bool lifted = InputHelper::MouseLeftUp() || input.pen.up ||
                  std::ranges::count(input.touches, Touch::Phase::Ended, &Touch::phase) > 0;
    Object* selected = Pointers::Get().Selected();
    if (lifted && selected && selected->Get<Button>()) Pointers::Get().Select(nullptr);
}

// This step comes before the click, so that an object which the click selects stays selected.
void GlobalButtonDeselect::OnEnable() { step = World::Get().At(Stage::Pointers, DeselectOnLift, -1); }

} // namespace lumora
