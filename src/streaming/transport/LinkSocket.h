#pragma once

#include "engine/net/UdpSocket.h"

#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace lumora {

/// The socket for an end of the stream link, with a thread that receives and one that sends. Both end with it.
class LinkSocket {
public:
    /// The most letters in a load of each kind, and the most that may wait; further ones are dropped.
    static constexpr size_t mostAtOnce = 100, mostWaiting = 20000;

    struct Letter {
        std::string datagram, address;
        int port = 0;
    };
    struct Work {
        /// The name for errors in the log.
        std::string name;
        /// Called on the receiving thread. Returns letters that must be sent at once.
        std::function<std::vector<Letter>(const UdpSocket::Datagram&)> receive;
        /// Called on the sending thread. Returns the letters to send now. It is called again at once while there are
        /// any, then after Wake, and otherwise many times a second for letters that are due by time.
        std::function<std::vector<Letter>()> collect;
        /// A multicast group that the socket joins, in the networks of these own addresses; empty: none.
        std::string group;
        std::vector<std::string> ownAddresses;
    };
    LinkSocket(int port, Work work);
    ~LinkSocket();

    /// 0 until the socket has its port, which another program may be using.
    int Port() const { return socket.Port(); }
    /// Call this when letters are ready for `collect`. Any thread.
    void Wake();
    /// Sends a letter at once. Any thread.
    void Send(const Letter& letter);

private:
    void Listen();
    void SendAll();
    bool Ended();

    int port;
    Work work;
    UdpSocket socket;
    std::mutex mutex;
    std::condition_variable wake;
    bool woken = false, ending = false;
    std::thread listener, sender;
};

} // namespace lumora
