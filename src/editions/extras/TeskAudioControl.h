#pragma once

#include "foundation/edition/SettingsClass.h"
#include "media/sound/AudioPlayerControl.h"
#include "skin/films/SkinElementVideo.h"

#include <string>
#include <vector>

namespace lumora {

/// Sets the volume of the background sound from the skin's variables. Lowers it while another sound or a film of the
/// skin plays, and mutes it for a panorama's film. Files with "_nodip" in their name don't lower it.
class TeskAudioControl : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, nodeBackgroundVolumeKey, "u_background_volume",
            "the skin's variable with the volume, from 0 to 1; without it nothing is changed");
    SETTING(std::string, nodeBackgroundVolumeDipKey, "u_background_volume_dip",
            "the one with the lowered volume; 0.5 where there is none");

    void Start() override;
    void Update() override;

private:
    float TargetVolume() const;
    bool FilmCoversAll() const;
    bool OthersPlay() const;
    void ChangeBackgroundVolume(float target);

    Ref<AudioPlayerControl> backgroundAudioSource;
    float backgroundTargetVolume = 1;
    std::vector<Ref<SkinElementVideo>> videoElements;
};

} // namespace lumora
