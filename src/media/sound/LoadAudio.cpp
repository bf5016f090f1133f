#include "media/sound/LoadAudio.h"

#include "content/CacheManager.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "engine/scene/Tween.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

namespace lumora {

void LoadAudio::Start() {
    audioSource = GetObject().Add<SoundSource>();
    audioSource->SetVolume(volume);
    audioSource->SetLoop(loop);
    audioSource->onReady.Add(*this, [this] {
        if (playInMenu) return FollowMenu();
        if (playOnLoad && !StateManager::IsMenu()) audioSource->Play();
    });
    audioSource->onError.Add(*this, [this](const std::string& reason) {
        Log::Info("[LoadAudio] Failed to load audio clip: {}: {}", WithoutSecrets(audioUrl), reason);
        if (!backupClip.empty() && !std::exchange(usesBackup, true))
            audioSource->Open(Customization::Get().File(backupClip).string());
    });
    if (playInMenu) StateManager::appState.onChanged.Add(*this, [this](auto, auto) { FollowMenu(); });
    StartRoutine(Open(audioUrl.starts_with("file://") ? audioUrl : FullUrl(audioUrl, TourState::loadingXmlPath)));
}

/// A sound from the web is stored on the device, so that it is there at every start.
Routine LoadAudio::Open(std::string address) {
    if (IsWebAddress(address)) {
        FileRequest kept = co_await CacheManager::LoadAsset(address, {.kind = CacheOptions::Kind::PlainFile});
        if (kept.loaded) address = kept.cachedFilePath;
    }
    audioSource->Open(address);
}

void LoadAudio::FollowMenu() {
    if (!audioSource->IsReady()) return;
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
