#pragma once

#include "engine/base/HelperProgram.h"
#include "engine/base/Maths.h"
#include "engine/base/Workers.h"

#include <memory>
#include <string>

namespace lumora {

struct LottieBoard;

/// A Lottie file that a program of its own draws, as some files keep the renderer busy for ever and nothing could stop
/// it here. That program works ahead of the frame and is never waited for. Main thread only.
class LottieAnimation {
public:
    ~LottieAnimation();

    enum class State { Reading, Ready, Failed };
    /// Call this in each frame while waiting for the animation, or for a picture.
    State GetState();
    /// Why it has failed.
    const Failure& Error() const { return error; }

    // Valid as soon as the animation is ready.
    glm::vec2 size{0};
    int frameCount = 1;
    /// Seconds.
    double duration = 0;

    /// A place where a file is shown. Places with the same file share the animation.
    class View {
    public:
        explicit View(std::string json);
        View(const View&) = delete;
        View& operator=(const View&) = delete;
        ~View();
        LottieAnimation& Animation() const { return *animation; }

        /// The animation fills the picture, whatever its shape.
        void Ask(int frame, glm::ivec2 pixels);
        /// The last picture that was asked for, in the form for textures; null while it is being drawn. It is valid
        /// until the next Ask.
        const void* Drawn() const;

    private:
        std::shared_ptr<LottieAnimation> animation;
        size_t number = 0;
    };

    static constexpr int largestSide = 1024;
    /// Seconds that the processor may work on reading it, or on one picture.
    static inline unsigned patience = 8;

private:
    struct Drawer;
    explicit LottieAnimation(std::string json);
    static std::shared_ptr<LottieAnimation> Open(std::string json);
    void Fail(Failure reason);

    size_t file = 0;
    Pending<JobResult<std::shared_ptr<Drawer>>> starting;
    std::shared_ptr<Drawer> drawer;
    uint32_t viewsInUse = 0;
    State state = State::Reading;
    Failure error;
};

} // namespace lumora
