#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The last chunks of a picture stream, for stations that have missed some. Other devices send none again, and ignore
/// the request.
class SentChunks {
public:
    /// How many frames are kept, and how far back a station may ask.
    static constexpr int frames = 30;

    void Keep(std::string chunk);
    /// Returns the chunks for which this datagram asks, to be sent again; none when it is no request. Where too much is
    /// lost, these are only the first ones, so that they crowd out neither each other nor the picture.
    std::vector<std::string> Find(std::string_view datagram);

    /// The bytes of a frame from `from` to before `to`.
    struct Part {
        uint16_t frame = 0;
        uint32_t from = 0, to = 0;
    };
    /// So many fit a datagram.
    static constexpr size_t mostParts = 100;
    /// The datagram that asks for these parts.
    static std::string Request(const std::vector<Part>& parts);

private:
    struct Sent {
        uint16_t frame;
        uint32_t offset;
        std::string chunk;
    };
    std::deque<Sent> sent;
    /// How many chunks may be sent again now. After a quiet time, so many may be at once.
    static constexpr double mostAtOnce = 150;
    double allowed = mostAtOnce;
};

} // namespace lumora
