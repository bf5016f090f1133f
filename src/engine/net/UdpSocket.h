#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Sends and receives IPv4 datagrams, to everybody in the local network too ("255.255.255.255"). Any thread may use it
/// while another one closes it: a closed one sends and receives nothing.
class UdpSocket {
public:
    ~UdpSocket() { Close(); }

    /// Closes it first when it is open. Port 0 takes a free one.
    bool Open(int port = 0, std::string* error = nullptr);
    void Close();
    /// 0 when closed.
    int Port() const;
    /// Also receives what is sent to this group, and sends to groups, in the network in which this machine has the
    /// given address; without one, in the system's choice.
    void Join(const std::string& multicastAddress, const std::string& ownAddress = {});
    /// How many bytes the system keeps for it, of what leaves and of what nobody has received yet. The system has
    /// limits of its own.
    void SetBuffers(int sent, int received);

    /// False when it could not even leave this machine.
    bool Send(std::string_view data, const std::string& address, int port);

    struct Datagram {
        std::string data;
        std::string address;
        int port = 0;
    };
    /// Waits up to so many seconds; closing ends the wait.
    std::optional<Datagram> Receive(double seconds);

private:
    struct Handle;
    std::shared_ptr<Handle> Current() const;

    mutable std::mutex mutex;
    std::shared_ptr<Handle> handle;
};

} // namespace lumora
