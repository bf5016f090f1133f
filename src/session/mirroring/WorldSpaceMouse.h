#pragma once

#include "engine/peers/NetworkComponent.h"

#include <optional>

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

    /// What this device's mouse points at; nothing while it is outside the window, or another picture covers the tour.
    static std::optional<glm::vec3> PointedAt();

    void Awake() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    void Place();
    const PlayerScript* GuideInSamePlace() const;

    Ref<Object> mouseIconHolder;
};

} // namespace lumora
