#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

class HotspotVR;

/// The part of a hotspot that is pointed at and pressed, by pointers or keys. However many pointers there are, the
/// hotspot above hears of one enter and one leave.
class HotspotMouseHandler : public Selectable, public PointerClick {
public:
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;
    void OnSubmit() override;

    /// Called for a click of this device's user: the click does nothing while a guide holds the device.
    void OnClicked();

private:
    HotspotVR& Hotspot() const;
    void Enter(int pointer);
    void Leave(int pointer);
    std::vector<int> pointers;
};

} // namespace lumora
