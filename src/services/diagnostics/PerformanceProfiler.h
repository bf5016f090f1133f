#pragma once

#include "engine/scene/Component.h"
#include "services/FileLane.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>
#include <string>
#include <vector>

namespace lumora {

/// Records how long frames take and what they draw, with the moments at which a tour loads, and writes that as a table
/// into the folder "Profiles" among the program's files. F8 starts and ends a recording.
class PerformanceProfiler : public Component, public Singleton<PerformanceProfiler> {
public:
    /// Does nothing unless LumoraConfig::enableProfiler is on; then it records the first two minutes at once.
    static void Build();
    void Awake() override { Claim(*this); }
    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

    void StartRecording();
    /// Ends the recording and writes the file.
    void StopRecording();
    /// Adds a named moment to the table; does nothing without a recording.
    static void Marker(const std::string& label);

    /// In seconds; 0: without end.
    float maxRecordingSeconds = 120;

private:
    struct FrameData {
        long frame = 0;
        double time = 0, length = 0;
        int items = 0, triangles = 0;
        size_t memory = 0;
    };
    struct MarkerEntry {
        double time = 0;
        std::string label;
    };
    void CaptureFrame();
    std::string Table() const;
    void ShowState();

    bool isRecording = false;
    double recordStartTime = 0, overlayTimer = 0;
    std::vector<FrameData> frames;
    std::vector<MarkerEntry> markers;
    std::string savedAs;
    double saveMessageTime = 0;
    int shownRate = 0;
    std::unique_ptr<ProbeText> overlay;
    FileLane disk;
};

} // namespace lumora
