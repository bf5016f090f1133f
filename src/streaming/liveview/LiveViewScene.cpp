/*
 * Assembles the live view on one new object, either as a guide's station or as a headset that can
 * be watched. BuildLiveView chooses by the viewer mode and hands the same network manager to
 * either half. The order of construction follows the references: a headset's encoders exist before
 * their control, and a station's discovery, connection and agreement exist before the picture and
 * panels that use them.
 */
#include "streaming/liveview/LiveViewScene.h"

#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/liveview/HeadsetEncoderControl.h"
#include "streaming/liveview/VelaNetworkStarter.h"
#include "streaming/station/LivePicture.h"
#include "streaming/station/LiveViewPanel.h"
#include "streaming/station/ManualHeadsetDialog.h"
#include "streaming/station/VelaConnectionDiagnostics.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/station/VelaCustomHeadsetList.h"
#include "streaming/station/VelaEncoderSettings.h"
#include "streaming/station/VelaEncoderSettingsUI.h"
#include "streaming/streams/AudioEncoder.h"
#include "streaming/streams/GameViewEncoder.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "ui/canvases/PanelCanvas.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

// Takes the codec and the use of hardware from the edition's settings. They are set before
// HeadsetEncoderControl is added, which later changes other fields of the same settings.
static void ChooseCodec(ViewSettings& view) {
    const AppStreamSettings& edition = Customization::Get().appStreamSettings;
    const CodecRow& codec = RowOf(edition.codec);
    view.tryHardwareAcceleration = edition.hardwareCodec;
    view.outputFormat = codec.withHeader;
    // A codec without a version of its own leaves the default in place.
    if (codec.version) view.vpxVersion = *codec.version;
}

static void BuildHeadsetSide(Object& object, VelaNetworkManager& manager) {
    auto& encoder = object.Add<GameViewEncoder>();
    ChooseCodec(encoder.settings);
    auto& sound = object.Add<AudioEncoder>();
    object.Add<HeadsetEncoderControl>(manager, encoder, sound);
    // Without a discovery, the starter takes the headset's part.
    object.Add<VelaNetworkStarter>(manager, nullptr);
}

/// The canvas lies over the tour, and over the menu while that is shown: the guide reaches the headsets from both. The
/// view of a visitor's headset in the guide's window moves no tools.
static Rectangle& AddCanvas(const char* name, int order, int orderInMenu, Object& parent) {
    Rectangle& place = PanelCanvas::Create(name, order, &parent);
    place.Get<PanelCanvas>()->screenOnly = !Headset::Get().Real();
    auto& canvas = *place.Get<Canvas>();
    auto follow = [&canvas, order, orderInMenu](AppState state) {
        canvas.order = state == AppState::Menu ? orderInMenu : order;
    };
    // The listener hears only later changes, so the line after it applies the present state once.
    // Without that, a canvas made while the menu is shown would keep the order meant for the tour.
    StateManager::appState.onChanged.Add(canvas, [follow](auto, AppState now) { follow(now); });
    follow(StateManager::appState);
    return place;
}

static void BuildStationSide(Object& object, VelaNetworkManager& manager) {
    ControllerHandler::The().ownTools.emplace_back(object);
    auto& discovery = object.Add<VelaHeadsetDiscovery>();
    auto& connection = object.Add<VelaConnectionManager>(manager, discovery);
    auto& agreement = object.Add<VelaEncoderSettings>(manager, connection);

    // The session's tools lie over the picture.
    Rectangle& pictureCanvas =
        AddCanvas("LiveViewCanvas", Look::ScreenOrder::Remote - 2, Look::ScreenOrder::Menu, object);
    // The panel is built before its tools, because LivePicture draws into the panel's picture and
    // the diagnostics in turn need LivePicture. SetTools closes the circle below.
    auto& panel = LiveViewPanel::Build(pictureCanvas, {connection, discovery, agreement});
    auto& live = object.Add<LivePicture>(manager, connection, agreement, panel.GetPicture());
    // In the menu, the list of headsets opens over that of the visitors.
    Rectangle& toolCanvas =
        AddCanvas("HeadsetsCanvas", Look::ScreenOrder::Remote - 1, Look::ScreenOrder::Menu + 3, object);
    VelaCustomHeadsetList::Build(toolCanvas, connection, discovery, ManualHeadsetDialog::Build(discovery));
    auto& diagnostics = VelaConnectionDiagnostics::Build(toolCanvas, {manager, connection, agreement, live});
    panel.SetTools(live, VelaEncoderSettingsUI::Build(agreement, manager), diagnostics);
    // The discovery makes the starter take the station's part, and receives the headsets that it
    // hears of.
    object.Add<VelaNetworkStarter>(manager, &discovery);
}

void BuildLiveView() {
    // Made before the components that write to the log.
    Object::Create("VelaLogging").Add<VelaLogging>();
    Object& object = Object::Create("LiveStream");
    auto& manager = object.Add<VelaNetworkManager>();
    if (LumoraConfig::Get().viewerMode == ViewerMode::Server)
        BuildStationSide(object, manager);
    else
        BuildHeadsetSide(object, manager);
}

} // namespace lumora
