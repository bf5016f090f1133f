#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>

namespace lumora {

/// A connection to a WebSocket server. It works only during Update, on the thread that calls that.
class WebSocketClient {
public:
    struct Frame {
        bool isBinary = false;
        std::string data;
    };
    struct Server {
        std::string host;
        int port = 80;
        /// On: encrypted, with a check of the server's certificate.
        bool secure = false;
        std::string path = "/";
    };
    WebSocketClient();
    ~WebSocketClient();

    void Connect(const Server& server);
    void Close();
    /// Whether the server's name is being looked up, which may take long on a bad network.
    bool LooksUpHost() const;
    bool IsOpen() const;
    void Send(Frame frame);
    /// Call this once a frame: sends waiting data, and returns received ones.
    std::deque<Frame> Update();

private:
    struct State;
    std::unique_ptr<State> state;
};

} // namespace lumora
