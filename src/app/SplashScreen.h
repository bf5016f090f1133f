#pragma once

#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/video/VideoPlayer.h"

#include <string>

namespace lumora {

/// The screen that shows while the program starts and its first tour loads. Its progress is stored in SplashController.
class SplashScreen : public Component, public Singleton<SplashScreen> {
public:
    static SplashScreen& Build();

    void Awake() override;
    void Start() override;

private:
    void SetText(const std::string& text);
    void BuildPicture(Rectangle& place);
    void BuildProgress(Rectangle& place);
    void OpenVideo();
    void ShowVideo();
    Routine StartSplash();
    Routine CheckProgress();
    void ForceEnd(std::string_view reason);
    void Finish();

    /// In seconds, fades included.
    float timeToShowLogo = 5;
    Ref<CanvasGroup> splashCanvas, splashBackground;
    Ref<Rectangle> progress;
    Ref<Label> currentText;
    /// Null unless the splash is a film.
    Ref<VideoPlayer> splashVideoPlayer;
};

} // namespace lumora
