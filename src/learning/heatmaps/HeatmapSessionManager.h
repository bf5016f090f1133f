#pragma once

#include "engine/scene/Component.h"
#include "learning/heatmaps/HeatmapData.h"
#include "services/FileLane.h"

namespace lumora {

/// Records where visitors look, place by place, and which way they take. No names are stored.
class HeatmapSessionManager : public Component, public Singleton<HeatmapSessionManager> {
public:
    /// Nothing is made where the edition allows no heatmaps.
    static void Build();
    void Awake() override;
    void Update() override;
    void OnFocus(bool on) override { focused = on; }
    void OnQuit() override { Write(); }

    /// Of all that was ever recorded here, beside the frame. The user is told where they are.
    void SaveAsPictures();
    bool IsExporting() const { return exporting; }
    bool IsWriting() const { return disk.Busy(); }

private:
    struct Visit {
        std::string node, title;
        /// Seconds since the run began, and how many of them were looked.
        double entered = 0, seconds = 0;
    };

    bool Counts() const;
    void BeginPlace();
    void LeavePlace();
    void Write();
    Routine KeepBackdrop(std::string placeKey);

    std::string session;
    /// What has not been written yet of the place that is shown.
    std::optional<HeatmapData> place;
    /// The open tour's run.
    std::vector<Visit> visits;
    std::string runStarted;
    double runBegan = 0, sinceSample = 0, sinceWritten = 0;
    int runNumber = 0;
    bool focused = true, exporting = false;
    RoutineHandle backdrop;
    FileLane disk;
};

} // namespace lumora
