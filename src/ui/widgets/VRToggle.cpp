#include "ui/widgets/VRToggle.h"

#include "engine/base/Clock.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"
#include "ui/widgets/VRButton.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

static const bool vrToggleRepeatable = MethodTable::AddRepeatable<VRToggle>(
    "OnRemoteClicked", [](VRToggle& toggle, std::string_view checked) { toggle.OnRemoteClicked(checked); });

void VRToggle::OnPointerEnter(PointerEvent& event) {
    bool atRest = CurrentState() == State::Normal || CurrentState() == State::Selected;
    Toggle::OnPointerEnter(event);
    if (atRest) sounds.Hover();
    if (!loader || event.pointer != PointerId::Gaze || !CanInteract()) return;
    GazeControl::SetGazeObject(GetObject(), {}, loader.Get(), [self = Ref<VRToggle>(*this)] {
        if (self) self->Click();
    });
}

void VRToggle::OnPointerClick(PointerEvent& event) {
    if (event.button == MouseButton::Left && !event.second) Click();
}

void VRToggle::OnSubmit() { Click(); }

void VRToggle::Click() {
    if (!CanInteract()) return;
    auto before = std::exchange(lastAttempt, Time::Now());
    if (!before || Time::Now() - *before >= VRButton::clickMinInterval) Take(!IsOn(), true);
}

/// Unlike a click, this has no shortest pause: two messages may come in the same frame, and the last one has to count.
void VRToggle::OnRemoteClicked(std::string_view toggleChecked) {
    if (Interactable()) Take(toggleChecked == "True", false);
}

void VRToggle::Take(bool value, bool tell) {
    sounds.Click();
    if (isRadio) {
        value = true;
        for (Toggle* other : GetObject().Parent()->GetAllBelow<Toggle>())
            if (other != this) other->SetOn(false, false);
    }
    if (sendToRemote)
        GuidedSession::Get().SendClick("VRToggle", GetObject(), "VRToggle", "OnRemoteClicked",
                                       value ? "True" : "False");
    GazeControl::ResetTimer();
    SetOn(value, tell);
}

} // namespace lumora
