#pragma once

#include "foundation/edition/SettingsClass.h"
#include "hotspots/marks/HotspotMark.h"

namespace lumora {

/// An edition's own picture for the marks of tours, instead of the program's disc and sign.
class HotspotLook : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;
    void OnDestroy() override;

    SETTING(std::vector<std::string>, skinIds, {},
            "marks with these skin ids; none: all that have no sign of their own");
    SETTING(std::string, picture, "", "a picture in the edition's folder");
    SETTING(glm::vec2, size, glm::vec2(56), "the room for it, whose shape it keeps; a white mark is 56");
};

} // namespace lumora
