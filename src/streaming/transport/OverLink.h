#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

/// What a stream that an edition places gives goes to all that are connected, unless somebody else has asked for it:
/// then this is false. `reliable`: a lost chunk is sent again.
inline bool SendOverLink(Event<const std::string&>& chunks, const Component& owner, bool reliable = false) {
    if (chunks.HasListeners()) return false;
    chunks.Add(owner, [reliable](const std::string& chunk) {
        if (auto* link = VelaNetworkManager::Instance())
            link->SendToOthers(chunk, VelaPacketDataType::rawByte, reliable);
    });
    return true;
}

/// Whether anybody gets such a stream now. For nobody, nothing is captured.
inline bool IsWanted(bool overLink) {
    auto* link = VelaNetworkManager::Instance();
    return !overLink || (link && link->IsConnected());
}

/// The other way round: it gets every datagram of raw bytes that comes over the link.
inline void HearOverLink(const Component& owner, std::function<void(const std::string&)> take) {
    if (auto* link = VelaNetworkManager::Instance())
        link->onReceivedByteDataEvent.Add(owner, [take = std::move(take)](auto& data, auto&) { take(data); });
}

} // namespace lumora
