#pragma once

#include "engine/base/Event.h"
#include "engine/net/LocalAddress.h"
#include "engine/scene/Component.h"

namespace lumora {

/// Knows whether there is internet, and tells the user who needs it when there is none. It asks the system for a route,
/// which tells nobody anything; only the edition's own server is ever asked to confirm.
class InternetManager : public Component, public Singleton<InternetManager> {
public:
    /// The result of the last check. When this is false, a server on this machine or its network may still answer: try
    /// it.
    static inline bool internetAccessible = true;
    static inline bool internetAllowed = true;
    /// Whether the address can't be asked now for want of internet.
    static bool IsOutOfReach(std::string_view address);
    static inline Event<bool> onInternetChanged;
    /// Raised when the internet is back.
    static inline Event<> onInternetAvailable;

    /// The first check is done when this returns. `route` names the machine's way out, and is empty while there is
    /// none.
    explicit InternetManager(std::function<std::string()> route = DefaultRoute) : route(std::move(route)) {}
    void Awake() override;
    void OnDestroy() override;

private:
    Routine Watch();
    Routine Warn();
    static void Set(bool accessible);

    std::function<std::string()> route;
};

} // namespace lumora
