#pragma once

#include "engine/graphics/Camera.h"
#include "ui/look/Look.h"

namespace lumora {

class LivePicture;
class VelaConnectionDiagnostics;
class VelaConnectionManager;
class VelaEncoderSettings;
class VelaEncoderSettingsUI;
class VelaHeadsetDiscovery;

/// The guide's view of a headset: its picture over the whole view, its user's name, and the progress of the connection
/// before the picture comes.
class LiveViewPanel : public Component {
public:
    struct Parts {
        VelaConnectionManager& connection;
        VelaHeadsetDiscovery& discovery;
        VelaEncoderSettings& agreement;
    };
    /// Covers the canvas; the place for the picture is empty.
    static LiveViewPanel& Build(Rectangle& canvas, Parts parts);
    explicit LiveViewPanel(Parts parts) : parts(parts) {}

    Picture& GetPicture() const { return *picture; }
    /// Adds the buttons for the view's panels.
    void SetTools(LivePicture& live, VelaEncoderSettingsUI& settings, VelaConnectionDiagnostics& figures);

    bool IsShown() const { return view->Active(); }
    /// Closes the panel and the connection.
    void CloseConnection();

    void Update() override;
    void LateUpdate() override;
    void OnDisable() override;

private:
    /// The tour lies wholly under the view, and drawing it would cost as much as the view itself.
    void DrawTour(bool on);
    void HearTour(bool on);
    void BuildHeader(Rectangle& place);
    void FitHeader();
    void BuildStatus(Rectangle& place);
    void Listen();
    void Open();
    /// `words` is a term; `failed`: the panel no longer waits for anything.
    void ShowStatus(std::string_view words, bool failed = false);
    /// Says so when a lost headset does not come back.
    void WaitForReturn();
    void ShowFailure(const std::string& headset);

    Parts parts;
    Ref<Object> view, statusPanel, waitingSign, failedSign;
    Ref<VelaConnectionDiagnostics> diagnostics;
    Ref<Picture> picture;
    Ref<Object> ground;
    /// The tour's camera while the headset's picture covers the tour.
    Ref<Camera> resting;
    /// The volume of the tour's sounds while they are not silenced.
    float tourVolume = 1;
    RoutineHandle waitingForReturn;
    Ref<Rectangle> tools;
    Ref<LayoutElement> words;
    Ref<Label> userText, statusText;
};

} // namespace lumora
