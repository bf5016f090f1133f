#pragma once

#include "engine/base/Event.h"
#include "engine/base/OrderedMap.h"
#include "foundation/preferences/Preference.h"

#include <string>
#include <string_view>

namespace lumora {

/// A small table by which the maker's server switches or redirects features without a new build. The last table that it
/// sent is kept. The edition's own table is used before the first one comes, and when the server withdraws its own.
class ServerSettings {
public:
    using Table = OrderedMap<std::string>;

    /// The table is replaced as a whole: keep no reference into it.
    static inline Table Settings;
    /// Raised also when the new table is the same.
    static inline Event<const Table&> onSettingsParsed;

    /// What a server has said holds while the edition names that server. Call this before the stored values are read.
    static void ForgetOtherServers();
    /// Needs the preferences.
    static void LoadSettingsFromPrefs();
    /// Reads {"Settings": {"key": "value"}}. An empty text returns to the edition's table; an invalid one changes
    /// nothing.
    static void ParseSettings(std::string_view json, bool save);
    /// Takes and keeps the settings that a server at this address has sent. The address at which users log in is taken
    /// only over a safe connection: otherwise anybody could have sent it.
    static void TakeSettings(std::string_view json, std::string_view server);
    /// Sets a preference for which a server can name a value. When it names none any more, its last one is taken back;
    /// what the user has chosen since stays.
    static void Decide(UserChoice<std::string>& preference, const std::string& value);

private:
    /// Whether the stored value comes from a server.
    static bool HasDecided(const AnyPreference& preference);
    static void Replace(Table table, std::string_view json, bool save);
};

} // namespace lumora
