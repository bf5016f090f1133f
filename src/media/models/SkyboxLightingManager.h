#pragma once

#include "engine/scene/Component.h"

#include <string>

namespace lumora {

/// Lights a node's models with the picture "tilevrurl", which shows everything around. Until that has come, and without
/// one, they stand under a plain grey sky. A node without models fetches nothing.
class SkyboxLightingManager : public Component, public Singleton<SkyboxLightingManager> {
public:
    void Awake() override;
    bool IsLoading() const { return activeLoad.Running(); }

    float skyboxExposure = 1, ambientIntensity = 1, reflectionIntensity = 1;

private:
    Routine LoadSkyboxFor(std::string nodeId);
    RoutineHandle activeLoad;
};

} // namespace lumora
