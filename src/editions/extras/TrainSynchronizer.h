#pragma once

#include "engine/peers/NetworkComponent.h"

namespace lumora {

/// How far the train has come, the same for all devices of a guided session.
class TrainSynchronizer : public NetworkComponent, public Singleton<TrainSynchronizer> {
public:
    /// Where this device takes part in sessions at all.
    static void Build(float trainSpeed);
    /// Null while there is no session.
    static const TrainSynchronizer* InSession() { return Instance() && Instance()->Id() ? Instance() : nullptr; }

    Replicated<float> trainSpeed{this, 20};
    Replicated<float> currentProgress{this, 0};       ///< metres, on whatever track
    Replicated<float> maxProgress{this, 200'000'000}; ///< it begins again at 0

    void Awake() override { Claim(*this); }
    void Update() override;

private:
    double lastChange = 0;
};

} // namespace lumora
