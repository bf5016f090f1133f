#include "skin/types/SkinSound.h"

#include "engine/base/Files.h"
#include "foundation/values/RecordValues.h"
#include "media/sound/AudioPlayerControl.h"
#include "scripts/VRScript.h"

namespace lumora {

void SkinSound::Init(const Record& soundDict) {
    const std::string& id = soundDict["id"];
    float loop = GetDictFloat(soundDict, "loop", -1);
    std::string url = "media/skin_snd_" + id + Path(soundDict["filename"]).extension().string();
    // Sounds of a skin play once or without end, never a certain number of times.
    auto& player = AudioPlayerControl::AddTo(GetObject(), url, loop == 0 ? 0 : 1);
    player.Direction().mutedByItems = false;
    VRScript::SetElementId(GetObject(), id, "Audio", id);
    player.Load();
    if (loop != -1) player.Play({});
}

} // namespace lumora
