#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// Turns a quiz into reports: hands its state to each channel that the tour wants and the edition allows, and shows or
/// sends what they wrote. Without a reporter in the scene, its orders do nothing.
class QuizReporter : public Component, public Singleton<QuizReporter> {
public:
    /// Takes the quiz as it stands now; the files are written beside the frame. It never throws.
    static void CreateReport();
    /// The last HTML report, in the browser panel.
    static void ShowWebReport();
    static void HideReport();
    /// The last PDF report, else the HTML one.
    static void EmailReport();
    static void ResetLastReport();
};

} // namespace lumora
