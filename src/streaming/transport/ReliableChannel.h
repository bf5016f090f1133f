#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Reliable delivery to and from another end of the stream link. A datagram is sent again under the same number until
/// it is acknowledged, and a repeated one is reported once.
class ReliableChannel {
public:
    /// Writes the next number into a datagram's header and keeps the datagram.
    void Number(std::string& datagram, double now);
    /// The other end has received this datagram. Earlier ones without an acknowledgement are sent again at once.
    void Acknowledge(uint16_t id);
    /// Datagrams that were not acknowledged in time, at most `most`.
    std::vector<std::string> TakeDue(double now, size_t most);
    /// Whether datagrams wait to be acknowledged.
    bool Waits() const { return !sent.empty(); }

    /// Takes the number of a received datagram. False when the datagram is a repetition; it must be acknowledged all
    /// the same.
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
