#include "scripts/MediaState.h"

#include <nlohmann/json.hpp>

namespace lumora {

void WriteMediaTime(Json& state, const MediaTime& time) {
    state.update({{"playing", time.playing}, {"seconds", time.current}});
}

void FollowMediaTime(const Json& state, ScriptTarget& medium) {
    bool playing = false;
    double seconds = 0;
    if (!Fill(state, "playing", playing) || !Fill(state, "seconds", seconds)) return;
    medium.SeekTo(seconds, true);
    playing ? medium.Play({}) : medium.Pause();
}

} // namespace lumora
