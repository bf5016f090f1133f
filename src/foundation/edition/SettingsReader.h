#pragma once

#include "engine/base/Json.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "foundation/edition/EnumNames.h"

#include <nlohmann/json.hpp>

#include <concepts>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

class SettingsClass;

/// Values by settings class and field.
struct SettingsSource {
    /// The start of messages about this source: a file's path.
    std::string name;
    Json values = Json::object();
    /// The text from which the values were read, to find the line of a mistake.
    std::string text;
    /// Whether only its owner can read the source, so that it may hold keys and tokens.
    bool secret = false;
    /// Whether whoever has written it sees at once what is wrong.
    bool typed = false;
};

/// Makes settings classes from what their sources say, and notes every mistake in these by name and line.
class SettingsReader {
public:
    /// A later source wins.
    explicit SettingsReader(std::vector<SettingsSource> sources) : sources(std::move(sources)) {}

    /// The values stand under the name of the class; what no source names keeps its default.
    template <std::derived_from<SettingsClass> T> T Read() {
        std::string name(detail::ClassName<T>());
        return Make<T>(name, FindClass(name));
    }
    /// All mistakes so far. Classes in the sources that nobody has read are mistakes too, so ask last.
    std::vector<std::string> Mistakes();
    /// Whether the program must not start with what was read. It can do without most settings that it does not
    /// understand, but not without those for privacy or in a file of secrets; and whoever types one wants just that.
    bool HasGraveMistake() const { return hasGraveMistake; }
    /// Every field that was read, a line each: name, default, meaning.
    const std::string& List() const { return list; }

    /// On while the scene stands: a field that holds an object then finds it by its path. Before that such fields stay
    /// empty.
    bool findsObjects = false;

    // Called for each field while its class is made.
    template <class T> void Take(const char* name, T& value, const char* meaning) {
        std::string shown = Show(value);
        NoteField(name, shown, meaning);
        if (sources.empty()) ListFieldsOf(name, value);
        for (Level level : std::vector(place.levels)) // making a class within a class changes `place`
            if (const Json* found = FindValue(level, name, false); found && !ReadValue(*found, value, level, name))
                NoteMistake(*level.source, name, "takes a value like " + shown);
    }
    /// Reads a class that the caller makes itself: `make` is called for each source that names the class, and reads its
    /// fields.
    void TakeClass(const std::string& name, const char* meaning, const std::function<void()>& make);
    /// The environment variable LUMORA_ with the name in capitals wins over every file.
    std::string TakeSecret(const char* name, const char* meaning);

private:
    /// The part of a source that describes a class.
    struct Level {
        const SettingsSource* source;
        const Json* object;
    };
    /// The class that is being made.
    struct Place {
        std::string path;
        std::vector<Level> levels;
        std::vector<std::string> fields;
    };

    std::vector<Level> FindClass(const std::string& name);
    const Json* FindValue(const Level& level, const char* name, bool secret);
    void NoteField(const char* name, const std::string& value, const char* meaning);
    void NoteUnknownFields();
    void NoteMistake(const SettingsSource& source, std::string_view field, std::string_view problem);

    template <class T> T Make(std::string path, std::vector<Level> levels) {
        Place outer = std::exchange(place, {std::move(path), std::move(levels), {}});
        T made(*this);
        made.settingsReader = nullptr;
        NoteUnknownFields();
        place = std::move(outer);
        return made;
    }

    // Numbers and switches may also be given as texts, as on a command line.
    static bool ReadValue(const Json& from, bool& value);
    static bool ReadValue(const Json& from, int& value);
    static bool ReadValue(const Json& from, float& value);
    static bool ReadValue(const Json& from, std::string& value);
    static bool ReadValue(const Json& from, glm::vec2& value);
    static bool ReadValue(const Json& from, glm::vec3& value);
    bool ReadValue(const Json& from, Ref<Object>& value) const;
    /// "#RRGGBB", with two more digits for the opacity, or four numbers.
    static bool ReadValue(const Json& from, Colour& value);
    template <class E>
    requires std::is_enum_v<E>
    static bool ReadValue(const Json& from, E& value) {
        auto member = from.is_string() ? FromName<E>(from.get_ref<const std::string&>()) : std::nullopt;
        if (member) value = *member;
        return member.has_value();
    }
    template <class T> bool ReadValue(const Json& from, T& value, const Level&, const std::string&) {
        return ReadValue(from, value);
    }
    template <std::derived_from<SettingsClass> T>
    bool ReadValue(const Json& from, T& value, const Level& level, const std::string& name) {
        if (!from.is_object()) return false;
        value = Make<T>(place.path + "." + name, {{level.source, &from}});
        return true;
    }
    template <class T>
    bool ReadValue(const Json& from, std::vector<T>& value, const Level& level, const std::string& name) {
        if (!from.is_array()) return false;
        std::vector<T> items(from.size());
        for (size_t i = 0; i < items.size(); i++)
            if (!ReadValue(from[i], items[i], level, name + "[" + std::to_string(i) + "]")) return false;
        value = std::move(items);
        return true;
    }

    // Adds the fields of classes within classes to the list.
    template <class T> void ListFieldsOf(const std::string&, const T&) {}
    template <std::derived_from<SettingsClass> T> void ListFieldsOf(const std::string& name, const T&) {
        Make<T>(place.path + "." + name, {});
    }
    template <std::derived_from<SettingsClass> T> void ListFieldsOf(const std::string& name, const std::vector<T>&) {
        Make<T>(place.path + "." + name + "[]", {});
    }

    static std::string Show(bool value);
    static std::string Show(int value);
    static std::string Show(float value);
    static std::string Show(const std::string& value);
    static std::string Show(glm::vec2 value);
    static std::string Show(glm::vec3 value);
    static std::string Show(const Ref<Object>&) { return "\"Path/Of/An/Object\""; }
    static std::string Show(const Colour& value);
    static std::string Show(const SettingsClass&) { return "{...}"; }
    template <class E>
    requires std::is_enum_v<E>
    static std::string Show(E value) { return Show(std::string(NameOf(value))); }
    template <class T> static std::string Show(const std::vector<T>& value) {
        std::string text;
        for (auto& item : value) text += (text.empty() ? "" : ", ") + Show(item);
        return "[" + text + "]";
    }

    std::vector<SettingsSource> sources;
    Place place;
    std::vector<std::string> classes, mistakes;
    bool hasGraveMistake = false;
    std::string list;
};

} // namespace lumora
