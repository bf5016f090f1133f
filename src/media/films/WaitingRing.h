#pragma once

#include "engine/ui/Rectangle.h"
#include "engine/video/VideoPlayer.h"

namespace lumora {

/// A turning ring in the middle of a film, shown while the film plays but its next part has not come.
class WaitingRing : public Component {
public:
    /// Adds it to the middle of a rectangle.
    static WaitingRing& AddTo(Rectangle& place, const VideoPlayer& player);
    void Update() override;

    /// Raised before the ring appears.
    Event<> onShowing;

private:
    Ref<const VideoPlayer> film;
    Ref<Object> sign;
};

} // namespace lumora
