#include "editions/extras/TeskAudioControl.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/scene/Tween.h"
#include "engine/scene/World.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "media/films/SkyboxVideoManager.h"
#include "media/sound/AudioManager.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/NodeObjects.h"

namespace lumora {

static bool Counts(const std::string& file) { return !ContainsIgnoringCase(file, "_nodip"); }

void TeskAudioControl::Start() {
    // The skin's elements exist from this event on.
    EventManager::onTourExtrasLoaded.Add(*this, [this](auto&, auto&) {
        auto films = World::Get().All<SkinElementVideo>(true);
        videoElements.assign(films.begin(), films.end());
    });
    // A sound that goes on in the next place gets that one's volume.
    EventManager::onTourNodeChanged.Add(*this, [this](auto&, auto&) {
        if (backgroundAudioSource) backgroundAudioSource->SetVolume(backgroundTargetVolume);
    });
    if (auto* film = SkyboxVideoManager::Instance())
        film->onPlay.Add(*this, [] { AudioManager::StopAllAudioExceptBackground(); });
}

void TeskAudioControl::Update() {
    if (StateManager::IsMenu() || !SkinVariables::HasVariable(nodeBackgroundVolumeKey)) return;
    ChangeBackgroundVolume(std::clamp(TargetVolume(), 0.f, 1.f));
}

float TeskAudioControl::TargetVolume() const {
    if (FilmCoversAll()) return 0;
    return OthersPlay() ? SkinVariables::GetNumber(nodeBackgroundVolumeDipKey, 0.5f)
                        : SkinVariables::GetNumber(nodeBackgroundVolumeKey, 1);
}

bool TeskAudioControl::FilmCoversAll() const {
    auto* film = SkyboxVideoManager::Instance();
    return film && film->PanoMediaPlayer().IsPlaying() && !film->BaseFileName().empty() && Counts(film->BaseFileName());
}

bool TeskAudioControl::OthersPlay() const {
    for (auto& film : videoElements)
        if (film && film->Time()->playing && Counts(film->FileOrUrl())) return true;
    if (!NodeObjects::DummyBoth) return false;
    return std::ranges::any_of(NodeObjects::DummyBoth->Children(), [this](Object* object) {
        auto* sound = object->Get<AudioPlayerControl>();
        return sound && sound != backgroundAudioSource.Get() && sound->Source().IsPlaying() && Counts(sound->Url());
    });
}

void TeskAudioControl::ChangeBackgroundVolume(float target) {
    auto* background = AudioManager::GetBackgroundAudioSource();
    // A new background sound starts at its own volume, so it must be set again.
    bool same = background == backgroundAudioSource.Get();
    backgroundAudioSource = background ? Ref(*background) : Ref<AudioPlayerControl>();
    if (!background || (same && target == backgroundTargetVolume)) return;
    Log::Info("X [TeskAudioControl ChangeBackgroundVolume] Changing background volume to: {}", target);
    backgroundTargetVolume = target;
    Tween::Float(*this, "volume", background->Source().Volume(), target, {.seconds = 0.5f}, [this](float volume) {
        if (backgroundAudioSource) backgroundAudioSource->SetVolume(volume);
    });
}

} // namespace lumora
