#pragma once

#include "engine/peers/NetworkComponent.h"

namespace lumora {

class PlayerScript;

/// Shows the mouse of the guide's station as a pointer in the world to all users in the same place. The guide sees only
/// the usual cursor.
class WorldSpaceMouse : public NetworkComponent, public Singleton<WorldSpaceMouse> {
public:
    static WorldSpaceMouse& Build();
    WorldSpaceMouse();

    Replicated<bool> mouseActive{this};         ///< the guide has switched it on
    Replicated<bool> mouseVisible{this};        ///< the mouse is within the station's window
    Replicated<float> mouseDistance{this, 4.f}; ///< the pointer's distance, in metres

    /// Only the station uses this command.
    Command<bool> CmdActivateHostMouse{this, "CmdActivateHostMouse", From::Anyone};

    void Awake() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    void Place();
    bool IsInSamePlace() const;

    Ref<Object> mouseIconHolder;
};

} // namespace lumora
