#pragma once

#include "LUMO-Image-Core/AnimFrameScheduler.h"
#include "engine/graphics/FrameReader.h"
#include "engine/scene/Routine.h"
#include "images/AnimImageService.h"

namespace lumora {

/// One picture and all who hold it: loads it, and tells each of them which frame to show.
class AnimImagePlayer {
public:
    AnimImagePlayer(AnimImageService& service, const ImageRequest& request);
    ~AnimImagePlayer() { loading.Stop(); }

    int Subscribe(const ImageRequest& request, std::function<void(const ImageResult&)> onFrame);
    /// True when it was the last one.
    bool Unsubscribe(int id);
    /// Once a frame; false when there will be nothing new for those who hold it now.
    bool Publish();
    bool isBusy = false;

    bool Failed() const { return !error.empty(); }
    /// None for one that is not to be kept.
    std::optional<size_t> BytesToRetain() const;
    /// Its tour ends: it lasts as long as those who hold it now.
    void RetainNoLonger() { retain = false; }

private:
    struct Holder {
        std::function<void(const ImageResult&)> onFrame;
        std::function<bool()> isVisible;
        /// An animation that ends plays from its start for each holder; an endless one is the same for all.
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
    static Decoded Decode(std::shared_ptr<const std::string> file, bool animate);
    Routine Upload(std::vector<Image> levels);
    Routine DecodeAll(std::shared_ptr<Animation> animation);
    /// For one whose frames are too many to keep: they pass through one texture.
    Routine Stream(std::shared_ptr<Animation> animation);
    int FrameFor(Holder& holder, int shared, double nowMs) const;

    std::map<int, std::shared_ptr<Holder>> holders;
    int lastId = 0;
    RoutineHandle loading;
    std::vector<TexturePtr> frames;
    std::shared_ptr<SvgPicture> svg;
    glm::vec2 size{0};
    std::string error;
    AnimTimeline timeline;
    AnimFrameScheduler sharedCursor;
    std::optional<int> streamedFrame;
    bool animated = false, needsLightGround = false, retain = false, seen = false;
};

} // namespace lumora
