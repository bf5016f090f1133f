#pragma once

#include "ui/look/Look.h"

namespace lumora {

class LivePicture;
class VelaConnectionDiagnostics;
class VelaConnectionManager;
class VelaEncoderSettings;
class VelaEncoderSettingsUI;
class VelaHeadsetDiscovery;

/// What the guide sees of a headset: its picture over the whole view, whose it is, and before it comes, how far it is.
class LiveViewPanel : public Component {
public:
    struct Parts {
        VelaConnectionManager& connection;
        VelaHeadsetDiscovery& discovery;
        VelaEncoderSettings& agreement;
    };
    /// Covers the canvas; its place for the picture is empty.
    static LiveViewPanel& Build(Rectangle& canvas, Parts parts);
    explicit LiveViewPanel(Parts parts) : parts(parts) {}

    Picture& GetPicture() const { return *picture; }
    /// Adds the buttons that open what belongs to the view.
    void SetTools(LivePicture& live, VelaEncoderSettingsUI& settings, VelaConnectionDiagnostics& figures);

    bool IsShown() const { return view->Active(); }
    /// With its connection.
    void CloseConnection();

    void Update() override;

private:
    void BuildHeader(Rectangle& place);
    void BuildStatus(Rectangle& place);
    void Listen();
    void Open();
    /// A term; `failed`: nothing more is waited for.
    void ShowStatus(const char* words, bool failed = false);

    Parts parts;
    Ref<Object> view, statusPanel, waitingSign, failedSign;
    Ref<VelaConnectionDiagnostics> diagnostics;
    Ref<Picture> picture;
    Ref<Rectangle> tools;
    Ref<Label> userText, statusText;
};

} // namespace lumora
