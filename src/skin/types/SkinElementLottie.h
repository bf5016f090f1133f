#pragma once

#include "skin/types/LottieAnimation.h"
#include "skin/types/SkinPicture.h"

namespace lumora {

/// A Lottie animation that plays while it is shown, or under a pointer. It is drawn as large as it is seen.
class SkinElementLottie : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override { Begin(); }
    void OnDisable() override;
    void Update() override;
    void UpdateSize(float width, float height) override;
    /// Another file.
    bool SetValue(const std::string& file, const std::string&) override;
    void OnPointerStateChanged() override;
    PictureState GetPictureState() const override { return state; }

private:
    enum class HoverAction { None, PlayOnce, PlayLoop, PlayOnceAndBack };

    void Begin();
    Routine Run();
    Routine Load();
    Routine Draw(int frame, glm::ivec2 pixels);
    void Empty();
    void Fail(const std::string& reason);
    void Play(bool forward, bool looping, bool resetTime);
    int FrameNow() const;
    glm::ivec2 PixelsWanted() const;

    std::string lottieFile;
    HoverAction hoverAction = HoverAction::None;
    bool loop = true, autoplay = true, backwards = false;
    float speed = 1;
    PictureFit fit;

    Ref<ImageView> view;
    LottieAnimation::Shared animation;
    Image lastImage;
    PictureState state = PictureState::None;
    RoutineHandle running;
    /// From 0 at the first frame to 1 at the last; it runs forward with 1, backward with -1, and rests with 0.
    double progress = 0;
    int direction = 0, lastRenderedFrame = -1;
    bool loops = false, wasMouseOver = false;
};

} // namespace lumora
