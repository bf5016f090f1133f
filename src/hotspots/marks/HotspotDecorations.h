#pragma once

#include "engine/ui/Graphic.h"
#include "foundation/edition/SettingsClass.h"

#include <array>

namespace lumora {

/// Rings that spread from its object and fade, alternating between two colours.
class HotspotFadingCircles : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Update() override;

    SETTING(float, circleLifetime, 1.5f, "seconds of one ring");
    SETTING(float, timeBetweenCircles, 0.9f, "seconds until the next one");
    SETTING(float, maxRadius, 3, "metres");
    SETTING(Colour, color1, Colour(1), "of every other ring");
    SETTING(Colour, color2, Colour(0, 0, 0, 1), "of those between");

private:
    std::vector<Ref<LineRenderer>> lineDrawers;
    double seconds = 0;
};

/// A mark in the player's usual look that stands in the scene and belongs to no tour. Its click runs a script, and is
/// repeated on the other devices of a session.
class HotspotSimple : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    Event<> ClickHotspot;

    SETTING(std::string, title, "", "its words");
    SETTING(std::string, script, "", "a tour script");
};

/// A mark of the same kind that leads to a node of the open tour. Its click is not repeated: a session follows this
/// device by itself.
class HotspotListener : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(std::string, targetTitle, "", "its words");
    SETTING(std::string, targetNodeId, "", "where it leads");
    SETTING(std::string, targetNodePan, "", "the pan at which that opens");
};

/// The ring at the viewer's feet in which a node's arrows lie, with a mark for the north. Shown where the node asks for
/// it.
class HotspotCompass {
public:
    /// Makes the ring, in place of an earlier one. It ends with the node.
    static void Create();
};

} // namespace lumora
