#pragma once

#include "engine/xr/Headset.h"

namespace lumora {

/// A headset that is moved by a test, a script, or by mouse and keys on a desktop.
class ScriptedHeadset : public HeadsetDevice {
public:
    /// The state that the headset reports from the next frame on.
    HeadsetState next;
    /// Whether the start fails.
    bool broken = false;

    std::string Name() const override { return "Simulated headset"; }
    Pending<bool> Start() override { return Pending<bool>::Of(!broken); }
    void Stop() override {}
    void Recentre() override;
    HeadsetState Read() override { return next; }
};

} // namespace lumora
