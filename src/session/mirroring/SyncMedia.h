#pragma once

#include "engine/scene/Component.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

struct MediaTime;
class ScriptTarget;

/// Keeps an opened film or sound at the same time on all devices that repeat each other's clicks. The one whose clicks
/// are repeated tells its time, and the others wait or jump.
class SyncMedia : public Component {
public:
    void Start() override;
    void Update() override;
    /// "Video" or "Audio", "|" and the seconds there; "|Paused" follows when it stands still there from now on.
    void ReceiveSync(std::string_view report);

private:
    /// The one beside it that plays; null where there is none.
    ScriptTarget* Player(std::optional<MediaTime>& time) const;
    bool syncMediaEnabled = false;
    bool played = false;
    double lastReport = 0;
    /// It waits for the others until then; `untilTheyPlay` while they stand still.
    std::optional<double> pausedForSyncUntil;
};

} // namespace lumora
