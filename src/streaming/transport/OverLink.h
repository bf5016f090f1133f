#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

/// Sends the chunks of a stream that an edition has placed to all connected devices. False, without sending, when
/// `chunks` has other listeners. `reliable`: lost chunks are sent again.
inline bool SendOverLink(Event<const std::string&>& chunks, const Component& owner, bool reliable = false) {
    if (chunks.HasListeners()) return false;
    chunks.Add(owner, [reliable](const std::string& chunk) {
        if (auto* link = VelaNetworkManager::Instance())
            link->SendToOthers(chunk, VelaPacketDataType::rawByte, reliable);
    });
    return true;
}

inline bool IsLinked() {
    auto* link = VelaNetworkManager::Instance();
    return link && link->IsConnected();
}

/// Whether anybody receives such a stream now. If not, nothing is captured.
inline bool IsWanted(bool overLink) { return !overLink || IsLinked(); }

/// The reverse: `take` gets every datagram with raw bytes that arrives over the link.
inline void HearOverLink(const Component& owner, std::function<void(const std::string&)> take) {
    if (auto* link = VelaNetworkManager::Instance())
        link->onReceivedByteDataEvent.Add(owner, [take = std::move(take)](auto& data, auto&) { take(data); });
}

} // namespace lumora
