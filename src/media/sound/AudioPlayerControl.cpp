/*
 * Plays one sound of a tour for scripts and for the audio manager. The address is translated only
 * when the source is opened and is then remembered, so a change of language reopens an open source
 * only if the address differs. Playing loads on demand, brings the volume up to date and then
 * starts. Pausing and stopping leave a mark that holds back the next automatic start.
 */
#include "media/sound/AudioPlayerControl.h"

#include "content/TellAuthor.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/language/Reasons.h"
#include "scripts/ElementControl.h"
#include "state/tour/TourState.h"

namespace lumora {

AudioPlayerControl& AudioPlayerControl::AddTo(Object& object, std::string url, int loop) {
    auto& direction = object.Add<DirectionalAudio>();
    direction.audioLocation = Object::Create("Source", object);
    direction.source = direction.audioLocation->Add<SoundSource>();
    // A loop of -1 means one play; 0, for endless, is passed on as it is.
    direction.source->SetPlays(loop < 0 ? 1 : loop);

    auto& player = object.Add<AudioPlayerControl>();
    player.url = std::move(url);
    player.loop = loop;
    direction.source->onError.Add(player, [&player](const lumora::Failure& reason) {
        Log::Error("[AudioPlayerControl] Error loading audio from {}: {}", WithoutSecrets(player.url), reason);
        if (player.authorKnows) return;
        auto* control = player.Get<ElementControl>();
        // An empty loaded address leaves nothing to name, so the author is shown the address as
        // the tour writes it.
        bool refused = player.loadedUrl.Empty();
        TellAuthor("sound", control ? control->elementId : "", refused ? player.url : player.loadedUrl.Text(), reason);
    });
    ProjectTranslation::onLanguageChanged.Add(player, [&player] {
        // A source that is not open is left alone; it gets the address of the new language when it
        // is loaded.
        if (player.Source().IsOpen() && player.Address() != player.loadedUrl) player.Open();
    });
    return player;
}

Address AudioPlayerControl::Address() const { return TourState::Named(ProjectTranslation::GetTranslation(url)); }

// The address is stored before the source opens, so that the error handler can already name it.
void AudioPlayerControl::Open() { Source().Open(loadedUrl = Address()); }

void AudioPlayerControl::Load() {
    if (!Source().IsOpen()) Open();
}

std::string AudioPlayerControl::Failure(const lumora::Failure& reason) const {
    std::string name = FileNameForUser(ProjectTranslation::GetTranslation(url));
    return LanguageTools::GetTranslation("Hotspot/SoundFailed", {}, {name, ReasonForUser(reason)});
}

bool AudioPlayerControl::Play(const PlayRequest& request) {
    // Toggling an open source skips this block and so keeps its position and count. Otherwise -2
    // stands for the sound's own loop: with loop 3, a running sound stops and starts over for
    // three plays. A count of 0 lets it run on, now without end.
    if (!request.toggled || !Source().IsOpen()) {
        int count = request.count == -2 ? loop : request.count;
        if (count != 0 && Source().IsPlaying()) Source().Stop();
        Source().SetPlays(count < 0 ? 1 : count);
    }
    Load();
    // The view may have turned since the last update, so the volume is set before the first tone
    // is heard.
    Direction().Update();
    Source().Play();
    return true;
}

bool AudioPlayerControl::Pause() {
    Source().Pause();
    autoPlaySuppressed = true;
    return true;
}

bool AudioPlayerControl::Stop() {
    Source().Stop();
    autoPlaySuppressed = true;
    return true;
}

bool AudioPlayerControl::Mute(bool on) {
    Source().SetMuted(MuteReason::User, on);
    return true;
}

bool AudioPlayerControl::SetVolume(float volume) {
    Direction().SetVolume(volume);
    return true;
}

bool AudioPlayerControl::SeekTo(double seconds, bool) {
    Source().Seek(seconds);
    return true;
}

bool AudioPlayerControl::Freeze(bool on) {
    if (on) {
        // A second freeze finds the sound paused already; `|=` keeps it from forgetting that the
        // sound was playing.
        wasPlayingBeforeFreeze |= Source().IsPlaying();
        Source().Pause();
    } else if (std::exchange(wasPlayingBeforeFreeze, false)) {
        Source().Play();
    }
    return true;
}

std::optional<MediaTime> AudioPlayerControl::Time() const {
    return MediaTime{Source().CurrentTime(), Source().Duration(), Source().IsPlaying(), Source().Loops()};
}

} // namespace lumora
