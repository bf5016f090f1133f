#pragma once

#include "engine/sound/SoundSource.h"
#include "foundation/edition/SettingsClass.h"

namespace lumora {

/// A sound that an edition puts into its scene: for the menu, or for all places but the menu.
class LoadAudio : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;
    void Start() override;

    SETTING(std::string, audioUrl, "", "its address, or a file of the edition");
    SETTING(std::string, backupClip, "", "what plays if that fails, in the edition's folder");
    SETTING(float, volume, 0.3f, "from 0 to 1");
    SETTING(bool, loop, true, "it repeats");
    SETTING(bool, playOnLoad, false, "it begins by itself, once the menu is not shown");
    SETTING(bool, playInMenu, false, "it comes and goes with the menu");

private:
    void Load();
    Routine Open(Address address);
    void FollowMenu();
    Ref<SoundSource> audioSource;
    bool usesBackup = false, hasBegun = false;
};

} // namespace lumora
