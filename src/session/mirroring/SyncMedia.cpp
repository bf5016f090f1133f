#include "session/mirroring/SyncMedia.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/Object.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "media/films/SkyboxVideoManager.h"
#include "media/sound/AudioPlayerControl.h"
#include "scripts/ScriptTarget.h"

#include <cmath>
#include <limits>

namespace lumora {

static const bool mediaTimeRepeatable = MethodTable::AddRepeatable<SyncMedia>(
    "ReceiveSync", [](SyncMedia& sync, std::string_view report) { sync.ReceiveSync(report); });

/// In seconds. A medium that is late jumps this far ahead and waits there, since a jump takes time.
static constexpr double lead = 3;
/// A jump drops what has come, and reads on from the key frame before. On a slow line that takes longer than it gains,
/// so a film plays on there, up to this many seconds late.
static constexpr double latestOnSlowLine = 15;
static constexpr double nearEnd = 0.5;
static constexpr double untilTheyPlay = std::numeric_limits<double>::infinity();

void SyncMedia::Start() { syncMediaEnabled = preferences.remoteSyncMedia.Get(); }

ScriptTarget* SyncMedia::Player(std::optional<MediaTime>& time) const {
    for (auto& component : GetObject().Components())
        if (auto* target = dynamic_cast<ScriptTarget*>(component.get()); target && (time = target->Time()))
            return time->givesWay ? nullptr : target; // each device lets it go on
    return nullptr;
}

void SyncMedia::Update() {
    std::optional<MediaTime> time;
    ScriptTarget* player = syncMediaEnabled ? Player(time) : nullptr;
    if (!player) return;
    if (pausedForSyncUntil && Time::Now() >= *pausedForSyncUntil) {
        pausedForSyncUntil.reset();
        player->Play({});
    }
    SessionStatus session = GuidedSession::Get().Status();
    bool changes = std::exchange(played, time->playing) != time->playing;
    // Also told while it stands: whoever comes now opens the medium anew, where it would play. Those who are led come
    // to its end by themselves, where it may lead on.
    bool atEnd = time->duration - time->current < nearEnd, tells = time->playing || !atEnd || !session.locking;
    if (!tells || !(session.locking || session.viewed) || session.locked) return;
    if (!changes && Time::Now() - lastReport < Customization::Get().appSessionSettings.syncVideoInterval) return;
    lastReport = Time::Now();
    std::string_view kind = Get<AudioPlayerControl>() ? "Audio" : "Video";
    GuidedSession::Get().SendClick(
        "SyncMedia", GetObject(), Type().name, "ReceiveSync",
        fmt::format("{}|{}{}", kind, WriteRounded(time->current, 6), time->playing ? "" : "|Paused"));
}

void SyncMedia::ReceiveSync(std::string_view report) {
    auto parts = Split(report, "|");
    bool paused = parts.size() == 3 && parts[2] == "Paused";
    auto reported = parts.size() == 2 || paused ? ReadNumber(parts[1]) : std::nullopt;
    std::optional<MediaTime> time;
    ScriptTarget* player = reported && syncMediaEnabled ? Player(time) : nullptr;
    if (!player) return;
    bool watches = GuidedSession::Get().Status().viewing;
    if (watches && Get<SkyboxVideoManager>()) return; // LiveView keeps that film's time
    const AppSessionSettings& settings = Customization::Get().appSessionSettings;
    // Of two devices, one may have begun a film's next round already: so the shorter way round counts.
    double round = time->loops ? time->duration : std::numeric_limits<double>::infinity();
    // Each device counts a live stream's seconds from when it came, and can't jump there.
    double ahead = std::isinf(time->duration) ? 0 : std::remainder(time->current - *reported, round);
    if (paused) {
        bool waits = pausedForSyncUntil && ahead > 0 && ahead < lead + 0.1;
        if (time->playing || pausedForSyncUntil) pausedForSyncUntil = untilTheyPlay;
        if (time->playing) player->Pause();
        if (!waits && std::abs(ahead) > settings.syncVideoThreshold) player->SeekTo(*reported, true);
        return;
    }
    if (pausedForSyncUntil == untilTheyPlay) {
        pausedForSyncUntil.reset();
        player->Play({});
    } else if (watches && !time->playing && !pausedForSyncUntil) {
        player->Play({});
    }
    double late = time->slowLine ? latestOnSlowLine : settings.syncVideoThreshold;
    if (parts[0] == "Audio") {
        if (std::abs(ahead) > settings.syncAudioThreshold) player->SeekTo(*reported, true);
    } else if (!pausedForSyncUntil && ahead > settings.syncVideoThreshold && ahead < lead + 0.1) {
        // What has ended here a little earlier would begin anew.
        if (!time->playing && time->current >= time->duration) return;
        pausedForSyncUntil = Time::Now() + ahead;
        player->Pause();
    } else if (ahead > lead + 0.1 || ahead < -late) {
        // In a short film that loops, half a round ahead would already count as late. So would the nearest key frame,
        // where these are rare. Others must not end before the guide's: they would begin anew.
        double rest = time->loops ? round : time->duration - *reported;
        // Where the guide has gone back, what comes first would be missed: a little further is still in time. And what
        // had ended here plays again.
        bool back = ahead > 0, again = back && time->current >= time->duration;
        double further = back ? settings.syncVideoThreshold : lead;
        player->SeekTo(std::fmod(*reported + (rest > 0 ? std::min(further, rest / 3) : further), round), true);
        if (std::exchange(pausedForSyncUntil, std::nullopt) || again) player->Play({});
    }
}

} // namespace lumora
