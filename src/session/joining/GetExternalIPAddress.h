#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// Finds out how the internet sees this device, for the text that shows it: "{[EXTERNALIP]}". Nobody is asked before
/// such a text is there, nor without an address to ask in AppSessionSettings.
class GetExternalIPAddress : public Component, public Singleton<GetExternalIPAddress> {
public:
    void Awake() override;
    /// Reads the service's answer; false when it is none.
    static bool Take(std::string_view json);

private:
    Routine LookUp();
    RoutineHandle lookingUp;
};

} // namespace lumora
