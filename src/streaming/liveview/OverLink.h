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

} // namespace lumora
