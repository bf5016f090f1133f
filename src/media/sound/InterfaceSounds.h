#pragma once

#include "engine/sound/SoundSource.h"

#include <string>

namespace lumora {

/// The small sounds of buttons, panels and steps, where the edition wants them. Each is read when it is first needed.
class InterfaceSounds : public Component, public Singleton<InterfaceSounds> {
public:
    void Awake() override;
    /// By the name of its file in `assets/sounds`.
    static void Play(const std::string& name);

private:
    void LoadButtonSounds(const std::string& mediaPath);
    /// The tour's own, where the edition looks for such a file.
    void PlayButton(const std::string& name, bool useGlobalSound);
};

} // namespace lumora
