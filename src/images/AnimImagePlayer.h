#pragma once

#include "LUMO-Image-Core/AnimFrameScheduler.h"
#include "engine/graphics/FrameReader.h"
#include "engine/scene/Routine.h"
#include "images/AnimImageService.h"

#include <stop_token>

namespace lumora {

/// A picture and all its holders: loads it, and tells every holder which frame to show.
class AnimImagePlayer {
public:
    AnimImagePlayer(AnimImageService& service, const ImageRequest& request);
    ~AnimImagePlayer() { loading.Stop(); }

    int Subscribe(const ImageRequest& request, std::function<void(const ImageResult&)> onFrame);
    /// True when this was the last holder.
    bool Unsubscribe(int id);
    /// Call this once a frame. False when there will be nothing new for the present holders.
    bool Publish();
    bool isBusy = false;

    bool Failed() const { return bool(error); }
    /// Empty for a picture that is not to be kept.
    std::optional<size_t> BytesToRetain() const;
    /// Call this when the picture's tour ends: from then on it is kept only by its present holders.
    void RetainNoLonger() { retain = false; }

private:
    struct Holder {
        std::function<void(const ImageResult&)> onFrame;
        std::function<bool()> isVisible;
        /// An animation that ends plays from its start for each holder; an endless one shows the same frame to all.
        AnimFrameScheduler cursor;
        std::optional<int> shown;
        bool wasVisible = false;
    };
    /// A file with the reader that goes through it.
    struct Animation {
        std::shared_ptr<const std::string> file;
        std::unique_ptr<FrameReader> reader;
    };
    struct Decoded;

    Routine Load(AnimImageService& service, ImageRequest request);
    static Decoded Decode(std::shared_ptr<const std::string> file, bool animate, const std::stop_token& stop);
    Routine Upload(std::vector<Image> levels);
    Routine DecodeAll(std::shared_ptr<Animation> animation);
    /// Plays an animation that has too many frames to keep: they pass through one texture.
    Routine Stream(std::shared_ptr<Animation> animation);
    /// False when the holder is hidden, or shows the picture where nobody looks.
    bool IsWatched(const Holder& holder) const;
    int FrameFor(Holder& holder, int shared, double nowMs) const;

    std::map<int, std::shared_ptr<Holder>> holders;
    int lastId = 0;
    RoutineHandle loading;
    std::vector<TexturePtr> frames;
    std::shared_ptr<SvgPicture> svg;
    glm::vec2 size{0};
    Failure error;
    AnimTimeline timeline;
    AnimFrameScheduler sharedCursor;
    std::optional<int> streamedFrame;
    bool animated = false, needsLightGround = false, retain = false, seen = false;
};

} // namespace lumora
