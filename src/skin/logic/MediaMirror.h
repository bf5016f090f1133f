#pragma once

#include "scripts/ElementControl.h"

#include <string>

namespace lumora {

/// Keeps time, length and state of the sound or film that "lumo_media_target" names in three variables.
class MediaMirror {
public:
    void UpdateMediaTargetVariables();
    /// "01:01", "100:00".
    static std::string FormatMediaTime(double seconds);

private:
    std::string lastName;
    Ref<ElementControl> media;
    double nextRetry = 0;
};

} // namespace lumora
