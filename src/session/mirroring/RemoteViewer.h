#pragma once

#include "engine/ui/Graphic.h"
#include "foundation/edition/SettingsClass.h"

#include <string>
#include <string_view>

namespace lumora {

/// Takes over this device's view while it is enabled: the view is dark and silent, and a text gives the reason. An
/// edition places it where something else leads the viewer for a while.
class RemoteViewer : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(Ref<Object>, remoteStatusText, {}, "the text that tells about it");

    void OnEnable() override { FreezeTime(); }
    /// Another tour that opens meanwhile is dark and silent too.
    void LateUpdate() override;
    void OnDisable() override { UnfreezeTime(); }
    void FreezeTime();
    void UnfreezeTime();
    static inline bool timeFrozen = false;

    /// The device's state in a single line: "SB|PC=...|ID=...|" and so on.
    static std::string CreateBaseString();
    /// Replaces a list of the menu: "Favorites", "Online", "Storage" or "Featured".
    static void ReceiveTourJSON(std::string_view menuName, std::string_view tourJSON);

private:
    void ShowStatus(std::string_view text) const;
    float volume = 1;
};

} // namespace lumora
