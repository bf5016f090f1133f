#pragma once

#include "engine/scene/Object.h"
#include "engine/sound/SoundSource.h"
#include "foundation/values/Record.h"

#include <optional>

namespace lumora {

enum class AudioShape { Spherical, Rectangular };

/// Where a sound is loud: an area around its direction, a zone in which it fades, and the rest. Degrees.
struct SoundField {
    AudioShape audioShape = AudioShape::Rectangular;
    /// The whole width and height of a rectangle; of a sphere, the width is its radius.
    float horAngle = 360, verAngle = 180, fieldAngle = 360;
    float minVolume = 1, maxVolume = 1;

    /// Of a tour's sound or film, in one of the modes that follow the view.
    void ReadArea(const Record& record);
    float VolumeAt(glm::vec3 view, glm::vec3 toSound) const;
};

/// How loud a sound or film of a tour is: by where the viewer looks, and not at all in the menu or behind a medium that
/// wants to be heard alone.
class DirectionalAudio : public Component {
public:
    Ref<SoundSource> source;
    Ref<Object> audioLocation;
    SoundField field;
    /// From 3 on, the view decides.
    int mode = 1;
    /// Off for the menu's own sounds.
    bool mutedInMenu = true;
    /// Off for films, which pause instead, and for a skin's sounds.
    bool mutedByItems = true;
    /// For as long as it lives, it is heard alone.
    static inline Ref<Component> soloist;

    /// As the tour tells them.
    void SetLevels(float inside, float outside);
    /// Another volume for the inside; the outside keeps its share.
    void SetVolume(float volume);
    /// From one part of its volume to another.
    void Fade(float from, float to, float seconds);

    void Update() override;

private:
    std::optional<float> orderedVolume;
    float fade = 1;
};

} // namespace lumora
