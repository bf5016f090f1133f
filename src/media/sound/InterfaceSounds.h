#pragma once

#include "engine/sound/SoundSource.h"

#include <string>

namespace lumora {

/// The short sounds for buttons, panels and steps, if the edition wants them. A file is read when it is first needed.
class InterfaceSounds : public Component, public Singleton<InterfaceSounds> {
public:
    void Awake() override;
    /// `name` is that of the file in `assets/sounds`.
    static void Play(const std::string& name);

private:
    void LoadButtonSounds();
    /// Plays the tour's own sound, if the edition looks for such a file.
    void PlayButton(const std::string& name, bool useGlobalSound);
};

} // namespace lumora
