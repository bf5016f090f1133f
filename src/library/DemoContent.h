#pragma once

#include "content/DownloadManager.h"
#include "engine/scene/Component.h"

namespace lumora {

/// Helps users of a device without tours, once in a run: offers and fetches the edition's example tours, or explains
/// how to get a tour.
class DemoContent : public Component, public Singleton<DemoContent> {
public:
    void Awake() override;
    /// Call this when the menu is shown.
    void LookAtDevice();

private:
    Routine Offer();
    Routine Fetch();
    void Stop();

    bool looked = false;
    RoutineHandle fetching;
    DownloadTaskPtr download;
};

} // namespace lumora
