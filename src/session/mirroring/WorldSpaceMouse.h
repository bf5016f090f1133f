#pragma once

#include "engine/peers/NetworkComponent.h"

namespace lumora {

class PlayerScript;

/// The mouse of the guide's station as a pointer in the world of all who stand in the same place. The guide keeps his
/// own arrow.
class WorldSpaceMouse : public NetworkComponent, public Singleton<WorldSpaceMouse> {
public:
    static WorldSpaceMouse& Build();
    WorldSpaceMouse();

    Replicated<bool> mouseActive{this};         ///< the guide shows it
    Replicated<bool> mouseVisible{this};        ///< it is within the station's window
    Replicated<float> mouseDistance{this, 4.f}; ///< how far away it stands, in metres

    /// The station's own command.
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
