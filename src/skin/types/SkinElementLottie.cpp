#include "skin/types/SkinElementLottie.h"

#include "engine/base/Clock.h"
#include "engine/net/Http.h"
#include "foundation/values/ColourText.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinCreator.h"

#include <fmt/format.h>

namespace lumora {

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
    loading.Stop();
    firstPicture = {};
    direction = 0;
    // While it is hidden, it can't run back.
    if (hoverAction == HoverAction::PlayOnceAndBack) progress = backwards ? 1 : 0;
    if (state == PictureState::Loading) state = PictureState::None;
}

void SkinElementLottie::UpdateSize(float width, float height) {
    if (drawing) fit.Apply(view->Place(), drawing->Animation().size, {width, height});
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
    loading.Stop();
    if (!view || lottieFile.empty() || state == PictureState::Failed || !ActiveAndEnabled()) return;
    if (drawing) return PlayByItself();
    state = PictureState::Loading;
    firstPicture = Pending<bool>::Create().first;
    loading = StartRoutine(Load());
}

void SkinElementLottie::PlayByItself() {
    if (autoplay) Play(!backwards, loop, !loop);
}

Routine SkinElementLottie::Load() {
    HttpResponse response;
    auto sources = SkinPictureSources::Files(lottieFile);
    for (auto& source : sources.requests) {
        response = co_await Http::Get(source.address);
        if (response.Ok()) break;
    }
    if (!response.Ok()) co_return Fail(response.error);
    auto opened = std::make_unique<LottieAnimation::View>(std::move(response.body));
    LottieAnimation& animation = opened->Animation();
    co_await Until([&] { return animation.GetState() != LottieAnimation::State::Reading; });
    if (animation.GetState() == LottieAnimation::State::Failed) co_return Fail(animation.Error());
    drawing = std::move(opened);
    progress = backwards ? 1 : 0;
    UpdateSize(Element().position.width, Element().position.height);
    PlayByItself();
}

void SkinElementLottie::Draw() {
    if (frameAsked >= 0) {
        if (const void* picture = drawing->Drawn())
            Show(picture);
        else if (auto& animation = drawing->Animation(); animation.GetState() == LottieAnimation::State::Failed)
            return Fail(animation.Error());
        else
            return;
    }
    // Finding out the visible size takes longer than everything else, and it changes rarely.
    constexpr int framesBetween = 15;
    glm::ivec2 former = pixelsAsked;
    if (framesToMeasuring-- <= 0) {
        framesToMeasuring = framesBetween;
        pixelsAsked = PixelsWanted();
    }
    if (FrameNow() != lastRenderedFrame || pixelsAsked != former) drawing->Ask(frameAsked = FrameNow(), pixelsAsked);
}

void SkinElementLottie::Show(const void* picture) {
    const TexturePtr& former = view->GetTexture();
    if (!former || pixelsAsked != glm::ivec2(former->Width(), former->Height()))
        view->SetTexture(Texture::Create(pixelsAsked.x, pixelsAsked.y));
    view->GetTexture()->UpdateRows(0, 0, pixelsAsked.y, picture);
    lastRenderedFrame = std::exchange(frameAsked, -1);
    state = PictureState::Shown;
    firstPicture = {};
}

/// The present size is kept while it is nearly right.
glm::ivec2 SkinElementLottie::PixelsWanted() const {
    constexpr float smallest = 2, largest = LottieAnimation::largestSide;
    glm::vec2 seen = view->PixelsSeen();
    seen = std::isfinite(seen.x + seen.y) ? glm::clamp(glm::round(seen), smallest, largest) : glm::vec2(smallest);
    if (!view->GetTexture()) return seen;
    glm::vec2 had(view->GetTexture()->Width(), view->GetTexture()->Height()), ratio = seen / had;
    return std::max(ratio.x, ratio.y) <= 1.1f && std::min(ratio.x, ratio.y) >= 0.7f ? had : seen;
}

void SkinElementLottie::Empty() {
    drawing.reset();
    firstPicture = {};
    view->SetTexture(nullptr);
    state = PictureState::None;
    direction = 0;
    frameAsked = lastRenderedFrame = -1;
    framesToMeasuring = 0;
}

void SkinElementLottie::Fail(Failure reason) {
    Empty();
    state = PictureState::Failed;
    SkinCreator::ReportMistake(
        fmt::format("The animation of the element \"{}\" can't be shown: {}", Element().skin_id, reason));
}

// Playing.

void SkinElementLottie::OnPointerStateChanged() {
    bool over = Element().mouseOver;
    if (std::exchange(wasMouseOver, over) == over || !drawing || hoverAction == HoverAction::None) return;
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
    if (!drawing) return;
    Advance();
    Draw();
}

void SkinElementLottie::Advance() {
    double duration = drawing->Animation().duration;
    if (direction == 0 || duration < 0.001) return;
    progress += direction * Time::Delta() * speed / duration;
    if (progress >= 0 && progress <= 1) return;
    progress = loops ? progress - std::floor(progress) : std::clamp(progress, 0., 1.);
    if (!loops) direction = 0;
}

int SkinElementLottie::FrameNow() const {
    int count = drawing->Animation().frameCount;
    return std::min(int(progress * count), count - 1);
}

} // namespace lumora
