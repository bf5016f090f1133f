#pragma once

#include "engine/peers/NetworkComponent.h"

namespace lumora {

/// Keeps the train at the same position on all devices of a guided session.
class TrainSynchronizer : public NetworkComponent, public Singleton<TrainSynchronizer> {
public:
    /// Does nothing if this device can't take part in sessions.
    static void Build(float trainSpeed);
    /// Null while there is no session.
    static const TrainSynchronizer* InSession() { return Instance() && The().Id() ? Instance() : nullptr; }

    Replicated<float> trainSpeed{this, 20};
    Replicated<float> currentProgress{this, 0};       ///< metres travelled, on any track
    Replicated<float> maxProgress{this, 200'000'000}; ///< `currentProgress` starts again at 0 after this

    void Awake() override { Claim(*this); }
    void Update() override;

private:
    double lastChange = 0;
};

} // namespace lumora
