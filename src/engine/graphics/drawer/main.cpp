// Draws SVG pictures for the player that has started this program, one after another. A picture that crashes the
// renderer or keeps it busy ends the program; the player starts another one.
#include "engine/graphics/drawer/SvgOrder.h"

#include <fontconfig/fontconfig.h>
#include <librsvg/rsvg.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <poll.h>
#include <set>
#include <string>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>
#include <vector>

using namespace lumora;

namespace {

constexpr int secondsForPicture = 8, secondsWithoutOrder = 20;

void LimitThisProcess() {
    // Lower priority than the player, so that its frames come first.
    setpriority(PRIO_PROCESS, 0, getpriority(PRIO_PROCESS, 0) + 5);
    for (auto [what, most] : {std::pair(RLIMIT_AS, rlim_t(2) << 30), {RLIMIT_CORE, 0}}) {
        rlimit limit{most, most};
        setrlimit(what, &limit);
    }
}

/// Limits the processor time, and not the real time, so that a busy machine does no harm. The system ends the program
/// when it exceeds the limit.
void AllowSeconds(int seconds) {
    itimerval limit{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
}

/// Ends the program when the player has closed the connection.
void Receive(void* to, size_t size) {
    for (auto* at = static_cast<char*>(to); size > 0;) {
        ssize_t count = recv(STDIN_FILENO, at, size, 0);
        if (count <= 0) _exit(0);
        at += count;
        size -= size_t(count);
    }
}

void Send(const void* from, size_t size) {
    for (auto* at = static_cast<const char*>(from); size > 0;) {
        ssize_t count = send(STDIN_FILENO, at, size, MSG_NOSIGNAL);
        if (count <= 0) _exit(0);
        at += count;
        size -= size_t(count);
    }
}

std::string ReceiveText(size_t length) {
    std::string text(length, 0);
    Receive(text.data(), length);
    return text;
}

void UseFonts(const std::string& places) {
    static std::set<std::string> known;
    for (size_t start = 0, end; (end = places.find('\n', start)) != places.npos; start = end + 1) {
        std::string place = places.substr(start, end - start);
        if (!known.insert(place).second) continue;
        auto* path = reinterpret_cast<const FcChar8*>(place.c_str());
        if (place.ends_with('/'))
            FcConfigAppFontAddDir(nullptr, path);
        else
            FcConfigAppFontAddFile(nullptr, path);
    }
}

struct Free {
    void operator()(void* object) const { g_object_unref(object); }
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
};

void Refuse(GError* error) {
    std::string reason = error ? error->message : "unknown error";
    g_clear_error(&error);
    reason.resize(std::min<size_t>(reason.size(), SvgAnswer::longestReason));
    SvgAnswer answer{0, 0, uint32_t(reason.size())};
    Send(&answer, sizeof answer);
    Send(reason.data(), reason.size());
}

SvgAnswer SizeOf(RsvgHandle* picture) {
    gboolean hasBox = false;
    RsvgRectangle box{};
    rsvg_handle_get_intrinsic_dimensions(picture, nullptr, nullptr, nullptr, nullptr, &hasBox, &box);
    if (!hasBox) rsvg_handle_get_intrinsic_size_in_pixels(picture, &box.width, &box.height);
    return {float(box.width), float(box.height), 0};
}

/// Converts the renderer's words of opacity, red, green and blue, which have the top row first.
void SendPixels(const std::vector<uint32_t>& words, size_t width, size_t height) {
    std::vector<uint32_t> pixels(words.size());
    for (size_t y = 0; y < height; y++) {
        const uint32_t* word = &words[(height - 1 - y) * width];
        for (uint32_t *to = &pixels[y * width], *end = to + width; to < end; word++)
            *to++ = (*word & 0xff00ff00) | (*word >> 16 & 0xff) | (*word & 0xff) << 16;
    }
    Send(pixels.data(), pixels.size() * sizeof(uint32_t));
}

void Answer(const SvgOrder& order, const std::string& text) {
    GError* error = nullptr;
    // The picture has no address of its own, so it can't refer to other files.
    std::unique_ptr<RsvgHandle, Free> picture(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), &error));
    if (!picture) return Refuse(error);
    SvgAnswer answer = SizeOf(picture.get());
    if (order.width <= 0) return Send(&answer, sizeof answer);

    std::vector<uint32_t> words(size_t(order.width) * size_t(order.height));
    {
        std::unique_ptr<cairo_surface_t, Free> surface(
            cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(words.data()), CAIRO_FORMAT_ARGB32,
                                                order.width, order.height, order.width * 4));
        std::unique_ptr<cairo_t, Free> cairo(cairo_create(surface.get()));
        RsvgRectangle place{0, 0, double(order.width), double(order.height)};
        if (!rsvg_handle_render_document(picture.get(), cairo.get(), &place, &error)) return Refuse(error);
    }
    Send(&answer, sizeof answer);
    SendPixels(words, size_t(order.width), size_t(order.height));
}

} // namespace

int main() {
    LimitThisProcess();
    pollfd link{STDIN_FILENO, POLLIN, 0};
    while (poll(&link, 1, 1000 * secondsWithoutOrder) > 0) {
        SvgOrder order;
        Receive(&order, sizeof order);
        std::string fonts = ReceiveText(order.fontsLength), text = ReceiveText(order.textLength);
        AllowSeconds(secondsForPicture);
        UseFonts(fonts);
        Answer(order, text);
        AllowSeconds(0);
    }
    _exit(0);
}
