#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace lumora {

/// How a packet is delivered.
enum class Delivery : uint8_t {
    Reliable, ///< arrives, in order
    Newest,   ///< may be lost; an older one never follows a newer one
    Voice,    ///< may be lost, and may come in another order: the receiver sorts them
};

/// Carries packets between a server and its clients, over ENet and IPv4. Both sides ask once a frame for what has
/// happened. The link does not look into the packets.
class PeerLink {
public:
    /// The largest packet that is sent, and the most bytes that a stranger can make us keep at a time.
    static constexpr size_t largestPacket = 64 * 1024;
    static constexpr int mostPeers = 250;
    /// How many strangers may have the same address.
    static constexpr int mostStrangersOfAddress = 100;

    PeerLink();
    ~PeerLink();

    /// Opens the link as a server; false, with the reason, when the port is taken.
    bool Listen(int port, std::string* error = nullptr);
    /// Opens the link as a client. `address` is an IPv4 one. An event tells whether the server was reached.
    bool Connect(const std::string& address, int port, std::string* error = nullptr);
    /// Tells the other side, and closes the link.
    void Close();
    bool IsOpen() const;
    int Port() const;

    struct Event {
        enum class Kind { Connected, Lost, Packet } kind = Kind::Lost;
        /// A number from 1 that is never given to another peer of this link. For a client, the server is 1.
        int peer = 0;
        std::string packet;
        Delivery delivery = Delivery::Reliable;
    };
    std::optional<Event> Next();

    void Send(int peer, std::string_view packet, Delivery delivery = Delivery::Reliable) {
        Send(std::span(&peer, 1), packet, delivery);
    }
    /// Peers that have gone are left out.
    void Send(std::span<const int> peers, std::string_view packet, Delivery delivery = Delivery::Reliable);
    /// Sends waiting packets at once.
    void Flush();
    /// Tells which peers are no strangers. A whole class may have one address, that of its router.
    void LetIn(std::span<const int> known);
    /// Ends the connection after everything that was sent has arrived.
    void Disconnect(int peer);
    /// Ends the connection at once, without an event.
    void Forget(int peer);

    /// An address such as "192.168.1.20"; empty once the peer has gone.
    std::string AddressOf(int peer) const;
    /// Real seconds since the peer's last sign of life.
    double SilenceOf(int peer) const;
    /// Bytes since the link was opened, including those that the transport adds.
    uint64_t BytesSent() const;

private:
    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
