#include "skin/types/SkinElementLottie.h"

#include "engine/base/Clock.h"
#include "engine/net/Http.h"
#include "foundation/values/ColourText.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinCreator.h"

#include <fmt/format.h>

namespace lumora {

template <class T> static Wait DrawnByLottie(const Pending<T>& answer) {
    return Until([&answer] {
        LottieAnimation::Watch();
        return answer.Ready();
    });
}

void SkinElementLottie::InitElement() {
    SkinElement& element = Element();
    const ElementProperties& properties = element.elementDict;
    auto onUnlessTold = [&](const char* key) { return !properties.Has(key) || properties.GetDictBool(key); };
    const std::string &hover = properties.GetDictString("lottiehoveraction"),
                      &scaling = properties.GetDictString("lottiescaling");
    lottieFile = properties.GetDictString("lottiefile");
    hoverAction = hover == "playonce"          ? HoverAction::PlayOnce
                  : hover == "playloop"        ? HoverAction::PlayLoop
                  : hover == "playonceandback" ? HoverAction::PlayOnceAndBack
                                               : HoverAction::None;
    loop = onUnlessTold("lottieloop");
    autoplay = onUnlessTold("lottieautoplay") && hoverAction == HoverAction::None;
    backwards = properties.GetDictBool("lottiebackwards");
    if (float given = properties.GetDictFloat("lottiespeed"); given > 0) speed = given;
    fit = {PictureFit::ScalingNamed(scaling.empty() ? "min" : scaling), properties.GetDictInt("lottiealignment", 4)};

    if (const std::string& colour = properties.GetDictString("lottiebackground"); !colour.empty() && colour != "none") {
        auto& background = element.AddGraphic("Backdrop").Fill().GetObject().Add<Plate>();
        background.SetTint(GetColorFromString(colour));
        background.pointerTarget = !element.advanced.permeable;
    }
    view = element.AddGraphic("Animation").Fill().GetObject().Add<ImageView>();
    view->pointerTarget = !element.advanced.permeable;
    Begin();
}

void SkinElementLottie::OnDisable() {
    running.Stop();
    direction = 0;
    if (state == PictureState::Loading) state = PictureState::None;
}

void SkinElementLottie::UpdateSize(float width, float height) {
    if (animation) fit.Apply(view->Place(), animation->size, {width, height});
}

bool SkinElementLottie::SetValue(const std::string& file, const std::string&) {
    if (!view || file.empty() || (file == lottieFile && state != PictureState::Failed)) return true;
    lottieFile = file;
    Empty();
    Begin();
    return true;
}

// Loading and drawing.

void SkinElementLottie::Begin() {
    running.Stop();
    if (view && !lottieFile.empty() && state != PictureState::Failed && ActiveAndEnabled())
        running = StartRoutine(Run());
}

Routine SkinElementLottie::Run() {
    if (state == PictureState::None) state = PictureState::Loading;
    if (!animation) co_await Load();
    if (animation && autoplay) Play(!backwards, loop, !loop);
    while (animation) {
        const TexturePtr& shown = view->GetTexture();
        glm::ivec2 pixels = PixelsWanted();
        if (FrameNow() != lastRenderedFrame || pixels != glm::ivec2(shown->Width(), shown->Height()))
            co_await Draw(FrameNow(), pixels);
        else
            co_await NextFrame();
    }
}

Routine SkinElementLottie::Load() {
    HttpResponse response;
    auto sources = SkinPictureSources::Files(lottieFile);
    for (auto& source : sources.requests) {
        response = co_await Http::Get(source.address);
        if (response.Ok()) break;
    }
    if (!response.Ok()) co_return Fail(response.error);
    auto reading = LottieAnimation::Read(std::move(response.body));
    co_await DrawnByLottie(reading);
    if (!reading.Value()) co_return Fail(reading.Value().error);
    animation = *reading.Take();
    progress = backwards ? 1 : 0;
    UpdateSize(Element().position.width, Element().position.height);
}

Routine SkinElementLottie::Draw(int frame, glm::ivec2 pixels) {
    auto drawing = animation->Draw(frame, pixels, std::move(lastImage));
    co_await DrawnByLottie(drawing);
    auto image = drawing.Take();
    if (!image) co_return Fail(image.error);
    if (auto& shown = view->GetTexture(); shown && pixels == glm::ivec2(shown->Width(), shown->Height()))
        shown->UpdateRows(0, 0, image->height, *image);
    else
        view->SetTexture(Texture::Create(*image));
    lastImage = std::move(*image);
    lastRenderedFrame = frame;
    state = PictureState::Shown;
}

/// The size that it has stays while it is nearly right.
glm::ivec2 SkinElementLottie::PixelsWanted() const {
    constexpr float smallest = 2, largest = 1024;
    glm::vec2 seen = view->PixelsSeen();
    seen = std::isfinite(seen.x + seen.y) ? glm::clamp(glm::round(seen), smallest, largest) : glm::vec2(smallest);
    if (!view->GetTexture()) return seen;
    glm::vec2 had(view->GetTexture()->Width(), view->GetTexture()->Height()), ratio = seen / had;
    return std::max(ratio.x, ratio.y) <= 1.1f && std::min(ratio.x, ratio.y) >= 0.7f ? had : seen;
}

void SkinElementLottie::Empty() {
    animation.reset();
    view->SetTexture(nullptr);
    state = PictureState::None;
    direction = 0;
    lastRenderedFrame = -1;
}

void SkinElementLottie::Fail(const std::string& reason) {
    Empty();
    state = PictureState::Failed;
    SkinCreator::ReportMistake(
        fmt::format("The animation of the element \"{}\" can't be shown: {}", Element().skin_id, reason));
}

// Playing.

void SkinElementLottie::OnPointerStateChanged() {
    bool over = Element().mouseOver;
    if (std::exchange(wasMouseOver, over) == over || !animation || hoverAction == HoverAction::None) return;
    if (hoverAction == HoverAction::PlayOnceAndBack)
        Play(over, false, false);
    else if (over)
        Play(true, hoverAction == HoverAction::PlayLoop, true);
    else if (hoverAction == HoverAction::PlayLoop)
        direction = 0;
}

void SkinElementLottie::Play(bool forward, bool looping, bool resetTime) {
    direction = forward ? 1 : -1;
    loops = looping;
    if (resetTime) progress = forward ? 0 : 1;
}

void SkinElementLottie::Update() {
    if (direction == 0 || animation->duration < 0.001) return;
    progress += direction * Time::Delta() * speed / animation->duration;
    if (progress >= 0 && progress <= 1) return;
    progress = loops ? progress - std::floor(progress) : std::clamp(progress, 0., 1.);
    if (!loops) direction = 0;
}

int SkinElementLottie::FrameNow() const {
    return std::min(int(progress * animation->frameCount), animation->frameCount - 1);
}

} // namespace lumora
