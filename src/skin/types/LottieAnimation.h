#pragma once

#include "engine/base/Workers.h"
#include "engine/graphics/Image.h"

#include <chrono>
#include <memory>
#include <string>

namespace rlottie {
class Animation;
}

namespace lumora {

/// A Lottie file that has been read. All of them are read and drawn by one thread of their own, as some files keep the
/// renderer busy for ever and nothing can stop it: that thread is left behind then, and no worker is lost.
class LottieAnimation : public std::enable_shared_from_this<LottieAnimation> {
public:
    using Shared = std::shared_ptr<LottieAnimation>;
    static Pending<JobResult<Shared>> Read(std::string json);
    /// It fills the picture, whatever that one's shape. One that has been used is drawn into again, so that the main
    /// thread need not free it.
    Pending<JobResult<Image>> Draw(int frame, glm::ivec2 pixels, Image used = {});
    /// Whoever waits for one of those calls this in each frame. After `patience` the work that is under way fails, and
    /// so does all further work on its file.
    static void Watch();
    static inline std::chrono::milliseconds patience{8000};

    ~LottieAnimation();
    glm::vec2 size{0};
    int frameCount = 1;
    /// Seconds.
    double duration = 0;

private:
    std::unique_ptr<rlottie::Animation> animation;
    /// Tells its file from others.
    size_t file = 0;
};

} // namespace lumora
