#include "engine/graphics/Svg.h"

#include "engine/base/HelperProgram.h"
#include "engine/base/Workers.h"
#include "engine/graphics/drawer/SvgOrder.h"

#include <condition_variable>
#include <csignal>
#include <map>
#include <mutex>
#include <optional>
#include <poll.h>
#include <sys/socket.h>
#include <system_error>
#include <thread>
#include <unistd.h>

namespace lumora {

namespace {

/// The drawing program, and the socket that leads to it.
class SvgDrawer {
public:
    SvgDrawer() {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
            throw std::system_error(errno, std::generic_category());
        link = ends[0];
        try {
            program.Start("lumora-draw-svg", ends[1]);
        } catch (...) {
            close(ends[0]);
            close(ends[1]);
            throw;
        }
        close(ends[1]);
    }
    SvgDrawer(const SvgDrawer&) = delete;
    ~SvgDrawer() { close(link); }

    // Send and Receive return false when the program has ended or HangUp was called.
    bool Send(const void* from, size_t size) {
        for (auto* at = static_cast<const char*>(from); size > 0;) {
            ssize_t count = send(link, at, size, MSG_NOSIGNAL);
            if (count <= 0) return false;
            at += count;
            size -= size_t(count);
        }
        return true;
    }
    bool Receive(void* to, size_t size) {
        for (auto* at = static_cast<char*>(to); size > 0;) {
            ssize_t count = recv(link, at, size, 0);
            if (count <= 0) return false;
            at += count;
            size -= size_t(count);
        }
        return true;
    }
    bool HasAnswer(int milliseconds) {
        pollfd waiting{link, POLLIN, 0};
        return poll(&waiting, 1, milliseconds) != 0;
    }
    /// Ends all waiting for an answer; the program then ends too. May be called on any thread.
    void HangUp() { shutdown(link, SHUT_RDWR); }

    /// The signal that has ended the program, or 0. Call this after the connection has ended: then it takes no time.
    int EndingSignal() {
        int signal = 0;
        for (int patience = 500; !program.HasEnded(signal); patience--) {
            if (patience == 0) return program.Kill(), SIGKILL;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return signal;
    }

private:
    HelperProgram program;
    int link;
};

/// Keeps the drawing programs for the next picture, since a skin has hundreds of small ones. Programs that are idle for
/// long end by themselves.
class SvgDrawers {
public:
    static SvgDrawers& Get() {
        static auto* drawers = new SvgDrawers; // never destroyed: the last workers may still draw
        return *drawers;
    }

    std::unique_ptr<SvgDrawer> Take(const std::stop_token& stop) {
        std::unique_lock lock(mutex);
        auto someAreFree = [this] { return inUse < most; };
        // After a short wait, this worker's place is given to another job.
        if (!given.wait_for(lock, stop, std::chrono::milliseconds(50), someAreFree)) {
            lock.unlock();
            Workers::Pause pause;
            lock.lock();
            given.wait(lock, stop, someAreFree);
        }
        if (stop.stop_requested()) throw std::runtime_error("it is no longer wanted");
        inUse++;
        if (idle.empty()) return nullptr;
        auto drawer = std::move(idle.back());
        idle.pop_back();
        return drawer;
    }
    /// `drawer` is null when the program has ended.
    void GiveBack(std::unique_ptr<SvgDrawer> drawer) {
        {
            std::lock_guard lock(mutex);
            inUse--;
            if (drawer) idle.push_back(std::move(drawer));
        }
        given.notify_one();
    }

