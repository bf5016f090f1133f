#pragma once

#include "images/ImageView.h"
#include "skin/elements/SkinElementSubComponent.h"
#include "skin/types/PictureFit.h"
#include "skin/types/SkinPictureSources.h"

namespace lumora {

/// A picture that an element has borrowed from the picture service, which loads each one once for all.
class SkinPicture : public ImageView {
public:
    using State = SkinElementSubComponent::PictureState;

    /// Makes a picture as large as the element. Pointers reach it unless the element is permeable.
    static SkinPicture& Create(SkinElement& element, std::string name);
    /// The destructor is needed for a picture that was never shown, which ends without OnDestroy.
    ~SkinPicture() override { SetAwaited(false); }
    void OnDestroy() override { GiveBack(); }
    bool Covers(glm::vec2 local) const override;

    /// Gives back the old picture, and shows the first of these sources that exists. When none does, the skin's author
    /// is told. The skin does not wait for a `stealth` picture.
    void Borrow(SkinPictureSources from, bool stealth = false);
    void GiveBack();
    State GetState() const { return state; }
    /// Why it has failed.
    const Failure& Reason() const { return failure.reason; }
    /// Raised when the picture has come, or has failed.
    Event<> onSettled;
    /// Call this once a frame: a picture that hangs must not hold up each node that opens.
    static void GiveUpWaiting();
    /// Off: an animation shows its first frame alone.
    bool animate = true;
    /// An animation's frames are kept for a while after it was given back.
    bool retain = false;

    /// Places it within its element, whose size has changed.
    void Fit(glm::vec2 newRoom);
    /// Without a value, the picture fills its element, but an SVG keeps its shape.
    std::optional<PictureFit> fit;
    /// Pixels, as its file tells them.
    glm::vec2 OwnSize() const { return ownSize; }

private:
    void Ask(size_t source);
    void Settle(const ImageResult& image);
    void SetAwaited(bool on);

    Ref<SkinElement> element;
    SkinPictureSources sources;
    struct {
        std::string address;
        Failure reason;
    } failure;
    State state = State::None;
    glm::vec2 ownSize{0}, room{0};
    bool isVector = false, awaited = false;
};

} // namespace lumora
