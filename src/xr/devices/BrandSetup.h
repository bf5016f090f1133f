#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Applies what the edition wants for this kind of device: its services, its frame rate, and the size of its pictures.
class BrandSetup : public Component {
public:
    /// Call this after the rig is made.
    static void Build();
    void Start() override;

private:
    static Routine SetUpPico();
    static int FrameRate();
    static void FitHeadset();
};

} // namespace lumora
