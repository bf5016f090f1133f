#include "session/panels/SessionSettings.h"

#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/preferences/Preferences.h"
#include "library/settings/SettingsPages.h"
#include "session/StartNetwork.h"
#include "session/joining/CustomAuthenticator.h"

namespace lumora {

/// Adds a field for a text, which is saved when the user leaves it.
static SettingsRow& AddTextRow(SettingsPage& page, Preference<std::string>& preference, const char* words) {
    SettingsRow& row = page.AddRow(preference.name, words);
    VRInputField& field = Look::AddField("Text", row.End(), SettingsPage::controlWidth);
    field.preference = &preference;
    return row;
}

static void FillStation(SettingsPage& page) {
    StartNetwork& network = StartNetwork::The();
    auto runs = [&network] { return network.ServerRuns(); };
    page.AddButton("Start", "Session/Station", "Session/Start", [&network] { network.StartServer(); })
        .Show([&network] { return network.ServerStatusText(); })
        .OnlyWhile([runs] { return !runs(); });
    page.AddButton("Stop", "Session/StopStation", "Dialog/Stop", [&network] { network.StopServer(); }).OnlyWhile(runs);
    AddTextRow(page, preferences.serverUserName, "Session/YourName");
}

static void FillVisitor(SettingsPage& page) {
    StartNetwork& network = StartNetwork::The();
    auto connected = [&network] { return network.ClientIsConnected(); };
    page.AddButton("Connect", "Session/Visit", "Session/Join", [&network] { network.ConnectToServer(); })
        .Show([&network] { return network.StatusText(); })
        .OnlyWhile([connected] { return !connected(); });
    page.AddButton("Disconnect", "Session/LeaveRow", "Settings/Disconnect",
                   [&network] { network.DisconnectFromServer(); })
        .OnlyWhile(connected);
    AddTextRow(page, preferences.chosenUserName, "Session/YourName").Show([] {
        return LanguageTools::GetTranslation("Session/NameForGuide", {}, {CustomAuthenticator::OwnName(false)});
    });
    if (LumoraConfig::Get().viewerMode == ViewerMode::Player)
        page.AddSwitch(preferences.autoConnect, "Session/ByItself").Explain("Session/ByItselfSmall");
    page.AddSwitch(preferences.autoDetect, "Session/Detect").Explain("Session/DetectSmall");
    AddTextRow(page, preferences.manualServerUrl, "Session/StationAddress").Explain("Session/StationAddressSmall");
}

void AddSessionSettings() {
    if (!Customization::Get().appSettings.allowNetworking) return;
    bool station = LumoraConfig::Get().viewerMode == ViewerMode::Server;
    AddSettingsSection({"Session", station ? FillStation : FillVisitor});
}

} // namespace lumora
