#pragma once

#include "engine/scene/Component.h"
#include "learning/heatmaps/HeatmapData.h"
#include "services/FileLane.h"

namespace lumora {

/// Records where visitors look in each place, and their way through the tour. No names are stored.
class HeatmapSessionManager : public Component, public Singleton<HeatmapSessionManager> {
public:
    /// Does nothing when the edition allows no heatmaps.
    static void Build();
    void Awake() override;
    void Update() override;
    void OnFocus(bool on) override { focused = on; }
    void OnQuit() override { Write(); }

    /// Makes pictures of everything that was ever recorded on this device, beside the frame. The user is told where
    /// they are.
    void SaveAsPictures();
    bool IsExporting() const { return exporting; }
    bool IsWriting() const { return disk.Busy(); }

private:
    struct Visit {
        std::string node, title;
        /// In seconds: when the visit began, since the start of the run; and how long the visitor has looked.
        double entered = 0, seconds = 0;
    };

    bool Counts() const;
    void BeginPlace();
    void LeavePlace();
    void Write();
    Routine KeepBackdrop(std::string placeKey);

    std::string session;
    /// Data of the present place that have not been written yet.
    std::optional<HeatmapData> place;
    /// The visits in the present run of the open tour.
    std::vector<Visit> visits;
    std::string runStarted;
    double runBegan = 0, sinceSample = 0, sinceWritten = 0;
    int runNumber = 0;
    bool focused = true, exporting = false;
    RoutineHandle backdrop;
    FileLane disk;
};

} // namespace lumora
