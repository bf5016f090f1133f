#include "skin/types/SkinPicture.h"

#include "content/TellAuthor.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinCreator.h"
#include "state/skin/SkinLoadState.h"

namespace lumora {

/// The number of pictures that are waited for.
static int awaitedInAll = 0;
static double lastAwaited = 0;

SkinPicture& SkinPicture::Create(SkinElement& element, std::string name) {
    auto& picture = element.AddGraphic(std::move(name)).GetObject().Add<SkinPicture>();
    picture.element = element;
    picture.pointerTarget = !element.advanced.permeable;
    picture.Fit({element.position.width, element.position.height});
    return picture;
}

/// An icon that is narrower than its element can be pressed beside it, too.
bool SkinPicture::Covers(glm::vec2 local) const {
    return isVector && !fit ? BoxDistance(local, room / 2.f, 0) <= 0 : ImageView::Covers(local);
}

void SkinPicture::Borrow(SkinPictureSources from, bool stealth) {
    GiveBack();
    sources = std::move(from);
    if (sources.requests.empty()) return;
    state = State::Loading;
    failure = {};
    SetAwaited(!stealth);
    Ask(0);
}

void SkinPicture::GiveBack() {
    Clear();
    SetAwaited(false);
    state = State::None;
}

void SkinPicture::Ask(size_t source) {
    ImageRequest request = sources.requests[source];
    request.animate = animate;
    request.retain = retain;
    Load(std::move(request), [this, source](const ImageResult& image) {
        if (!image) {
            // Most of the places where a picture may lie are empty: what is wrong with the file that is there says
            // more.
            const Address& address = sources.requests[source].address;
            if (!failure.reason || !image.error.IsMissing()) failure = {address.Text(), image.error};
            if (source + 1 < sources.requests.size()) return Ask(source + 1);
        }
        Settle(image);
    });
}

void SkinPicture::Settle(const ImageResult& image) {
    state = image ? State::Shown : State::Failed;
    ownSize = image.size;
    isVector = image.svg != nullptr;
    sources = {};
    SetAwaited(false);
    Fit(room);
    if (!image && element)
        TellAuthor("picture of the element", element->skin_id, failure.address, failure.reason,
                   SkinCreator::ReportMistake);
    onSettled();
}

void SkinPicture::SetAwaited(bool on) {
    if (std::exchange(awaited, on) == on) return;
    awaitedInAll += on ? 1 : -1;
    if (on) lastAwaited = Time::UnscaledNow();
    if (on || awaitedInAll == 0) SkinLoadState::AwaitTextures(on);
}

void SkinPicture::GiveUpWaiting() {
    constexpr double patience = 15;
    if (!SkinLoadState::skinLoadingTextures || Time::UnscaledNow() - lastAwaited <= patience) return;
    SkinLoadState::AwaitTextures(false);
    Log::Error("[SkinPicture] {} of the skin's pictures have not come within {} s: nobody waits for them any more",
               awaitedInAll, patience);
}

void SkinPicture::Fit(glm::vec2 newRoom) {
    room = newRoom;
    fit.value_or(PictureFit{isVector ? PictureFit::Scaling::Min : PictureFit::Scaling::Fill})
        .Apply(Place(), ownSize, room);
}

} // namespace lumora
