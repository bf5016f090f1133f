/*
 * Copies the state of one medium into skin variables each time it is called. The last name and a
 * Ref to its medium are kept between calls, so that the search runs only when the name changes or,
 * while there is no medium, every half second.
 */
#include "skin/logic/MediaMirror.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinVariables.h"

#include <fmt/format.h>

namespace lumora {

std::string MediaMirror::FormatMediaTime(double seconds) {
    // Negative, huge and NaN values become 0, as a cast to long could overflow. 61.9 is cut to 61
    // and gives "01:01".
    long whole = seconds > 0 && seconds < 1e9 ? long(seconds) : 0;
    return fmt::format("{:02}:{:02}", whole / 60, whole % 60);
}

void MediaMirror::UpdateMediaTargetVariables() {
    std::string name(Trim(SkinVariables::GetText("lumo_media_target")));
    // Without a name nothing is written, except in the call right after a name was cleared: that
    // one still sets the state to "none".
    if (name.empty() && lastName.empty()) return;
    if (name != lastName || (!media && Time::UnscaledNow() >= nextRetry)) {
        lastName = name;
        nextRetry = Time::UnscaledNow() + 0.5;
        auto found = name.empty() ? std::vector<ElementControl*>() : VRScript::GetAllElements(name, false);
        media = found.empty() ? nullptr : found.front();
    }
    MediaTime time = media ? media->Media() : MediaTime();
    // A medium that doesn't play counts as stopped up to 0.01 seconds from its start, and as
    // paused after that.
    const char* state = !media ? "none" : time.playing ? "playing" : time.current <= 0.01 ? "stopped" : "paused";
    auto write = [](std::string_view variable, std::string_view value) {
        SkinVariables::SetVariableValue(variable, VariableOperation::Set, value, true);
    };
    write("lumo_media_target_duration", FormatMediaTime(time.duration));
    write("lumo_media_target_time", FormatMediaTime(time.current));
    write("lumo_media_target_state", state);
}

} // namespace lumora
