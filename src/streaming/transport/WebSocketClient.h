#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>

namespace lumora {

/// A connection to a WebSocket server. Nothing happens but in Update, on the thread that calls it.
class WebSocketClient {
public:
    struct Frame {
        bool isBinary = false;
        std::string data;
    };
    struct Server {
        std::string host;
        int port = 80;
        /// With the server's certificate checked.
        bool secure = false;
        std::string path = "/";
    };
    WebSocketClient();
    ~WebSocketClient();

    void Connect(const Server& server);
    void Close();
    /// The server's name is being looked up, which may take long where the network is bad.
    bool LooksUpHost() const;
    bool IsOpen() const;
    void Send(Frame frame);
    /// Once a frame: sends what waits, and gives what has arrived.
    std::deque<Frame> Update();

private:
    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
