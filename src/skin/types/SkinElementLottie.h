#pragma once

#include "skin/types/LottieAnimation.h"
#include "skin/types/SkinPicture.h"

namespace lumora {

/// A Lottie animation that plays while it is visible, or under a pointer. It is drawn in the size at which it is seen.
class SkinElementLottie : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override { Begin(); }
    void OnDisable() override;
    void Update() override;
    void UpdateSize(float width, float height) override;
    /// Sets another file.
    bool SetValue(const std::string& file, const std::string&) override;
    std::optional<std::string> Content() const override { return lottieFile; }
    void OnPointerStateChanged() override;
    PictureState GetPictureState() const override { return state; }
    /// The frame that is shown; -1: none.
    int FrameShown() const { return lastRenderedFrame; }

private:
    enum class HoverAction { None, PlayOnce, PlayLoop, PlayOnceAndBack };

    void Begin();
    Routine Load();
    void PlayByItself();
    /// Shows the last picture that was drawn, and asks for the next one.
    void Draw();
    void Show(const void* picture);
    void Empty();
    void Fail(Failure reason);
    void Play(bool forward, bool looping, bool resetTime);
    void Advance();
    int FrameNow() const;
    glm::ivec2 PixelsWanted() const;

    std::string lottieFile;
    HoverAction hoverAction = HoverAction::None;
    bool loop = true, autoplay = true, backwards = false;
    float speed = 1;
    PictureFit fit;

    Ref<ImageView> view;
    std::unique_ptr<LottieAnimation::View> drawing;
    /// The frame that is being drawn; -1: none.
    int frameAsked = -1;
    glm::ivec2 pixelsAsked{0};
    int framesToMeasuring = 0;
    PictureState state = PictureState::None;
    RoutineHandle loading;
    /// Set while something waits for the first picture.
    Pending<bool> firstPicture;
    /// From 0 at the first frame to 1 at the last. The animation runs forward with a direction of 1, backward with -1,
    /// and rests with 0.
    double progress = 0;
    int direction = 0, lastRenderedFrame = -1;
    bool loops = false, wasMouseOver = false;
};

} // namespace lumora
