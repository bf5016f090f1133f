#include "session/panels/SessionSettings.h"

#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/preferences/Preferences.h"
#include "library/settings/SettingsPages.h"
#include "session/RemoteControl.h"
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

/// Whoever types an address means that station, also while another one leads. After a slip, nobody is cut off.
static void JoinTypedStation(const std::string& typed) {
    if (typed.empty()) return;
    if (!StartNetwork::ValidateAddress(typed).empty()) return StartNetwork::The().ConnectToServer(typed);
    Dialogs::Get().ShowError(LanguageTools::GetTranslation("Networking/InvalidRemoteAddressX", {}, {typed}), "");
}

static void FillVisitor(SettingsPage& page) {
    StartNetwork& network = StartNetwork::The();
    auto connected = [&network] { return network.ClientIsConnected(); };
    // Whoever has left by the cross in the bar is still connected.
    auto hasLeft = [] {
        const PlayerScript* user = RemoteControl::The().localPlayer.Get();
        return user && !user->isJoined;
    };
    page.AddButton("Connect", "Session/Visit", "Session/Join", [&network] { network.ConnectToServer(); })
        .Show([&network, hasLeft] {
            return hasLeft() ? LanguageTools::GetTranslation("Session/JoinText") : network.StatusText();
        })
        .OnlyWhile([connected, hasLeft] { return !connected() || hasLeft(); });
    page.AddButton("Disconnect", "Session/LeaveRow", "Settings/Disconnect",
                   [&network] { network.DisconnectFromServer(); })
        .OnlyWhile(connected);
    AddTextRow(page, preferences.chosenUserName, "Session/YourName").Show([] {
        return LanguageTools::GetTranslation("Session/NameForGuide", {}, {CustomAuthenticator::OwnName(false)});
    });
    if (LumoraConfig::Get().viewerMode == ViewerMode::Player)
        page.AddSwitch(preferences.autoConnect, "Session/ByItself").Explain("Session/ByItselfSmall");
    page.AddSwitch(preferences.autoDetect, "Session/Detect").Explain("Session/DetectSmall");
    SettingsRow& station = AddTextRow(page, preferences.manualServerUrl, "Session/StationAddress");
    station.Explain("Session/StationAddressSmall");
    station.GetObject().GetBelow<VRInputField>(true)->onSubmit.Add(station, JoinTypedStation);
}

void AddSessionSettings() {
    if (!Customization::Get().appSettings.allowNetworking) return;
    bool station = LumoraConfig::Get().viewerMode == ViewerMode::Server;
    AddSettingsSection({"Session", station ? FillStation : FillVisitor});
}

} // namespace lumora
