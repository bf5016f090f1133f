#pragma once

#include "media/maps/MapView.h"

#include <string>
#include <string_view>

namespace lumora {

/// Beside a map's view: shows the same part of the map to users who watch this device or are locked by its user.
class MapWatcher : public Component {
public:
    void Update() override;
    /// Takes the corners of that part, "0.25 0.1 0.5 0.35".
    void ReceiveSync(std::string_view part);

private:
    void Show(const MapArea& part) const;

    /// What this device's user saw before watching another one.
    std::optional<MapArea> own;
    std::string told;
    double lastReport = 0;
};

} // namespace lumora
