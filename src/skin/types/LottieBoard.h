#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

namespace lumora {

/// Memory that the player shares with the program that draws one Lottie file. It begins as nothing but zeros.
struct LottieBoard {
    static constexpr int largestSide = 1024, mostViews = 32;

    /// A place where the animation is shown. Neither side waits for the other: the player writes down what it wants and
    /// counts `asked` up, and the drawer makes `drawn` the same when the picture is there.
    struct View {
        std::atomic<uint32_t> asked, drawn;
        uint32_t frame, width, height;
        /// Red, green, blue, opacity; the bottom row first.
        alignas(4096) uint32_t pixels[size_t(largestSide) * largestSide];
    };

    enum class File : uint32_t { BeingRead, Read, Refused };
    std::atomic<File> file;
    uint32_t width, height, frameCount;
    double duration;

    /// Seconds of work after which the drawer gives up, and ends.
    uint32_t patience;
    /// Counted up with each thing that is asked for. Only while the drawer sleeps on it has it to be woken.
    std::atomic<uint32_t> orders, sleeping;
    View views[mostViews];
};

} // namespace lumora
