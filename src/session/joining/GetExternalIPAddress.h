#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// Finds out this device's address on the internet, for texts with "{[EXTERNALIP]}". A service is asked only when such
/// a text exists, and AppSessionSettings names one.
class GetExternalIPAddress : public Component, public Singleton<GetExternalIPAddress> {
public:
    void Awake() override;
    /// Reads the service's answer; false when it is invalid.
    static bool Take(std::string_view json);

private:
    Routine LookUp();
    RoutineHandle lookingUp;
};

} // namespace lumora
