#include "skin/types/LottieAnimation.h"

#include "engine/base/MemoryFile.h"
#include "skin/types/LottieBoard.h"
#include "skin/types/LottieFile.h"

#include <bit>
#include <csignal>
#include <linux/futex.h>
#include <map>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <system_error>
#include <unistd.h>
#include <vector>

namespace lumora {

namespace {

/// The animations that are shown now, by their files.
std::map<size_t, std::weak_ptr<LottieAnimation>> openLottieFiles;

/// Files that could not be shown, with the reasons: so such a file is not tried for each of a hundred clones.
std::map<size_t, Failure> hopelessLottieFiles;

} // namespace

/// The program, and the memory that is shared with it.
struct LottieAnimation::Drawer {
    struct Unmap {
        void operator()(LottieBoard* board) const { munmap(board, sizeof(LottieBoard)); }
    };
    std::unique_ptr<LottieBoard, Unmap> board;
    HelperProgram program;

    Drawer(const std::string& json, unsigned patience) {
        MemoryFile shared(sizeof(LottieBoard)), input(json);
        void* memory = mmap(nullptr, sizeof(LottieBoard), PROT_READ | PROT_WRITE, MAP_SHARED, shared.Number(), 0);
        if (memory == MAP_FAILED) throw std::system_error(errno, std::generic_category());
        board.reset(static_cast<LottieBoard*>(memory));
        board->patience = patience;
        program.Start("lumora-draw-lottie", input.Number(), shared.Number());
    }

    void Order() {
        board->orders++;
        if (board->sleeping) syscall(SYS_futex, &board->orders, FUTEX_WAKE, 1, nullptr, nullptr, 0);
    }

    /// Lets a drawer end by itself, without waiting for it.
    static void Dismiss(std::shared_ptr<Drawer> drawer) {
        static std::vector<std::shared_ptr<Drawer>> leaving;
        if (drawer) {
            drawer->board.reset();
            drawer->program.Kill(false);
            leaving.push_back(std::move(drawer));
        }
        std::erase_if(leaving, [](auto& each) {
            int signal = 0;
            return each->program.HasEnded(signal) || !each->program.Started();
        });
    }
};

std::shared_ptr<LottieAnimation> LottieAnimation::Open(std::string json) {
    size_t file = std::hash<std::string>()(json);
    std::shared_ptr<LottieAnimation> known = openLottieFiles[file].lock();
    if (known && known->state != State::Failed && std::popcount(known->viewsInUse) < LottieBoard::mostViews)
        return known;
    std::shared_ptr<LottieAnimation> opened(new LottieAnimation(std::move(json)));
    openLottieFiles[file] = opened;
    return opened;
}

LottieAnimation::LottieAnimation(std::string json) : file(std::hash<std::string>()(json)) {
    if (auto known = hopelessLottieFiles.find(file); known != hopelessLottieFiles.end())
        Fail(known->second);
    else
        starting = Workers::Run([json = std::move(json), patience = patience](std::stop_token) {
            return std::make_shared<Drawer>(PrepareLottie(json), patience);
        });
}

LottieAnimation::~LottieAnimation() {
    Drawer::Dismiss(std::move(drawer));
    if (auto own = openLottieFiles.find(file); own != openLottieFiles.end() && own->second.expired())
        openLottieFiles.erase(own);
}

void LottieAnimation::Fail(Failure reason) {
    state = State::Failed;
    error = std::move(reason);
}

LottieAnimation::State LottieAnimation::GetState() {
    if (!drawer && state == State::Reading && starting.Ready()) {
        auto started = starting.Take();
        if (!started) Fail(started.error);
        if (started) drawer = std::move(*started);
    }
    if (!drawer || state == State::Failed) return state;

    const LottieBoard& board = *drawer->board;
    if (state == State::Reading && board.file == LottieBoard::File::Read) {
        state = State::Ready;
        size = {board.width, board.height};
        frameCount = int(std::clamp<uint32_t>(board.frameCount, 1, 1 << 24));
        duration = std::isfinite(board.duration) ? std::max(board.duration, 0.0) : 0;
    }
    int signal = 0;
    if (!drawer->program.HasEnded(signal)) return state;
    if (board.file == LottieBoard::File::Refused) {
        Fail({Failure::Kind::UnknownKind, "it is no animation"});
    } else {
        Fail({Failure::Kind::Damaged, signal == SIGPROF ? "it takes too long to draw" : ""});
        hopelessLottieFiles[file] = error;
    }
    return state;
}

LottieAnimation::View::View(std::string json) : animation(Open(std::move(json))) {
    number = size_t(std::countr_one(animation->viewsInUse));
    animation->viewsInUse |= 1u << number;
}

LottieAnimation::View::~View() { animation->viewsInUse &= ~(1u << number); }

void LottieAnimation::View::Ask(int frame, glm::ivec2 pixels) {
    LottieBoard::View& view = animation->drawer->board->views[number];
    view.frame = uint32_t(frame);
    view.width = uint32_t(std::clamp(pixels.x, 1, largestSide));
    view.height = uint32_t(std::clamp(pixels.y, 1, largestSide));
    view.asked++;
    animation->drawer->Order();
}

const void* LottieAnimation::View::Drawn() const {
    const LottieBoard::View& view = animation->drawer->board->views[number];
    return view.asked == view.drawn ? view.pixels : nullptr;
}

} // namespace lumora
