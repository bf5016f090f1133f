#pragma once

#include "content/DownloadManager.h"
#include "engine/scene/Component.h"

namespace lumora {

/// What a device without tours is told, once in a run: the edition's example tours are offered and fetched, or it
/// learns how to get a tour.
class DemoContent : public Component, public Singleton<DemoContent> {
public:
    void Awake() override;
    /// When the menu shows.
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
