/*
 * Works out how loud a source is from the angle between the view and the sound, and when it is
 * silent. Setting levels, ordering a volume and fading only store a value and call `Update`, which
 * combines them. A change to one of them thus keeps the others in force.
 */
#include "media/sound/DirectionalAudio.h"

#include "engine/graphics/Camera.h"
#include "engine/scene/Tween.h"
#include "foundation/ports/StateManager.h"
#include "foundation/values/AngleBetween.h"
#include "foundation/values/RecordValues.h"

namespace lumora {

namespace {

float Elevation(glm::vec3 direction) {
    return glm::degrees(std::atan2(direction.y, std::hypot(direction.x, direction.z)));
}

} // namespace

void SoundField::ReadArea(const Record& record) {
    horAngle = GetDictFloat(record, "pansize", 360);
    verAngle = GetDictFloat(record, "tiltsize", 180);
    fieldAngle = GetDictFloat(record, "field", 360);
    int mode = GetDictInt(record, "mode");
    // Modes 5 and 6 are the spherical ones in `SoundMode`; a record without a mode gets a
    // rectangle.
    audioShape = mode == 5 || mode == 6 ? AudioShape::Spherical : AudioShape::Rectangular;
}

float SoundField::VolumeAt(glm::vec3 view, glm::vec3 toSound) const {
    constexpr glm::vec3 level(1, 0, 1);
    // Degrees beyond the edge of the area, negative inside it. With a width of 60 and a sound 50
    // to the side at equal height, a rectangle gives 50 - 30 = 20, but a sphere gives 50 - 60 =
    // -10.
    float outside = audioShape == AudioShape::Spherical
                        ? AngleBetween(view, toSound) - horAngle
                        : std::max(AngleBetween(view * level, toSound * level) - horAngle / 2,
                                   std::abs(Elevation(toSound) - Elevation(view)) - verAngle / 2);
    if (outside <= 0) return maxVolume;
    // At 20 degrees outside with a field of 40, levels 1 and 0.2 mix to 0.6. A field of 0 returns
    // the minimum before it could be divided by.
    return outside >= fieldAngle ? minVolume : glm::mix(maxVolume, minVolume, outside / fieldAngle);
}

void DirectionalAudio::SetLevels(float inside, float outside) {
    field.maxVolume = inside;
    field.minVolume = outside;
    // The tour's levels replace a volume that was ordered earlier.
    orderedVolume.reset();
    Update();
}

void DirectionalAudio::SetVolume(float volume) {
    orderedVolume = volume;
    Update();
}

void DirectionalAudio::Fade(float from, float to, float seconds) {
    Tween::Float(*this, "volume", from, to, {.seconds = seconds}, [this](float part) {
        fade = part;
        Update();
    });
}

void DirectionalAudio::Update() {
    if (!source) return;
    // When a tour is left through the menu, its sounds must not come back while the next one is fetched.
    bool left = source->IsMuted(MuteReason::Menu) && StateManager::IsLoadingTourXml();
    // `left` has to be worked out before this line, since it reads the mute that is set here.
    source->SetMuted(MuteReason::Menu, mutedInMenu && (StateManager::IsMenu() || left));
    source->SetMuted(MuteReason::Overlay, mutedByItems && soloist);

    float volume = field.maxVolume;
    if (const Camera* camera = mode >= 3 && audioLocation ? Camera::Main() : nullptr)
        volume =
            field.VolumeAt(camera->GetObject().Forward(), audioLocation->Position() - camera->GetObject().Position());
    // With a maximum of 0.8 and a view volume of 0.4, an order of 0.5 gives 0.25. With a maximum
    // of 0, no level from 0 up is smaller, so nothing is divided by 0.
    if (orderedVolume) volume = *orderedVolume * (volume < field.maxVolume ? volume / field.maxVolume : 1);
    source->SetVolume(volume * fade);
}

} // namespace lumora
