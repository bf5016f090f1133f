/*
 * Copies one monitor's part of the X11 root window into an Image, with the cursor blended in if
 * wanted. The constructor opens a connection that lives as long as the reader, and fixes the
 * monitor's rectangle once; each capture asks the server for exactly that rectangle. The static
 * query opens a connection of its own and closes it again. Desktop coordinates count rows from the
 * top, the Image from the bottom, so both the copy and the cursor turn the rows over.
 */
#include "streaming/codecs/DesktopReader.h"

#include <xcb/randr.h>
#include <xcb/xcb.h>
#include <xcb/xfixes.h>

namespace lumora {

namespace {

/// An answer of the window system; null when it has refused.
template <class T> using Reply = std::unique_ptr<T, decltype([](void* reply) { free(reply); })>;

constexpr size_t mostMonitors = 8;

} // namespace

// Owns the connection. xcb_connect returns an object even when it fails, so the destructor must
// release it in either case; a null `root` is the mark of failure.
struct DesktopReader::Connection {
    Connection() : display(xcb_connect(nullptr, nullptr)) {
        if (!xcb_connection_has_error(display)) root = xcb_setup_roots_iterator(xcb_get_setup(display)).data;
    }
    ~Connection() { xcb_disconnect(display); }

    std::vector<Monitor> Monitors() const {
        std::vector<Monitor> monitors;
        if (!root) return monitors;
        Reply<xcb_randr_get_monitors_reply_t> reply(
            xcb_randr_get_monitors_reply(display, xcb_randr_get_monitors(display, root->root, 1), nullptr));
        if (reply)
            for (auto each = xcb_randr_get_monitors_monitors_iterator(reply.get());
                 each.rem && monitors.size() < mostMonitors; xcb_randr_monitor_info_next(&each))
                monitors.push_back({{each.data->x, each.data->y}, {each.data->width, each.data->height}});
        // Without an answer from RandR, or with an empty one, the whole screen counts as one
        // monitor. So the list is empty only when `root` is null.
        if (monitors.empty()) monitors.push_back({{0, 0}, {root->width_in_pixels, root->height_in_pixels}});
        return monitors;
    }

    xcb_connection_t* display;
    xcb_screen_t* root = nullptr;
};

std::vector<DesktopReader::Monitor> DesktopReader::Monitors() { return Connection().Monitors(); }

DesktopReader::DesktopReader(int monitor, bool showCursor)
    : connection(std::make_unique<Connection>()), showCursor(showCursor) {
    std::vector<Monitor> monitors = connection->Monitors();
    // Past this check `root` is not null, which Capture relies on.
    if (monitors.empty()) throw std::runtime_error("there is no desktop to take pictures of");
    // A negative number becomes a huge size_t, so -1 also selects the first monitor.
    place = monitors[size_t(monitor) < monitors.size() ? size_t(monitor) : 0];
    // The window system gives the cursor only to programs that have asked for its version before.
    Reply<xcb_xfixes_query_version_reply_t>(xcb_xfixes_query_version_reply(
        connection->display, xcb_xfixes_query_version(connection->display, 4, 0), nullptr));
}

DesktopReader::~DesktopReader() = default;

Image DesktopReader::Capture() {
    auto [display, root] = std::pair(connection->display, connection->root);
    Reply<xcb_get_image_reply_t> reply(
        xcb_get_image_reply(display,
                            xcb_get_image(display, XCB_IMAGE_FORMAT_Z_PIXMAP, root->root, int16_t(place.origin.x),
                                          int16_t(place.origin.y), uint16_t(place.size.x), uint16_t(place.size.y), ~0u),
                            nullptr));
    // Four bytes a pixel: 1920 by 1080 needs 8294400. A shorter answer is refused, because the
    // loop below reads exactly this many.
    size_t bytes = size_t(place.size.x) * size_t(place.size.y) * 4;
    if (!reply || size_t(xcb_get_image_data_length(reply.get())) < bytes)
        throw std::runtime_error("the window system gives no picture of its desktop");

    Image picture(place.size.x, place.size.y);
    const uint8_t* from = xcb_get_image_data(reply.get());
    // The answer starts with the top row, which belongs in the picture's last row.
    for (int y = picture.height - 1; y >= 0; y--)
        for (int x = 0; x < picture.width; x++, from += 4) {
            uint8_t* to = picture.Pixel(x, y);
            // Swaps blue, green, red into red, green, blue; the fourth byte is replaced by full
            // opacity.
            to[0] = from[2], to[1] = from[1], to[2] = from[0], to[3] = 255;
        }
    if (showCursor) DrawCursor(picture);
    return picture;
}

void DesktopReader::DrawCursor(Image& picture) const {
    xcb_connection_t* display = connection->display;
    Reply<xcb_xfixes_get_cursor_image_reply_t> cursor(
        xcb_xfixes_get_cursor_image_reply(display, xcb_xfixes_get_cursor_image(display), nullptr));
    if (!cursor) return;
    const uint32_t* from = xcb_xfixes_get_cursor_image_cursor_image(cursor.get());
    // The hot spot is the pixel that points. With the pointer at x 2000, a hot spot of 4 and a
    // monitor that begins at 1920, the cursor image begins at column 76.
    glm::ivec2 corner = glm::ivec2(cursor->x - cursor->xhot, cursor->y - cursor->yhot) - place.origin;
    for (int row = 0; row < cursor->height; row++)
        for (int column = 0; column < cursor->width; column++) {
            // Must advance before the test below, so that pixels outside the monitor are still
            // consumed.
            uint32_t ink = *from++;
            glm::ivec2 at(corner.x + column, picture.height - 1 - corner.y - row);
            if (at.x < 0 || at.y < 0 || at.x >= picture.width || at.y >= picture.height) continue;
            uint8_t* to = picture.Pixel(at.x, at.y);
            for (int i = 0; i < 3; i++)
                to[i] = uint8_t((ink >> (16 - 8 * i) & 255) + to[i] * (255 - (ink >> 24)) / 255);
        }
}

} // namespace lumora
