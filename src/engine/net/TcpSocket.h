#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// A TCP connection over IPv4, or the port at which others connect. Nothing here waits: it is asked again and again,
/// once a frame, say.
class TcpSocket {
public:
    ~TcpSocket() { Close(); }
    TcpSocket() = default;
    TcpSocket(const TcpSocket&) = delete;

    /// Port 0 takes a free one.
    bool Listen(int port, std::string* error = nullptr);
    /// The next one that has connected; null: nobody.
    std::unique_ptr<TcpSocket> Accept();
    /// It is under way then, and fails by being closed.
    bool Connect(const std::string& address, int port);
    void Close();

    bool IsOpen() const { return socket >= 0; }
    bool IsConnected();
    int Port() const;
    /// Who is at the other end.
    std::string PeerAddress() const;

    /// Keeps what the other end is not ready for. One that takes nothing for too long is closed.
    void Send(std::string_view data);
    /// What has arrived since the last call, perhaps nothing. None: the connection has ended.
    std::optional<std::string> Receive();

private:
    bool Open();
    int socket = -1;
    bool connected = false;
    std::string waiting;
};

} // namespace lumora
