/*
 * Keeps the register of hotspot modes and finds the mode for a tour record or a bare link. Each
 * mode enters itself when constructed; both lookups then search that register and fall back to a
 * fixed mode, so they always give one.
 */
#include "hotspots/HotspotModes.h"

#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/VideoAddresses.h"

namespace lumora {

namespace {

/// Rows register before `main`: the list must exist before the first one does.
std::vector<const HotspotMode*>& Modes() {
    static std::vector<const HotspotMode*> modes;
    return modes;
}

} // namespace

// The register keeps the address, so a mode must live as long as lookups are made.
HotspotMode::HotspotMode(HotspotModeRow row) : HotspotModeRow(std::move(row)) { Modes().push_back(this); }

const HotspotMode* HotspotMode::Of(const Record& hotspot) {
    const std::string& name = hotspot["x_mode"];
    // Only the beginning counts here: "question2" is a question too, while other names must match
    // exactly.
    if (name.starts_with(HotspotModes::question.name)) return &HotspotModes::question;
    auto found = std::ranges::find(All(), name, &HotspotMode::name);
    return found == All().end() ? &HotspotModes::none : *found;
}

const HotspotMode& HotspotMode::ForLink(std::string_view url) {
    // The order decides: a command stays one even if it contains braces or ends like a file, and
    // braces outrank an ending.
    if (StartsWithIgnoringCase(url, "cmd:")) return HotspotModes::command;
    std::string kind = GetFileType(url);
    if (url.find('{') != url.npos) return HotspotModes::node;
    if (kind == "xml") return HotspotModes::tour;
    for (auto* mode : All())
        if (FileKinds::Is(mode->files, kind)) return *mode;
    return IsVideoService(url) ? HotspotModes::video : HotspotModes::url;
}

const std::vector<const HotspotMode*>& HotspotMode::All() { return Modes(); }

} // namespace lumora
