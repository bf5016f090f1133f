#include "ui/widgets/MeshButtonDefault.h"

#include "engine/base/Clock.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/InteractionRule.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

static const bool meshButtonDefaultRepeatable = MethodTable::AddRepeatable<MeshButtonDefault>(
    "OnClicked", [](MeshButtonDefault& button, std::string_view) { button.OnClicked(); });

void MeshButtonDefault::OnDisable() { hoverCount = 0; }

void MeshButtonDefault::OnPointerEnter(PointerEvent& event) {
    if (++hoverCount > 1 || !IsInteractionAllowed(GetObject())) return;
    if (clickOnFocus && GazeControl::timerActive) OnClicked();
    if (event.pointer != PointerId::Gaze) return;
    std::function<void()> click = [self = Ref<MeshButtonDefault>(*this)] {
        if (self && IsInteractionAllowed(self->GetObject())) self->OnClicked();
    };
    GazeControl::SetGazeObject(GetObject(), {}, loader.Get(), isInteractable && !clickOnFocus ? click : nullptr);
}

void MeshButtonDefault::OnPointerExit(PointerEvent&) { hoverCount = std::max(hoverCount - 1, 0); }

void MeshButtonDefault::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && IsInteractionAllowed(GetObject())) OnClicked();
}

void MeshButtonDefault::OnClicked() {
    if (!isInteractable) return;
    auto before = std::exchange(lastClick, Time::Now());
    if (before && Time::Now() - *before < clickMinInterval) return;
    GuidedSession::Get().SendClick("MeshButtonDefault", GetObject(), "MeshButtonDefault", "OnClicked");
    GuidedSession::Unsent unsent;
    if (GazeControl::gazeObject == &GetObject())
        keepGazeFocusOnClick ? GazeControl::ResetTimer() : GazeControl::ResetGaze();
    OnClick();
}

} // namespace lumora
