#pragma once

#include "streaming/station/VelaHeadsetDiscovery.h"
#include "ui/look/Look.h"

namespace lumora {

/// A headset's row in the list: its name and its state for this station. A click watches it.
class VelaCustomHeadsetButton : public Component {
public:
    static VelaCustomHeadsetButton& Create(Rectangle& list, VelaHeadsetDiscovery& discovery, std::string headset);

    const std::string& Headset() const { return uniqueId; }
    void UpdateDisplay();
    Event<> onClick, onEdit;

private:
    std::string StateOf(const VelaCustomHeadsetInfo& headset) const;

    Ref<VelaHeadsetDiscovery> discovery;
    std::string uniqueId;
    Look::ButtonParts row;
    Ref<Plate> sign;
    Ref<Label> userNameText, deviceSerialText;
};

} // namespace lumora
