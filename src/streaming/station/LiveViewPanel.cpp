#include "streaming/station/LiveViewPanel.h"

#include "streaming/station/LivePicture.h"
#include "streaming/station/VelaConnectionDiagnostics.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/station/VelaEncoderSettings.h"
#include "streaming/station/VelaEncoderSettingsUI.h"
#include "streaming/station/VelaHeadsetDiscovery.h"

namespace lumora {

LiveViewPanel& LiveViewPanel::Build(Rectangle& canvas, Parts parts) {
    auto& panel = canvas.GetObject().Add<LiveViewPanel>(parts);
    Rectangle& place = Rectangle::Create("View", canvas).Fill();
    panel.view = place.GetObject();
    Look::AddPlate(Rectangle::Create("Ground", place).Fill(), 0, Look::Hex(0));
    panel.picture = Rectangle::Create("Picture", place).Fill().GetObject().Add<Picture>();
    panel.BuildHeader(place);
    panel.BuildStatus(place);
    panel.Listen();
    panel.view->SetActive(false);
    return panel;
}

void LiveViewPanel::BuildHeader(Rectangle& place) {
    constexpr float height = 64, fromEdge = 24, nameWidth = 264;
    LineLayout& line = Look::AddRow("Header", place, 8);
    line.padding = {20, 0, 8, 0};
    line.GetObject().Add<FitContent>().width = true;
    tools = line.Get<Rectangle>();
    tools->SetAnchors({0, 1}, {0, 1}).SetPivot({0, 1}).SetPosition({fromEdge, -fromEdge}).SetSizeOffset({0, height});
    Look::AddSmallPlate(*tools);
    Rectangle& texts = *Look::AddColumn("Texts", *tools, 0).Get<Rectangle>();
    texts.Get<LineLayout>()->fillAcross = true;
    texts.GetObject().Add<LayoutElement>().preferred.x = nameWidth;
    Look::AddText("Words", texts, "LiveView/YouSee", Look::OneLine(Look::small), Look::mist);
    TextStyle name = Look::OneLine(Look::name);
    name.tags = false; // the headset has chosen the name, so tags are not applied
    userText = Look::AddText("Name", texts, {}, name);
}

void LiveViewPanel::BuildStatus(Rectangle& place) {
    constexpr float width = 400;
    Rectangle& panel = Look::AddPanelColumn("Status", place, width);
    statusPanel = panel.GetObject();
    Rectangle& row = *Look::AddRow("Row", panel, 16).Get<Rectangle>();
    Rectangle& sign = Rectangle::Create("Waiting", row, glm::vec2(48));
    sign.GetObject().Add<LayoutElement>().preferred = glm::vec2(48);
    Look::AddTurningRing("Ring", sign);
    waitingSign = sign.GetObject();
    failedSign = Look::AddBadge("Failed", row, Look::Icon::failed, Look::clay).place->GetObject();
    statusText = Look::AddText("Text", row, {}, Look::text);
    Look::TakeRest(statusText->Place());
}

/// In the middle, or beside the header while the connection's figures are there.
void LiveViewPanel::Update() {
    bool aside = diagnostics && diagnostics->IsStatusMenuVisible();
    Rectangle& place = *statusPanel->Get<Rectangle>();
    glm::vec2 point = aside ? glm::vec2(0, 1) : glm::vec2(0.5f);
    if (place.Pivot() == point) return;
    constexpr float besideHeader = 500, fromTop = 24;
    place.SetAnchors(point, point).SetPivot(point);
    place.SetPosition(aside ? glm::vec2(besideHeader, -fromTop) : glm::vec2(0));
}

void LiveViewPanel::SetTools(LivePicture& live, VelaEncoderSettingsUI& settings, VelaConnectionDiagnostics& figures) {
    diagnostics = figures;
    auto add = [&](const char* name, const char* words, const char* icon, std::function<void()> action) {
        Look::AddIconButton(name, *tools, words, icon).button->onClick.Add(*this, std::move(action));
    };
    add("Settings", "LiveView/Settings", Look::Icon::settings, [&settings] { settings.ShowSettings(); });
    add("Diagnostics", "LiveView/Diagnostics", Look::Icon::text, [&figures] { figures.ToggleStatusMenu(); });
    add("Close", "LiveView/Stop", Look::Icon::close, [this, &figures] {
        figures.HideStatusMenu(); // its button disappears with the view
        CloseConnection();
    });
    live.onFirstFrameReceived.Add(*this, [this] { statusPanel->SetActive(false); });
}

void LiveViewPanel::Listen() {
    parts.connection.onConnectionBegins.Add(*this, [this] { Open(); });
    parts.agreement.onStreamAccepted.Add(*this, [this] { ShowStatus("LiveView/Waiting"); });
    parts.agreement.onVerificationTimeout.Add(*this, [this](auto&) {
        parts.connection.CloseConnection();
        ShowStatus("LiveView/NoResponse", true);
    });
    parts.connection.onConnectionFailed.Add(*this, [this](auto&) { ShowStatus("LiveView/Failed", true); });
    parts.connection.onConnectionLostEvent.Add(*this, [this](auto&) { ShowStatus("LiveView/Connecting"); });
    parts.discovery.onHeadsetUpdated.Add(*this, [this](const VelaCustomHeadsetInfo& headset) {
        if (headset.isViewed) userText->SetText(headset.DisplayName());
    });
}

void LiveViewPanel::Open() {
    view->SetActive(true);
    ShowStatus("LiveView/Connecting");
}

void LiveViewPanel::ShowStatus(const char* words, bool failed) {
    Look::SetWords(*statusText, words);
    waitingSign->SetActive(!failed);
    failedSign->SetActive(failed);
    statusPanel->SetActive(true);
}

void LiveViewPanel::CloseConnection() {
    for (const std::string& id : parts.discovery.GetAllHeadsets())
        if (VelaCustomHeadsetInfo* headset = parts.discovery.GetHeadset(id)) headset->isViewed = false;
    parts.connection.CloseConnection();
    view->SetActive(false);
}

} // namespace lumora
