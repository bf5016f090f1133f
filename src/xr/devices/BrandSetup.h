#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Gives the device what the edition wants for its kind: its services, its frame rate, and the size of its pictures.
class BrandSetup : public Component {
public:
    /// After the rig.
    static void Build();
    void Start() override;

private:
    static Routine SetUpPico();
    static int FrameRate();
    static void FitHeadset();
};

} // namespace lumora