    std::mutex mutex;
    std::string fonts;
    /// The reason why a picture could not be drawn, by picture and size. So a bad file is not tried again for each of a
    /// hundred clones.
    std::map<size_t, std::string> hopeless;

private:
    static constexpr int most = 8;
    std::condition_variable_any given;
    std::vector<std::unique_ptr<SvgDrawer>> idle;
    int inUse = 0;
};

/// Borrows a drawing program for one picture.
struct BorrowedDrawer {
    std::unique_ptr<SvgDrawer> drawer;
    explicit BorrowedDrawer(const std::stop_token& stop) : drawer(SvgDrawers::Get().Take(stop)) {}
    BorrowedDrawer(const BorrowedDrawer&) = delete;
    ~BorrowedDrawer() { SvgDrawers::Get().GiveBack(std::move(drawer)); }
};

[[noreturn]] void NoSvg(const std::string& reason) {
    throw Failed(Failure::Kind::Damaged, "the SVG picture can't be drawn: " + reason);
}

/// Returns false when the program has ended before it could answer.
bool Ask(SvgDrawer& drawer, const SvgOrder& order, std::string_view fonts, std::string_view svg, SvgAnswer& answer,
         Image& image) {
    if (!drawer.Send(&order, sizeof order) || !drawer.Send(fonts.data(), fonts.size()) ||
        !drawer.Send(svg.data(), svg.size()))
        return false;
    std::optional<Workers::Pause> pause;
    if (constexpr int usual = 50; !drawer.HasAnswer(usual)) pause.emplace();
    if (!drawer.Receive(&answer, sizeof answer)) return false;
    if (answer.reasonLength > SvgAnswer::longestReason) return false;
    if (std::string reason(answer.reasonLength, 0); !reason.empty()) {
        if (!drawer.Receive(reason.data(), reason.size())) return false;
        NoSvg(reason);
    }
    if (order.width > 0) image = Image(order.width, order.height);
    return drawer.Receive(image.pixels.data(), image.pixels.size());
}

SvgAnswer Order(std::string_view svg, int width, int height, Image& image, const std::stop_token& stop) {
    SvgDrawers& drawers = SvgDrawers::Get();
    size_t key = std::hash<std::string_view>()(svg) ^ size_t(width) << 32 ^ size_t(height);
    std::string fonts;
    {
        std::lock_guard lock(drawers.mutex);
        if (auto known = drawers.hopeless.find(key); known != drawers.hopeless.end()) NoSvg(known->second);
        // Only pictures with texts need the fonts: searching them takes longer than drawing an icon.
        if (svg.find("<text") != svg.npos || svg.find(":text") != svg.npos) fonts = drawers.fonts;
    }
    SvgOrder order{width, height, uint32_t(fonts.size()), uint32_t(svg.size())};
    BorrowedDrawer borrowed(stop);
    while (true) {
        SvgAnswer answer{};
        bool isNew = !borrowed.drawer;
        if (isNew) borrowed.drawer = std::make_unique<SvgDrawer>();
        {
            std::stop_callback hangUp(stop, [&] { borrowed.drawer->HangUp(); });
            if (Ask(*borrowed.drawer, order, fonts, svg, answer, image)) return answer;
        }
        auto ended = std::move(borrowed.drawer);
        if (stop.stop_requested()) throw std::runtime_error("it is no longer wanted");
        int signal = ended->EndingSignal();
        // A program that had been idle for too long has ended by itself: start a new one.
        if (signal == 0 && !isNew) continue;
        std::string reason = signal == SIGPROF ? "it takes too long" : "its file is damaged";
        std::lock_guard lock(drawers.mutex);
        drawers.hopeless[key] = reason;
        NoSvg(reason);
    }
}

} // namespace

glm::vec2 Svg::ReadSize(std::string_view svg, std::stop_token stop) {
    Image none;
    SvgAnswer box = Order(svg, 0, 0, none, stop);
    return box.width > 0 && box.height > 0 ? glm::clamp(glm::vec2(box.width, box.height), 1e-3f, 1e6f) : glm::vec2(100);
}

Image Svg::Draw(std::string_view svg, int width, int height, std::stop_token stop) {
    Image image;
    if (width > 0 && height > 0) Order(svg, width, height, image, stop);
    return image;
}

void Svg::UseFonts(std::vector<std::string> places) {
    std::string lines;
    for (auto& place : places) lines += place + "\n";
    std::lock_guard lock(SvgDrawers::Get().mutex);
    SvgDrawers::Get().fonts = std::move(lines);
}

} // namespace lumora
