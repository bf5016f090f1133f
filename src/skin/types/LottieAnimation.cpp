#include "skin/types/LottieAnimation.h"

#include "skin/types/LottieFile.h"

#include <rlottie.h>

#include <condition_variable>
#include <cstdio>
#include <deque>
#include <mutex>
#include <set>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace lumora {

namespace {

class LottieThread {
public:
    static LottieThread& Get() {
        static auto* only = new LottieThread; // never ends: its threads may outlast the program's end
        return *only;
    }

    template <class F, class T = std::invoke_result_t<F>> Pending<JobResult<T>> Run(size_t file, F work) {
        auto [pending, giver] = Pending<JobResult<T>>::Create();
        auto result = std::make_shared<JobResult<T>>();
        auto end = [giver = giver, result](std::string error) {
            PostToMain([=] { giver.Give(error.empty() ? std::move(*result) : JobResult<T>{{}, error}); });
        };
        Add({file,
             [giver = giver, result, work = std::move(work)] {
                 if (giver.Wanted()) result->value = work();
             },
             end});
        return pending;
    }

    void Watch() {
        std::lock_guard lock(mutex);
        if (!current || std::chrono::steady_clock::now() - began < LottieAnimation::patience) return;
        hopeless.insert(current->file);
        std::exchange(current, nullptr)->end(tooSlow);
        Start();
    }

private:
    static constexpr const char* tooSlow = "it takes too long to draw";
    struct Job {
        size_t file;
        std::function<void()> work;
        std::function<void(std::string error)> end;
    };

    /// The renderer waits for its own threads when the program ends. What belongs to the main thread ends before that.
    struct Farewell {
        ~Farewell() {
            if (Get().Finish()) return;
            on_exit([](int status, void*) { std::fflush(nullptr), _exit(status); }, nullptr);
        }
    };
    /// False when a thread is still drawing.
    bool Finish() {
        std::unique_lock lock(mutex);
        jobs.clear();
        return changed.wait_for(lock, std::chrono::milliseconds(500), [this] { return busyThreads == 0; });
    }

    void Add(Job job) {
        thread_local Farewell farewell;
        std::lock_guard lock(mutex);
        jobs.push_back(std::move(job));
        if (lastThread == 0) Start();
        changed.notify_all();
    }

    void Start() { std::thread(&LottieThread::Work, this, ++lastThread).detach(); }

    void Work(int number) {
        // A frame comes first. On Linux this is said of the one thread, and of those that it starts.
        setpriority(PRIO_PROCESS, 0, getpriority(PRIO_PROCESS, 0) + 5);
        for (std::unique_lock lock(mutex); number == lastThread;) {
            changed.wait(lock, [this] { return !jobs.empty(); });
            Job job = std::move(jobs.front());
            jobs.pop_front();
            if (hopeless.contains(job.file))
                job.end(tooSlow);
            else
                Do(job, lock);
        }
    }

    void Do(Job& job, std::unique_lock<std::mutex>& lock) {
        current = &job;
        began = std::chrono::steady_clock::now();
        busyThreads++;
        lock.unlock();
        std::string error;
        try {
            std::exchange(job.work, nullptr)();
        } catch (const std::exception& problem) {
            error = problem.what();
        }
        lock.lock();
        busyThreads--;
        changed.notify_all();
        if (current == &job) std::exchange(current, nullptr)->end(error);
    }

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<Job> jobs;
    /// That of the last thread; the others have been given up.
    Job* current = nullptr;
    std::chrono::steady_clock::time_point began;
    int lastThread = 0, busyThreads = 0;
    std::set<size_t> hopeless;
};

/// The renderer gives words of opacity, red, green and blue, the top row first.
void CopyLottieFrame(const std::vector<uint32_t>& words, Image& image) {
    const uint32_t* word = words.data();
    for (int y = image.height - 1; y >= 0; y--)
        for (uint8_t *to = image.Pixel(0, y), *end = to + 4 * image.width; to < end; word++)
            for (int shift : {16, 8, 0, 24}) *to++ = uint8_t(*word >> shift);
}

} // namespace

LottieAnimation::~LottieAnimation() = default;

Pending<JobResult<LottieAnimation::Shared>> LottieAnimation::Read(std::string json) {
    size_t file = std::hash<std::string>()(json);
    return LottieThread::Get().Run(file, [file, json = std::move(json)] {
        auto read = std::make_shared<LottieAnimation>();
        read->file = file;
        read->animation = rlottie::Animation::loadFromData(PrepareLottie(json), {}, {}, false);
        if (!read->animation) throw std::runtime_error("it is no animation");
        size_t width = 0, height = 0;
        read->animation->size(width, height);
        read->size = {width, height};
        read->frameCount = int(std::clamp<size_t>(read->animation->totalFrame(), 1, 1 << 24));
        read->duration = read->animation->duration();
        if (!std::isfinite(read->duration) || read->duration < 0) read->duration = 0;
        return read;
    });
}

Pending<JobResult<Image>> LottieAnimation::Draw(int frame, glm::ivec2 pixels, Image used) {
    auto image = std::make_shared<Image>(std::move(used));
    return LottieThread::Get().Run(file, [self = shared_from_this(), frame, pixels, image] {
        size_t width = size_t(pixels.x), height = size_t(pixels.y);
        std::vector<uint32_t> words(width * height);
        self->animation->renderSync(size_t(frame), {words.data(), width, height, width * 4}, false);
        if (pixels != glm::ivec2(image->width, image->height) || image->Empty()) *image = Image(pixels.x, pixels.y);
        CopyLottieFrame(words, *image);
        return std::move(*image);
    });
}

void LottieAnimation::Watch() { LottieThread::Get().Watch(); }

} // namespace lumora
