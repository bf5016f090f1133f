#pragma once

#include "engine/net/Address.h"
#include "engine/scene/Component.h"
#include "engine/ui/Rectangle.h"
#include "tour/TourOverlays.h"

namespace lumora {

/// Stores the contents of the open tour's settings file, if the edition names such a file (`tourSettingsFile`). The
/// class shows nothing by itself. An edition that does so puts its objects below `screenMenuHolder`, with "menu" or
/// "overlay" in their names; they are removed with the tour.
class TourSettings : public Component, public TourOverlays {
public:
    void Awake() override;
    void Update() override;

    /// Fetches a file and adds its contents. When that fails, the tour goes on without them.
    void GetTourSettingsXML(Address address);
    void ResetAll();
    /// Places a rectangle as the file means it: x and y lead inwards from an edge, and to the right and down from a
    /// middle.
    static void SetProperties(Rectangle& rectangle, int anchor, float x, float y, float width, float height);

    /// Whether a settings file has been read since the program began.
    bool settingsLoaded = false;
    /// Hidden while the menu is shown.
    Ref<Object> screenMenuHolder;

private:
    Routine Load(Address address);
};

} // namespace lumora
