/*
 * Sends datagrams between sockets on this machine, compares the machine's own addresses, and
 * closes a socket while two threads use it.
 */
#include "engine/net/UdpSocket.h"

#include "engine/net/LocalAddress.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

namespace lumora {

TEST(UdpSocket, SendsAndReceives) {
    UdpSocket here, there;
    ASSERT_TRUE(here.Open() && there.Open());
    // The length keeps the zero byte inside the text; it must arrive like other bytes.
    std::string data("a\0b", 3);
    EXPECT_TRUE(here.Send(data, "127.0.0.1", there.Port()));
    auto received = there.Receive(5);
    ASSERT_TRUE(received);
    EXPECT_EQ(received->data, data);
    EXPECT_EQ(received->address, "127.0.0.1");
    EXPECT_EQ(received->port, here.Port());
    // The one datagram has been taken, and a wait of 0 returns at once.
    EXPECT_FALSE(there.Receive(0));
    EXPECT_FALSE(here.Send(data, "nobody", 1));

    std::string error;
    UdpSocket second;
    EXPECT_FALSE(second.Open(here.Port(), &error));
    EXPECT_NE(error.find("in use"), std::string::npos) << error;
}

TEST(UdpSocket, ReachesEverybody) {
    UdpSocket here, there;
    ASSERT_TRUE(here.Open() && there.Open());
    EXPECT_TRUE(here.Send("hello", "127.255.255.255", there.Port()));
    auto received = there.Receive(5);
    EXPECT_TRUE(received && received->data == "hello");
}

TEST(LocalAddress, IsOneOfTheMachinesOwn) {
    auto own = OwnAddresses();
    EXPECT_EQ(std::count(own.begin(), own.end(), "127.0.0.1"), 1);
    // A machine without a network may have no such address; then there is nothing to compare.
    if (auto outgoing = OutgoingAddress(); !outgoing.empty())
        EXPECT_EQ(std::count(own.begin(), own.end(), outgoing), 1);
}

TEST(UdpSocket, MayBeClosedWhileOthersUseIt) {
    for (int round = 0; round < 20; round++) {
        UdpSocket socket;
        ASSERT_TRUE(socket.Open());
        int port = socket.Port();
        std::atomic<int> running = 0;
        std::thread receiver([&] {
            running++;
            while (socket.Port()) socket.Receive(60);
        });
        std::thread sender([&] {
            running++;
            while (socket.Send("x", "127.0.0.1", port)) {
            }
        });
        while (running < 2) std::this_thread::yield();
        // Must wake a Receive that could wait for up to 60, and make Port and Send tell the
        // threads to stop; otherwise the joins below would hang.
        socket.Close();
        receiver.join();
        sender.join();
        EXPECT_FALSE(socket.Receive(60));
    }
}

} // namespace lumora
