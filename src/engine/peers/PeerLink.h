#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace lumora {

/// How a packet travels.
enum class Delivery : uint8_t {
    Reliable, ///< arrives, in order
    Newest,   ///< may be lost; an older one never follows a newer one
    Voice,    ///< may be lost, and may come in another order: the receiver sorts them
};

/// Carries packets between a server and its clients, over ENet and IPv4. Either side asks for what has happened once a
/// frame. It knows nothing of what it carries.
class PeerLink {
public:
    /// What a stranger may make us keep in memory at a time, and the largest packet that is sent.
    static constexpr size_t largestPacket = 64 * 1024;
    static constexpr int mostPeers = 250;

    PeerLink();
    ~PeerLink();

    /// As a server; false, with the reason, when the port is taken.
    bool Listen(int port, std::string* error = nullptr);
    /// As a client. `address` is an IPv4 one. Whether it was reached is told by an event.
    bool Connect(const std::string& address, int port, std::string* error = nullptr);
    /// Tells the others, and ends.
    void Close();
    bool IsOpen() const;
    int Port() const;

    struct Event {
        enum class Kind { Connected, Lost, Packet } kind = Kind::Lost;
        /// A number from 1 that no other peer of this link ever has. A client's server is 1.
        int peer = 0;
        std::string packet;
        Delivery delivery = Delivery::Reliable;
    };
    std::optional<Event> Next();

    void Send(int peer, std::string_view packet, Delivery delivery = Delivery::Reliable) {
        Send(std::span(&peer, 1), packet, delivery);
    }
    /// Who has gone gets nothing.
    void Send(std::span<const int> peers, std::string_view packet, Delivery delivery = Delivery::Reliable);
    /// What was sent leaves at once.
    void Flush();
    /// After everything that was sent has arrived.
    void Disconnect(int peer);
    /// At once, and without an event.
    void Forget(int peer);

    /// "192.168.1.20"; empty once it has gone.
    std::string AddressOf(int peer) const;
    /// Real seconds since a sign of life.
    double SilenceOf(int peer) const;
    /// Bytes since it was opened, with what the transport adds.
    uint64_t BytesSent() const;

private:
    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
