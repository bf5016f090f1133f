#pragma once

#include "engine/scene/Component.h"
#include "services/FileLane.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>
#include <string>
#include <vector>

namespace lumora {

/// Records how long each frame took and what it drew, with the moments at which a tour loaded, and writes that as a
/// table into the folder "Profiles" among the program's files. F8 begins and ends a recording.
class PerformanceProfiler : public Component, public Singleton<PerformanceProfiler> {
public:
    /// Nothing unless LumoraConfig::enableProfiler is on; then it records the first two minutes at once.
    static void Build();
    void Awake() override { Claim(*this); }
    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

    void StartRecording();
    /// Writes the file.
    void StopRecording();
    bool IsRecording() const { return isRecording; }
    /// A moment that the table is to name; nothing while none is recorded.
    static void Marker(const std::string& label);

    /// Seconds; 0: without end.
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
