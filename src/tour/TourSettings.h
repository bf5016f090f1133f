#pragma once

#include "engine/scene/Component.h"
#include "engine/ui/Rectangle.h"
#include "tour/TourOverlays.h"

namespace lumora {

/// Keeps what the open tour's settings file says, where the edition names such a file (`tourSettingsFile`). It shows
/// nothing by itself: an edition that does hangs its objects below `screenMenuHolder`, with "menu" or "overlay" in
/// their names, and they go with the tour.
class TourSettings : public Component, public TourOverlays {
public:
    void Awake() override;
    void Update() override;

    /// Fetches a file and adds what it holds; whatever goes wrong, the tour goes on without.
    void GetTourSettingsXML(std::string address);
    void ResetAll();
    /// Places a rectangle as the file means it: x and y lead inwards from the anchor; from a middle, right and down.
    static void SetProperties(Rectangle& rectangle, int anchor, float x, float y, float width, float height);

    /// Since the program began, a file has been read.
    bool settingsLoaded = false;
    /// Hidden while the menu is shown.
    Ref<Object> screenMenuHolder;

private:
    Routine Load(std::string address);
};

} // namespace lumora
