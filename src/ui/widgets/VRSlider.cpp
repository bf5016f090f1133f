#include "ui/widgets/VRSlider.h"

#include "engine/ui/PointerPlace.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

void VRSlider::OnPointerMove(PointerEvent& event) {
    constexpr float steady = 0.1f;
    Slider::OnPointerMove(event);
    auto fraction = event.pointer == PointerId::Gaze ? FractionIn(*Get<Rectangle>(), event) : std::nullopt;
    if (!fraction || !CanInteract()) return;
    lookedAt = fraction->x;
    if (restsAt && std::abs(*restsAt - lookedAt) < steady) return;
    restsAt = lookedAt;
    GazeControl::SetGazeObject(GetObject(), {}, nullptr, [self = Ref<VRSlider>(*this)] {
        if (self && self->CanInteract()) self->SetValue(glm::mix(self->Lowest(), self->Highest(), self->lookedAt));
    });
}

void VRSlider::OnPointerExit(PointerEvent& event) {
    Slider::OnPointerExit(event);
    if (event.pointer != PointerId::Gaze) return;
    restsAt.reset();
    if (GazeControl::gazeObject == &GetObject()) GazeControl::ResetGaze();
}

} // namespace lumora
