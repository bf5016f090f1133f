#pragma once

#include "engine/scene/Object.h"
#include "engine/sound/SoundSource.h"
#include "foundation/values/Record.h"

#include <optional>

namespace lumora {

enum class AudioShape { Spherical, Rectangular };

/// The area in which a sound is loud, a zone around it in which the sound fades, and the rest. In degrees.
struct SoundField {
    AudioShape audioShape = AudioShape::Rectangular;
    /// The full width and height of a rectangle. For a sphere, the width is its radius.
    float horAngle = 360, verAngle = 180, fieldAngle = 360;
    float minVolume = 1, maxVolume = 1;

    /// Reads the area of a sound or film in one of the modes that follow the view.
    void ReadArea(const Record& record);
    float VolumeAt(glm::vec3 view, glm::vec3 toSound) const;
};

/// Sets the volume of a tour's sound or film, which depends on where the viewer looks. It is silent in the menu, and
/// behind a medium that is to be heard alone.
class DirectionalAudio : public Component {
public:
    Ref<SoundSource> source;
    Ref<Object> audioLocation;
    SoundField field;
    /// From 3 on, the volume depends on the view.
    int mode = 1;
    /// Off for the menu's own sounds.
    bool mutedInMenu = true;
    /// Off for films, which pause instead, and for a skin's sounds.
    bool mutedByItems = true;
    /// While this component exists, only its sound is heard.
    static inline Ref<Component> soloist;

    /// Sets the volumes as the tour states them.
    void SetLevels(float inside, float outside);
    /// Changes the volume inside the area. The volume outside keeps its ratio to it.
    void SetVolume(float volume);
    /// Fades between two parts of the sound's own volume.
    void Fade(float from, float to, float seconds);

    void Update() override;

private:
    std::optional<float> orderedVolume;
    float fade = 1;
};

} // namespace lumora
