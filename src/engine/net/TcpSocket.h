#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// A TCP connection over IPv4, or the port at which others connect. No call waits: ask again and again, once a frame,
/// say.
class TcpSocket {
public:
    ~TcpSocket() { Close(); }
    TcpSocket() = default;
    TcpSocket(const TcpSocket&) = delete;

    /// Waits for connections at this port; 0 takes a free one.
    bool Listen(int port, std::string* error = nullptr);
    /// The next connection that has come in; null when there is none.
    std::unique_ptr<TcpSocket> Accept();
    /// Begins to connect. When the connection fails later, the socket closes.
    bool Connect(const std::string& address, int port);
    void Close();

    bool IsOpen() const { return socket >= 0; }
    bool IsConnected();
    int Port() const;
    /// The IPv4 address of the other end.
    std::string PeerAddress() const;

    /// Sends the data as soon as the other end is ready for it. A connection with too many bytes waiting is closed.
    void Send(std::string_view data);
    /// The bytes that have arrived since the last call, perhaps none. No value: the connection has ended.
    std::optional<std::string> Receive();

private:
    bool Open();
    int socket = -1;
    bool connected = false;
    std::string waiting;
};

} // namespace lumora
