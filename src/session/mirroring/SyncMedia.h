#pragma once

#include "engine/scene/Component.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

struct MediaTime;
class ScriptTarget;

/// Keeps an opened film or sound at the same time on all devices that repeat each other's clicks. The device whose
/// clicks are repeated sends its time, and the others wait or jump.
class SyncMedia : public Component {
public:
    void Start() override;
    void Update() override;
    /// Takes "Video" or "Audio", "|" and the seconds on the other device; "|Paused" follows as long as the medium
    /// stands there.
    void ReceiveSync(std::string_view report);

private:
    /// The player beside this component; null when there is none.
    ScriptTarget* Player(std::optional<MediaTime>& time) const;
    bool syncMediaEnabled = false;
    bool played = false;
    double lastReport = 0;
    /// Until when the medium waits for the others; `untilTheyPlay` while theirs is paused.
    std::optional<double> pausedForSyncUntil;
};

} // namespace lumora
