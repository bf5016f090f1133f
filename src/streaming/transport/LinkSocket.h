#pragma once

#include "engine/net/UdpSocket.h"

#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace lumora {

/// The socket of one end of the stream link, with a thread that listens and one that sends. Both end with it.
class LinkSocket {
public:
    /// What one load may hold of each kind, and what may wait; more is dropped.
    static constexpr size_t mostAtOnce = 100, mostWaiting = 20000;

    struct Letter {
        std::string datagram, address;
        int port = 0;
    };
    struct Work {
        /// What listeners are called in the log.
        std::string name;
        /// Called on the listening thread. Gives what is to leave on the spot.
        std::function<std::vector<Letter>(const UdpSocket::Datagram&)> receive;
        /// Called on the sending thread: what is to leave now. It is asked again at once while there is something, then
        /// when it is woken, and many times a second for what is due by time.
        std::function<std::vector<Letter>()> collect;
        /// It also hears and reaches this multicast group, in the network of `ownAddress`; empty: none.
        std::string group, ownAddress;
    };
    LinkSocket(int port, Work work);
    ~LinkSocket();

    /// 0 until it has got its port: another program may have it.
    int Port() const { return socket.Port(); }
    /// Something waits to be collected. Any thread.
    void Wake();
    /// Sends on the spot. Any thread.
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
