#include "streaming/transport/ReliableChannel.h"

#include "streaming/transport/VelaPacket.h"

#include <algorithm>
#include <functional>

namespace lumora {

namespace {

constexpr double resendSeconds = 0.3;
/// When an end has acknowledged nothing for this long, it is gone, or does not support it.
constexpr double giveUpSeconds = 10;
/// For each end, so that a silent or a noisy one uses little memory.
constexpr size_t mostKept = 2000;

} // namespace

void ReliableChannel::Number(std::string& datagram, double now) {
    lastID = lastID + 1 < syncIDMax ? uint16_t(lastID + 1) : 1;
    datagram.replace(2, 2, WriteSyncID(lastID));
    if (sent.size() >= mostKept) sent.pop_front();
    sent.push_back({lastID, datagram, now, now + resendSeconds});
}

void ReliableChannel::Acknowledge(uint16_t id) {
    auto settled = std::ranges::find(sent, id, &Sent::id);
    if (settled == sent.end()) return;
    std::for_each(sent.begin(), settled, [](Sent& passedOver) {
        if (!passedOver.again) passedOver.due = 0;
    });
    sent.erase(settled);
}

std::vector<std::string> ReliableChannel::TakeDue(double now, size_t most) {
    std::vector<std::string> due;
    std::erase_if(sent, [now](const Sent& entry) { return now - entry.first > giveUpSeconds; });
    for (Sent& entry : sent) {
        if (due.size() == most) break;
        if (entry.due > now) continue;
        entry.due = now + resendSeconds;
        entry.again = true;
        due.push_back(entry.datagram);
    }
    return due;
}

bool ReliableChannel::Receive(std::string_view datagram, double now) {
    uint16_t id = ReadSyncID(datagram.substr(2));
    // After a restart the other end counts from 1 again: so a datagram is a repetition only when its content is the
    // same, too.
    size_t content = std::hash<std::string_view>()(datagram);
    while (!received.empty() && (received.size() >= mostKept || now - received.front().time > giveUpSeconds))
        received.pop_front();
    auto isDouble = [&](const Received& known) { return known.id == id && known.content == content; };
    if (std::ranges::any_of(received, isDouble)) return false;
    received.push_back({id, content, now});
    return true;
}

} // namespace lumora
