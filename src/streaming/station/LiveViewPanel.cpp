/*
 * Builds the view that covers the canvas while a headset is watched, and leads it through its
 * states by the events of the connection. Build makes all the objects before Listen, so the
 * handlers can rely on them; SetTools follows separately, and until then there are no diagnostics.
 * A beginning connection opens the view with a waiting status, the first frame hides that status,
 * and a failure or a loss brings it back. Meanwhile the frame updates fit the header, place the
 * status and keep the tour beneath undrawn and silent.
 */
#include "streaming/station/LiveViewPanel.h"

#include "engine/sound/SoundMixer.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/EventManager.h"
#include "session/LiveView.h"
#include "streaming/station/LivePicture.h"
#include "streaming/station/VelaConnectionDiagnostics.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/station/VelaEncoderSettings.h"
#include "streaming/station/VelaEncoderSettingsUI.h"
#include "streaming/station/VelaHeadsetDiscovery.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"

namespace lumora {

/// Of the header, and of the texts in it where there is room.
static constexpr float fromEdge = 24, nameWidth = 264;

LiveViewPanel& LiveViewPanel::Build(Rectangle& canvas, Parts parts) {
    // The component sits on the canvas and the view is a child of it. So hiding the view does not
    // end LateUpdate, which then brings the tour back.
    auto& panel = canvas.GetObject().Add<LiveViewPanel>(parts);
    Rectangle& place = Rectangle::Create("View", canvas).Fill();
    panel.view = place.GetObject();
    panel.ground = Look::AddPlate(Rectangle::Create("Ground", place).Fill(), 0, Look::Hex(0)).GetObject();
    panel.picture = Rectangle::Create("Picture", place).Fill().GetObject().Add<Picture>();
    panel.BuildHeader(place);
    panel.BuildStatus(place);
    panel.Listen();
    panel.view->SetActive(false);
    return panel;
}

void LiveViewPanel::BuildHeader(Rectangle& place) {
    constexpr float height = 64;
    LineLayout& line = Look::AddRow("Header", place, 8);
    line.padding = {20, 0, 8, 0};
    line.GetObject().Add<FitContent>().width = true;
    tools = line.Get<Rectangle>();
    tools->SetAnchors({0, 1}, {0, 1}).SetPivot({0, 1}).SetPosition({fromEdge, -fromEdge}).SetSizeOffset({0, height});
    Look::AddSmallPlate(*tools);
    Rectangle& texts = *Look::AddColumn("Texts", *tools, 0).Get<Rectangle>();
    texts.Get<LineLayout>()->fillAcross = true;
    words = texts.GetObject().Add<LayoutElement>();
    words->preferred.x = nameWidth;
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

/// The header's buttons must stay free beside the list of visitors.
void LiveViewPanel::FitHeader() {
    // `taken.x` is a share of the canvas. With 800 units and a quarter taken, 600 - 48 = 552
    // remain. If the header is 664 wide with texts of 264, the rest of it needs 400, and the texts
    // shrink to 152. They may vanish entirely, but never grow beyond nameWidth.
    float room = (1 - ScreenEdges::taken.x) * Get<Rectangle>()->Size().x - 2 * fromEdge;
    float width = std::clamp(room - (tools->Size().x - words->preferred.x), 0.0f, nameWidth);
    if (std::exchange(words->preferred.x, width) != width) tools->MarkDirty();
}

/// In the middle, or beside the header while the connection's figures are there.
void LiveViewPanel::Update() {
    FitHeader();
    bool aside = diagnostics && diagnostics->IsStatusMenuVisible();
    Rectangle& place = *statusPanel->Get<Rectangle>();
    glm::vec2 point = aside ? glm::vec2(0, 1) : glm::vec2(0.5f);
    // The pivot also records which of the two places the panel has, so nothing is set again until
    // the figures open or close.
    if (place.Pivot() == point) return;
    constexpr float besideHeader = 500, fromTop = 24;
    place.SetAnchors(point, point).SetPivot(point);
    place.SetPosition(aside ? glm::vec2(besideHeader, -fromTop) : glm::vec2(0));
}

void LiveViewPanel::LateUpdate() {
    ground->SetActive(!picture->GetTexture()); // the picture covers it
    // While the canvas is in the world the tour is still drawn, but its sounds are silenced all
    // the same.
    DrawTour(!IsShown() || Get<PanelCanvas>()->InWorld());
    HearTour(!IsShown());
}

void LiveViewPanel::OnDisable() {
    // The stored function refers to this panel, so it must not stay behind. The camera and the
    // volume are given back here because LateUpdate no longer does it.
    LiveView::endPicture = nullptr;
    DrawTour(true);
    HearTour(true);
}

void LiveViewPanel::DrawTour(bool on) {
    Camera* camera = on ? nullptr : Camera::Main();
    // This runs each frame, since the main camera can change. The earlier one is uncovered first,
    // so that it does not stay covered after another has taken its place.
    if (resting) resting->covered = false;
    if (camera) camera->covered = true;
    resting = camera;
}

void LiveViewPanel::HearTour(bool on) {
    // Nobody else sets this volume, so a change by the guided session is recognised.
    constexpr float silence = 1e-6f;
    // Giving the sound back needs no mixer when there is none, which matters for OnDisable.
    if (on && !SoundMixer::Instance()) return;
    float& volume = SoundMixer::Get().backgroundVolume;
    // The exact comparison works because the volume was set to this very constant. At 0.8 the tour
    // is silenced and 0.8 is kept; if the session then sets 0.5, the next frame keeps 0.5 and
    // silences again, and 0.5 is what returns at the end.
    if (on && volume == silence) volume = tourVolume;
    if (!on && volume != silence) tourVolume = std::exchange(volume, silence);
}

// The buttons keep references to the settings and the figures, so both must live as long as the
// buttons can be pressed.
void LiveViewPanel::SetTools(LivePicture& live, VelaEncoderSettingsUI& settings, VelaConnectionDiagnostics& figures) {
    diagnostics = figures;
    auto add = [&](const char* name, const char* words, const char* icon, std::function<void()> action) {
        Look::AddIconButton(name, *tools, words, icon).button->onToggle.Add(*this, std::move(action));
    };
    add("Settings", "LiveView/Settings", Look::Icon::settings, [&settings] { settings.ShowSettings(); });
    add("Diagnostics", "LiveView/Diagnostics", Look::Icon::text, [&figures] { figures.ToggleStatusMenu(); });
    add("Close", "LiveView/Stop", Look::Icon::close, [this] { CloseConnection(); });
    live.onFirstFrameReceived.Add(*this, [this] { statusPanel->SetActive(false); });
}

void LiveViewPanel::Listen() {
    parts.connection.onConnectionBegins.Add(*this, [this] { Open(); });
    parts.agreement.onStreamAccepted.Add(*this, [this] { ShowStatus("LiveView/Waiting"); });
    parts.agreement.onVerificationTimeout.Add(*this, [this](auto&) {
        // Only the connection is closed here. The panel's own CloseConnection would also hide the
        // view, and with it the reason.
        parts.connection.CloseConnection();
        ShowStatus("LiveView/NoResponse", true);
    });
    parts.connection.onConnectionFailed.Add(*this, [this](auto& headset) { ShowFailure(headset); });
    parts.connection.onConnectionLostEvent.Add(*this, [this](auto&) { WaitForReturn(); });
    // Who opens the menu, or the view of another visitor, wants to see that.
    auto giveWay = [this] {
        if (IsShown()) CloseConnection();
    };
    EventManager::onMenuShown.Add(*this, giveWay);
    LiveView::onViewBegins.Add(*this, giveWay);
    LiveView::endPicture = [this] {
        // Asked before closing, because closing hides the view; the caller learns whether there
        // was a picture to end.
        bool shown = IsShown();
        if (shown) CloseConnection();
        return shown;
    };
    parts.discovery.onHeadsetUpdated.Add(*this, [this](const VelaCustomHeadsetInfo& headset) {
        if (headset.isViewed) userText->SetText(headset.DisplayName());
    });
}

void LiveViewPanel::Open() {
    view->SetActive(true);
    ShowStatus("LiveView/Connecting");
}

void LiveViewPanel::WaitForReturn() {
    constexpr double patience = 10;
    // This must come before the wait begins, because ShowStatus stops a running wait.
    ShowStatus("LiveView/Connecting");
    waitingForReturn = After(patience, [this] {
        if (!parts.connection.IsConnected()) ShowStatus("LiveView/Lost", true);
    });
}

/// A headset that was entered by hand may not have met this station, and then refuses it. Or its user lets nobody
/// watch.
void LiveViewPanel::ShowFailure(const std::string& id) {
    // The cases go from the most definite to the most helpful: a refusal first, then a general
    // failure, and only for a headset entered by hand the advice that names the two settings in
    // the current language.
    if (!parts.connection.LooksForHeadset()) return ShowStatus("LiveView/SentAway", true);
    const VelaCustomHeadsetInfo* headset = parts.discovery.GetHeadset(id);
    if (!headset || !headset->isManual) return ShowStatus("LiveView/Failed", true);
    std::vector<std::string> settings{LanguageTools::GetTranslation("Settings/LiveView"),
                                      LanguageTools::GetTranslation("Settings/LiveViewForAll")};
    ShowStatus(LanguageTools::GetTranslation("LiveView/NotMet", {}, settings), true);
}

void LiveViewPanel::ShowStatus(std::string_view words, bool failed) {
    // Each new status ends the wait for a lost headset, so a late "Lost" cannot replace newer
    // words.
    waitingForReturn.Stop();
    Look::SetWords(*statusText, words);
    waitingSign->SetActive(!failed);
    failedSign->SetActive(failed);
    statusPanel->SetActive(true);
}

void LiveViewPanel::CloseConnection() {
    for (const std::string& id : parts.discovery.GetAllHeadsets())
        if (VelaCustomHeadsetInfo* headset = parts.discovery.GetHeadset(id)) headset->isViewed = false;
    parts.connection.CloseConnection();
    if (diagnostics) diagnostics->HideStatusMenu(); // its button disappears with the view
    // Stopped after the connection is closed, so that a wait begun by a loss reported during the
    // closing ends too.
    waitingForReturn.Stop();
    view->SetActive(false);
}

} // namespace lumora
