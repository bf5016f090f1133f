#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/video/VideoPlayer.h"
#include "foundation/edition/SettingsClass.h"
#include "media/films/PanoramaScreen.h"
#include "ui/look/Look.h"

#include <string>

namespace lumora {

/// Plays a film on its object's rectangle, or on a board two metres wide if it has none, with the look that the
/// settings choose.
class VideoTest : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(std::string, videoUrl, "", "a whole address or path; none: a film that comes with the player");
    SETTING(std::string, videoShader, "unlit", "one of the program's shaders; it gets the film as _Texture");

private:
    Ref<Picture> videoImage;
};

/// Plays a film all around its object, in either of the player's two ways: colours are computed once for each frame, as
/// for flat films, or only for the visible part, as for panoramas. A panel shows the measurements.
class MediaPlayerVideoTest : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

    SETTING(std::string, videoUrl, "", "a whole address or path; none: a film that comes with the player");

    enum class Api { Texture, Planes };
    /// Opens the film again, even if this way is already in use.
    void SwitchTo(Api api);

private:
    void BuildPanel();
    void ShowFilm();
    void MeasureFrames();
    std::string Figures() const;

    Ref<VideoPlayer> player;
    Ref<PanoramaScreen> planes;
    Ref<Object> sphere, panel;
    Ref<VRButton> buttons[2];
    Ref<Label> figures;
    Api activeApi = Api::Texture;
    std::optional<double> shownFrame;
    int frameCount = 0, lastFrameCount = 0;
    double frameTimer = 0, measuredFrameRate = 0;
};

} // namespace lumora
