#include "streaming/transport/LinkSocket.h"

#include "engine/base/Log.h"

#include <chrono>

namespace lumora {

using namespace std::chrono_literals;

static constexpr int sendBuffer = 66560, receiveBuffer = 524288;

LinkSocket::LinkSocket(int port, Work given) : port(port), work(std::move(given)) {
    listener = std::thread([this] { Listen(); });
    sender = std::thread([this] { SendAll(); });
}

LinkSocket::~LinkSocket() {
    {
        std::lock_guard lock(mutex);
        ending = true;
    }
    wake.notify_all();
    socket.Close();
    listener.join();
    sender.join();
}

void LinkSocket::Wake() {
    {
        std::lock_guard lock(mutex);
        woken = true;
    }
    wake.notify_all();
}

void LinkSocket::Send(const Letter& letter) { socket.Send(letter.datagram, letter.address, letter.port); }

bool LinkSocket::Ended() {
    std::lock_guard lock(mutex);
    return ending;
}

/// Tries again when the port is taken: by a link that is just closing, or by another program.
void LinkSocket::Listen() {
    auto lastReport = std::chrono::steady_clock::now() - 1h;
    while (!Ended()) {
        if (std::string error; !socket.Port() && !socket.Open(port, &error)) {
            if (auto now = std::chrono::steady_clock::now(); now - lastReport > 3s) {
                lastReport = now;
                Log::Error("[{}] listener error, retrying in 100ms: {}", work.name, error);
            }
            std::unique_lock lock(mutex);
            wake.wait_for(lock, 100ms, [this] { return ending; });
            continue;
        }
        socket.SetBuffers(sendBuffer, receiveBuffer);
        for (auto& own : work.ownAddresses) socket.Join(work.group, own);
        while (!Ended())
            if (auto datagram = socket.Receive(1))
                Guarded(work.name, [&] {
                    for (const Letter& answer : work.receive(*datagram)) Send(answer);
                });
    }
}

void LinkSocket::SendAll() {
    while (!Ended()) {
        std::vector<Letter> letters;
        // Letters that are sent without a port would be lost, and a greeting is repeated only after seconds.
        if (socket.Port()) Guarded(work.name, [&] { letters = work.collect(); });
        for (const Letter& letter : letters) Send(letter);
        std::unique_lock lock(mutex);
        // A pause between two full loads lets the other end process them.
        wake.wait_for(lock, letters.empty() ? 20ms : 1ms, [&] { return ending || (woken && letters.empty()); });
        woken = false;
    }
}

} // namespace lumora
