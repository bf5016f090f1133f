#pragma once

#include "engine/base/Event.h"
#include "engine/base/OrderedMap.h"

#include <array>
#include <functional>
#include <map>
#include <string>
#include <string_view>

namespace lumora {

/// The wishes of user, tour and shown panorama, by key. A key's first letter is its type: b, s, i or f. There are four
/// layers, "pano", "tour", "session" and "global"; a reader names the first layer to look into, and the others follow
/// in this order. The global layer is kept over runs. Main thread only.
class Preferences {
public:
    /// Called for every set of its key, in any layer, also to the same value. The listener gets the value as seen from
    /// its own layer.
    using PreferencesEvent =
        Event<const std::string& /*layer*/, const std::string& /*key*/, const std::string& /*value*/>;

    /// Applies defaults, the edition's values, stored ones, overrides, consent, and the device's settings file, in this
    /// order. Needs the edition and the storage folders.
    static void Init();

    // Reading. A key that is in no layer gives an empty text, false or 0, and a line in the log.
    static std::string GetString(std::string_view layer, std::string_view key);
    static bool GetBool(std::string_view layer, std::string_view key);
    static int GetInt(std::string_view layer, std::string_view key);
    static float GetFloat(std::string_view layer, std::string_view key);
    static std::string GetString(std::string_view key) { return GetString("global", key); }
    static bool GetBool(std::string_view key) { return GetBool("global", key); }
    static int GetInt(std::string_view key) { return GetInt("global", key); }
    static float GetFloat(std::string_view key) { return GetFloat("global", key); }
    /// Whether this layer itself has the key.
    static bool Has(std::string_view layer, std::string_view key);

    // Setting. Only the global layer can be saved.
    static void SetString(std::string_view layer, std::string_view key, std::string_view value, bool save = false);
    static void SetBool(std::string_view layer, std::string_view key, bool value, bool save = false);
    static void SetInt(std::string_view layer, std::string_view key, int value, bool save = false);
    static void SetFloat(std::string_view layer, std::string_view key, float value, bool save = false);
    /// Sets a value from its text, by the type of the key: "1" and "true" are true, a text that is no number is 0.
    static void SetValue(std::string_view layer, std::string_view key, std::string_view value, bool save = false);
    /// Removes a value without telling listeners.
    static void RemovePref(std::string_view layer, std::string_view key);

    // Listening. With `runNow` the listener is also called with the present value.
    static void RegisterEvent(std::string_view layer, std::string_view key, const Referable& owner,
                              PreferencesEvent::Listener listener, bool runNow = false);
    [[nodiscard]] static Subscription RegisterEvent(std::string_view layer, std::string_view key,
                                                    PreferencesEvent::Listener listener, bool runNow = false);

    /// Empties a layer. Listeners are told the values of the layers below, which are visible now. The global layer
    /// starts anew from the stored values.
    static void ResetPrefs(std::string_view layer);
    static void OnSessionStart();
    static void OnSessionEnd();

    /// The tour that the edition starts with on this kind of device.
    static std::string GetAutoStartAddress(std::string_view otherwise);
    /// The value in a form that may stand in the log: without passwords, also within an address.
    static std::string ForLog(std::string_view key, std::string_view value);

    /// Returns to the state at the program's start, without listeners. Stored values stay. For tests.
    static void Reset();

private:
    using Layer = OrderedMap<std::string>;

    static Layer* FindLayer(std::string_view name);
    static void SetDefaults();
    static void LoadGlobalSettings();
    static void RestoreConsent();
    /// Overrides for this run only, from the settings folder.
    static void LoadSettingsFile();
    static void ParseSettings(std::string_view xml);
    static void Put(std::string_view layer, std::string_view key, std::string value);
    static void TellChange(std::string_view layer, std::string_view key, const std::string& value);

    static inline std::array<Layer, 4> layers;
    static inline std::map<std::string, PreferencesEvent, std::less<>> events;
    static inline Subscription panoramaReset;
};

} // namespace lumora
