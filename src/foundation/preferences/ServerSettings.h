#pragma once

#include "engine/base/Event.h"
#include "engine/base/OrderedMap.h"

#include <string>
#include <string_view>

namespace lumora {

/// A small table by which the maker's server switches or redirects features without a new build. The last one that it
/// sent is kept; before the first, and when the server takes its own back, the edition's holds.
class ServerSettings {
public:
    using Table = OrderedMap<std::string>;

    /// Replaced as a whole: keep no reference into it.
    static inline Table Settings;
    /// Also when the new table is the same.
    static inline Event<const Table&> onSettingsParsed;

    /// Needs the preferences.
    static void LoadSettingsFromPrefs();
    /// {"Settings": {"key": "value"}}. An empty text goes back to the edition's table; a bad one changes nothing.
    static void ParseSettings(std::string_view json, bool save);
    /// The same, as a server at this address has sent it, and kept. Who could be anybody can't say where people log in.
    static void TakeSettings(std::string_view json, std::string_view server);

private:
    static void Replace(Table table, std::string_view json, bool save);
};

} // namespace lumora
