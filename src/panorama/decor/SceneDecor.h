#pragma once

#include "engine/graphics/Drawable.h"
#include "foundation/edition/SettingsClass.h"
#include "images/AnimImageService.h"

#include <map>

namespace lumora {

// Components that an edition may put into its scene.

/// Fades the meshes and lines at and below its object. Its "FadeIn" and "FadeOut" can be called by name.
class FadeController : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void LateUpdate() override;
    void FadeIn() { StartFade(targetAlpha, fadeInTime); }
    void FadeOut() { StartFade(hiddenAlpha, fadeOutTime); }
    /// Starts from the present opacity.
    void StartFade(float toAlpha, float duration);

    SETTING(float, targetAlpha, 1, "its opacity when it is faded in");
    SETTING(float, hiddenAlpha, 0, "and when it is faded out");
    SETTING(float, fadeInTime, 0.15f, "seconds");
    SETTING(float, fadeOutTime, 0.2f, "seconds");
    SETTING(bool, startHidden, false, "it begins faded out");

private:
    void ApplyAlphaImmediate(float to);
    float alpha = targetAlpha;
    /// The materials that it fades, each for one mesh alone, with their looks before that.
    struct Before {
        Material::Blend blend;
        float opacity;
    };
    std::map<std::shared_ptr<Material>, Before> own;
};

/// A sphere that is deformed by a depth picture, and shows another picture.
class CustomSphere : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;
    static Mesh::Data Shape(const Image& depths, glm::ivec2 segments, float white, float black);

    SETTING(std::string, depthMap, "", "the picture of depths, in the edition's folder");
    SETTING(std::string, picture, "", "what it shows");
    SETTING(int, latitudeSegments, 32, "from pole to pole");
    SETTING(int, longitudeSegments, 32, "around");
    SETTING(float, whiteDistance, 0.5f, "metres from its middle, where the depths are white");
    SETTING(float, cutoffDistance, 1, "and where they are black");

private:
    Routine Build();
    AnimImageHandle shown;
};

} // namespace lumora
