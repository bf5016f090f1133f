#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Sends and receives IPv4 datagrams, to everybody in the local network too ("255.255.255.255"). To IPv6 addresses it
/// only sends. Any thread may use the socket while another one closes it: a closed socket sends and receives nothing.
class UdpSocket {
public:
    ~UdpSocket() { Close(); }

    /// Closes the socket first when it is open. Port 0 takes a free one.
    bool Open(int port = 0, std::string* error = nullptr);
    void Close();
    /// The socket's port; 0 when it is closed.
    int Port() const;
    /// Joins a multicast group, to receive what is sent to it and to send to groups. `ownAddress` chooses the network
    /// by this machine's address in it; without one the system chooses.
    void Join(const std::string& multicastAddress, const std::string& ownAddress = {});
    /// Sets how many bytes the system buffers for sending, and of datagrams that have not been read yet. The system has
    /// limits of its own.
    void SetBuffers(int sent, int received);

    /// False when the datagram could not even leave this machine.
    bool Send(std::string_view data, const std::string& address, int port);

    struct Datagram {
        std::string data;
        std::string address;
        int port = 0;
        /// Sent to everybody in the network or in a group, and not to this machine alone.
        bool toAll = false;
    };
    /// Waits up to this many seconds for a datagram; closing the socket ends the wait.
    std::optional<Datagram> Receive(double seconds);

private:
    struct Handle;
    std::shared_ptr<Handle> Current() const;

    mutable std::mutex mutex;
    std::shared_ptr<Handle> handle;
};

} // namespace lumora
