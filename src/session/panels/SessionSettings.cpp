#include "session/panels/SessionSettings.h"

#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/preferences/Preferences.h"
#include "library/settings/SettingsPages.h"
#include "session/StartNetwork.h"

namespace lumora {

/// Adds a field for a text, which is saved when the user leaves it.
static SettingsRow& AddTextRow(SettingsPage& page, const char* key, const char* words) {
    SettingsRow& row = page.AddRow(key, words);
    VRInputField& field = Look::AddField("Text", row.End(), SettingsPage::controlWidth);
    field.shared = false;
    field.SetText(Preferences::GetString(key), false);
    field.onEndEdit.Add(field, [key](const std::string& text) { Preferences::SetString("global", key, text, true); });
    return row;
}

static void FillStation(SettingsPage& page) {
    StartNetwork& network = *StartNetwork::Instance();
    auto runs = [&network] { return network.ServerRuns(); };
    page.AddButton("Start", "Session/Station", "Session/Start", [&network] { network.StartServer(); })
        .Show([&network] { return network.ServerStatusText(); })
        .OnlyWhile([runs] { return !runs(); });
    page.AddButton("Stop", "Session/StopStation", "Dialog/Stop", [&network] { network.StopServer(); }).OnlyWhile(runs);
    AddTextRow(page, "sServerUserName", "Session/YourName");
}

static void FillVisitor(SettingsPage& page) {
    StartNetwork& network = *StartNetwork::Instance();
    auto connected = [&network] { return network.ClientIsConnected(); };
    page.AddButton("Connect", "Session/Visit", "Session/Join", [&network] { network.ConnectToServer(); })
        .Show([&network] { return network.StatusText(); })
        .OnlyWhile([connected] { return !connected(); });
    page.AddButton("Disconnect", "Session/LeaveRow", "Settings/Disconnect",
                   [&network] { network.DisconnectFromServer(); })
        .OnlyWhile(connected);
    AddTextRow(page, "sChosenUserName", "Session/YourName");
    page.AddSwitch("bAutoConnect", "Session/ByItself").Explain("Session/ByItselfSmall");
    page.AddSwitch("bAutoDetect", "Session/Detect").Explain("Session/DetectSmall");
    AddTextRow(page, "sManualServerUrl", "Session/StationAddress").Explain("Session/StationAddressSmall");
}

void AddSessionSettings() {
    if (!Customization::Get().appSettings.allowNetworking) return;
    bool station = LumoraConfig::Get().viewerMode == ViewerMode::Server;
    AddSettingsSection({"Session", station ? FillStation : FillVisitor});
}

} // namespace lumora
