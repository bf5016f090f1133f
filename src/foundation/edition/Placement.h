#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <concepts>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace lumora {

/// An object on which the edition puts components. They are written under the names of their classes, with their
/// fields: `{"at": "Menu/Logo", "RotationAnimation": {"speed": 30}}`
class PlacedObject : public SettingsClass {
public:
    PlacedObject() = default;
    explicit PlacedObject(SettingsReader& reader);

    SETTING(std::string, at, "", "the object's path in the scene; where there is none, it is made");
    SETTING(glm::vec3, position, glm::vec3(0), "of one that is made, in its parent; metres, on a canvas pixels");
    SETTING(glm::vec3, rotation, glm::vec3(0), "degrees");
    SETTING(glm::vec2, size, glm::vec2(100), "of one that is made on a canvas");
    SETTING(glm::vec3, scale, glm::vec3(1), "along its own axes");

private:
    Object* FindOrMake() const;
};

/// The components that the edition adds to the scene, and the table of those that it may name.
class Placement : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::vector<PlacedObject>, objects, {}, "in their order: one can name those before it");

    /// Adds a row to the table, before the edition is loaded. A component with fields is a SettingsClass too. One with
    /// a method BuildParts has its parts at once, even on a hidden object: what is placed after it may name them.
    template <std::derived_from<Component> T> static void Add(const char* meaning) {
        AddRow(std::string(detail::ClassName<T>()), meaning, [](SettingsReader& reader, Object* object) {
            if constexpr (std::derived_from<T, SettingsClass>) {
                if (!object) {
                    T onlyRead(reader);
                    return;
                }
                T& placed = object->Add<T>(reader);
                if constexpr (requires { placed.BuildParts(); }) placed.BuildParts();
            } else if (object) {
                object->Add<T>();
            }
        });
    }

    /// Keeps what the editions place until the scene is built: first what the last one is based on, then its own. A
    /// component that two of them put onto the same object is one, and the later edition's fields win.
    static void Keep(const std::vector<SettingsSource>& editions);
    /// Call this once the scene is built. The log names objects that don't exist.
    static void PlaceAll();

private:
    friend class PlacedObject;
    /// Without an object, the fields are only checked.
    using Maker = std::function<void(SettingsReader&, Object*)>;
    struct Row {
        const char* meaning;
        Maker make;
    };
    static void AddRow(std::string name, const char* meaning, Maker make);
    static inline std::map<std::string, Row> table;
};

} // namespace lumora
