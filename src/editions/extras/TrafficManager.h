#pragma once

#include "editions/extras/BetterWaypointFollower.h"
#include "foundation/values/Record.h"

namespace lumora {

/// A little train. In the menu it runs on the edition's track. In a tour it runs on the floor along each area whose id
/// contains "traintrack"; "reverse" in the id turns its direction.
class TrafficManager : public Component, public SettingsClass, public Singleton<TrafficManager> {
public:
    using SettingsClass::SettingsClass;

    SETTING(float, baseHeight, -1.65f, "the floor of a node's track, as seen from the eyes");
    SETTING(float, maxDistance, 500, "how far away such a track may lie, in metres");
    SETTING(Ref<Object>, menuCircuit, {}, "an object with the WaypointCircuit on which it runs in the menu");
    SETTING(int, cars, 3, "how many the locomotive pulls");
    SETTING(TrainDriving, driving, {}, "how it drives");

    void Awake() override;
    void Start() override;
    void Update() override;
    void OnPause(bool paused) override;

    /// Builds the track for an area of the tour and puts the train on it. Does nothing if the area gives no usable
    /// track.
    void CreateNodeCircuit(const Record& hotspot);
    void ParkTrain();

private:
    std::vector<Ref<Object>> CreateWaypoints(const Record& hotspot, Object& track) const;
    WaypointCircuit* MenuCircuit() const { return menuCircuit ? menuCircuit->Get<WaypointCircuit>() : nullptr; }
    void Follow(WaypointCircuit& circuit, float startDistance);
    /// Where the train starts on this track: at the session's position, or where it last was if there is no session.
    static float ResumeDistance(const WaypointCircuit& circuit);

    Ref<Object> trainParent;
    Ref<BetterWaypointFollower> trainFollower;
    Ref<WaypointCircuit> nodeCircuit;
    bool menuActive = false;
};

} // namespace lumora
