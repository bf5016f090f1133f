#pragma once

#include "editions/zor/Tables.h"
#include "library/CardFace.h"

namespace lumora {

/// The card of a location. A click shows its tours.
class ZOR_Location : public Component {
public:
    /// The new card is hidden until a page shows it.
    static ZOR_Location& Create(const DB::Locations& location, Rectangle& parent);
    void OnEnable() override;

    void ShowLocation();
    DB::Locations locationData;

private:
    Routine LoadPictures();
    CardFace face;
};

} // namespace lumora
