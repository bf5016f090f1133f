#include "streaming/transport/NetworkDiscovery.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/storage/VelaLogging.h"
#include "foundation/values/TimeTexts.h"

namespace lumora {

/// A flood may take no more than this of a frame.
static constexpr int mostQuestions = 20;

void NetworkDiscovery::OnEnable() { opening = StartRoutine(Open()); }

/// The port may be in use by another program for a while.
Routine NetworkDiscovery::Open() {
    std::string error, told;
    while (!socket.Open(type == NetworkType::Server ? port : 0, &error)) {
        if (std::exchange(told, error) != error) VelaLogging::Warning("Socket exception: " + error, "NetworkDiscovery");
        co_await RealSeconds(1);
    }
}

void NetworkDiscovery::OnDisable() {
    opening.Stop();
    socket.Close();
}

void NetworkDiscovery::Update() {
    bool asks = type == NetworkType::Client && !isStreaming && Time::Real() - lastQuestion >= frequency;
    if (asks) {
        lastQuestion = Time::Real();
        std::string question = "last: " + FormatTime("%M:%S");
        auto ask = [&](auto& address) { return socket.Send(question, address, port); };
        broadcastAddress == "255.255.255.255" ? SendToEverybody(ask) : void(ask(broadcastAddress));
    }
    for (int i = 0; i < mostQuestions; i++) {
        auto datagram = socket.Receive(0);
        if (!datagram) return;
        type == NetworkType::Server ? Answer(*datagram) : TakeAnswer(*datagram);
    }
}

void NetworkDiscovery::Answer(const UdpSocket::Datagram& question) {
    if (!question.data.starts_with("last: ")) return;
    socket.Send(std::to_string(streamingPort), question.address, question.port);
    getClientIPEvent(question.address);
}

void NetworkDiscovery::TakeAnswer(const UdpSocket::Datagram& answer) {
    auto found = ReadInteger(answer.data);
    if (!found || *found < 1 || *found > 65535 || isStreaming) return;
    isStreaming = stopAfterFoundIP;
    streamingPort = *found;
    getStreamingServerPortEvent(*found);
    getServerIPEvent(answer.address);
}

} // namespace lumora
