#include "media/sound/LoadAudio.h"

#include "content/CacheManager.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "engine/scene/Tween.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"

namespace lumora {

void LoadAudio::OnEnable() {
    // Hiding the object ends the work.
    if (audioSource && !audioSource->IsOpen()) Load();
}

void LoadAudio::Start() {
    audioSource = GetObject().Add<SoundSource>();
    audioSource->SetVolume(volume);
    audioSource->SetLoop(loop);
    audioSource->onReady.Add(*this, [this] { FollowMenu(); });
    audioSource->onError.Add(*this, [this](const Failure& reason) {
        Log::Info("[LoadAudio] Failed to load audio clip: {}: {}", WithoutSecrets(audioUrl), reason);
        if (!backupClip.empty() && !std::exchange(usesBackup, true))
            audioSource->Open(Address::OfProgram("file://" + Customization::Get().File(backupClip).string()));
    });
    StateManager::appState.onChanged.Add(*this, [this](auto, auto) { FollowMenu(); });
    Load();
}

void LoadAudio::Load() {
    bool isFile = audioUrl.find("://") == audioUrl.npos;
    StartRoutine(
        Open(Address::OfProgram(isFile ? "file://" + Customization::Get().File(audioUrl).string() : audioUrl)));
}

/// A sound from the web is stored on the device, so that it is there at every start.
Routine LoadAudio::Open(Address address) {
    if (address.OnWeb()) {
        FileRequest kept = co_await CacheManager::LoadAsset(address, {.kind = CacheOptions::Kind::PlainFile});
        if (kept.loaded) address = address.ServedAt("file://" + kept.cachedFilePath);
    }
    audioSource->Open(address);
}

void LoadAudio::FollowMenu() {
    if (!audioSource->IsReady()) return;
    if (!playInMenu) {
        if (playOnLoad && !StateManager::IsMenu() && !std::exchange(hasBegun, true)) audioSource->Play();
        return;
    }
    auto set = [this](float now) { audioSource->SetVolume(now); };
    if (StateManager::IsMenu()) {
        Tween::Float(*this, "volume", 0, volume, {.seconds = 0.5f}, set);
        audioSource->Play();
    } else {
        Tween::Float(*this, "volume", audioSource->Volume(), 0,
                     {.seconds = 0.25f, .done = [this] { audioSource->Pause(); }}, set);
    }
}

} // namespace lumora
