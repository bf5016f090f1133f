// Reads one Lottie file from its standard input and draws it for the player that has started it, onto the board that is
// its standard output. Some files keep the renderer busy for ever, and nothing can stop it: then this program ends, and
// costs that animation and nothing else.
#include "skin/types/LottieBoard.h"

#include <rlottie.h>

#include <linux/futex.h>
#include <string>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>
#include <vector>

using namespace lumora;

namespace {

void LimitThisProcess() {
    // A frame of the player comes first.
    setpriority(PRIO_PROCESS, 0, getpriority(PRIO_PROCESS, 0) + 5);
    for (auto [what, most] : {std::pair(RLIMIT_AS, rlim_t(2) << 30), {RLIMIT_CORE, 0}}) {
        rlimit limit{most, most};
        setrlimit(what, &limit);
    }
}

std::string ReadInput() {
    std::string text;
    char part[1 << 16];
    for (ssize_t count; (count = read(STDIN_FILENO, part, sizeof part)) > 0;) text.append(part, size_t(count));
    return text;
}

/// Counts the processor's work, so that a busy machine is no reason to give up. A program that exceeds the limit is
/// ended by the system.
void AllowSeconds(uint32_t seconds) {
    itimerval limit{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
}

/// The renderer gives words of opacity, red, green and blue, the top row first.
void Draw(rlottie::Animation& animation, LottieBoard::View& view) {
    static std::vector<uint32_t> words;
    size_t width = view.width, height = view.height;
    words.assign(width * height, 0);
    animation.renderSync(view.frame, {words.data(), width, height, width * 4}, false);
    const uint32_t* word = words.data();
    for (size_t y = height; y-- > 0;)
        for (uint32_t *to = view.pixels + y * width, *end = to + width; to < end; word++)
            *to++ = (*word & 0xff00ff00) | (*word >> 16 & 0xff) | (*word & 0xff) << 16;
}

/// While the animation plays, the player need not wake this program: that would take longer than drawing the picture.
void WaitForOrders(LottieBoard& board, uint32_t seen) {
    constexpr int naps = 60;
    for (int nap = 0; nap < naps; nap++) {
        if (board.orders != seen) return;
        usleep(2000);
    }
    board.sleeping = 1;
    timespec second{1, 0};
    syscall(SYS_futex, &board.orders, FUTEX_WAIT, seen, &second, nullptr, 0);
    board.sleeping = 0;
}

} // namespace

int main() {
    LimitThisProcess();
    const pid_t player = getppid();
    void* shared = mmap(nullptr, sizeof(LottieBoard), PROT_READ | PROT_WRITE, MAP_SHARED, STDOUT_FILENO, 0);
    if (shared == MAP_FAILED) return 1;
    auto& board = *static_cast<LottieBoard*>(shared);

    AllowSeconds(board.patience);
    auto animation = rlottie::Animation::loadFromData(ReadInput(), {}, {}, false);
    if (!animation) {
        board.file = LottieBoard::File::Refused;
        return 1;
    }
    size_t width = 0, height = 0;
    animation->size(width, height);
    board.width = uint32_t(width);
    board.height = uint32_t(height);
    board.frameCount = uint32_t(animation->totalFrame());
    board.duration = animation->duration();
    board.file = LottieBoard::File::Read;

    while (getppid() == player) {
        uint32_t seen = board.orders;
        for (auto& view : board.views) {
            uint32_t asked = view.asked;
            if (asked == view.drawn) continue;
            AllowSeconds(board.patience);
            Draw(*animation, view);
            view.drawn = asked;
        }
        AllowSeconds(0);
        WaitForOrders(board, seen);
    }
}
