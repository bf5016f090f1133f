#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/transport/VelaNetworkManager.h"

namespace lumora {

/// What a stream that an edition places gives goes to all that are connected, unless somebody else has asked for it.
inline void SendOverLink(Event<const std::string&>& chunks, const Component& owner) {
    if (chunks.HasListeners()) return;
    chunks.Add(owner, [](const std::string& chunk) {
        if (auto* link = VelaNetworkManager::Instance()) link->SendToOthers(chunk);
    });
}

/// The other way round: it gets every datagram of raw bytes that comes over the link.
inline void HearOverLink(const Component& owner, std::function<void(const std::string&)> take) {
    if (auto* link = VelaNetworkManager::Instance())
        link->onReceivedByteDataEvent.Add(owner, [take = std::move(take)](auto& data, auto&) { take(data); });
}

} // namespace lumora
