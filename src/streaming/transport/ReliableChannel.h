#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Acknowledged delivery to and from one other end of the stream link. A datagram goes out again under its own number
/// until it is acknowledged, and one that comes twice is told once.
class ReliableChannel {
public:
    /// Writes the next number into a datagram's header and keeps the datagram.
    void Number(std::string& datagram, double now);
    /// The other end has this one. Those before it are due again.
    void Acknowledge(uint16_t id);
    /// What was not acknowledged in time, at most so many.
    std::vector<std::string> TakeDue(double now, size_t most);
    /// Whether datagrams wait to be acknowledged.
    bool Waits() const { return !sent.empty(); }

    /// A datagram with a number has arrived: false when it did before. It must be acknowledged in either case.
    bool Receive(std::string_view datagram, double now);

    /// Numbers run from 1 up to the one below this.
    static constexpr uint16_t syncIDMax = 64511;

private:
    struct Sent {
        uint16_t id;
        std::string datagram;
        double first, due;
        bool again = false;
    };
    struct Received {
        uint16_t id;
        size_t content;
        double time;
    };
    uint16_t lastID = 0;
    std::deque<Sent> sent;
    std::deque<Received> received;
};

} // namespace lumora
