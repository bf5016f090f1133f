#include "hotspots/HotspotModes.h"

namespace lumora {

namespace {

/// Rows register before `main`: the list must exist before the first one does.
std::vector<const HotspotMode*>& Modes() {
    static std::vector<const HotspotMode*> modes;
    return modes;
}

} // namespace

HotspotMode::HotspotMode(HotspotModeRow row) : HotspotModeRow(std::move(row)) { Modes().push_back(this); }

const HotspotMode* HotspotMode::Of(const Record& hotspot) {
    const std::string& name = hotspot["x_mode"];
    if (name.starts_with(HotspotModes::question.name)) return &HotspotModes::question;
    auto found = std::ranges::find(All(), name, &HotspotMode::name);
    return found == All().end() ? &HotspotModes::none : *found;
}

const std::vector<const HotspotMode*>& HotspotMode::All() { return Modes(); }

} // namespace lumora
