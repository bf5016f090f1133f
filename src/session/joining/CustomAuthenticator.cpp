#include "session/joining/CustomAuthenticator.h"

#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/preferences/Consent.h"
#include "services/diagnostics/DebugPanel.h"
#include "session/StartNetwork.h"
#include "session/joining/CustomNetworkManager.h"
#include "session/joining/ProjectCode.h"

namespace lumora {

/// In seconds. A live device is heard twice a second. When one was silent for longer than this and connects again, it
/// was restarted.
static constexpr double silenceOfTheDead = 1.5;

/// A text from another device as it may stand in the log.
static std::string OneLine(std::string_view text) {
    constexpr size_t longest = 200;
    return Replace(CutUtf16(text, longest), "\n", " ");
}

/// Why the station refuses, in this user's language: the station's words are in its own.
static std::string WordsFor(const CustomAuthenticator::AuthResponseMessage& response) {
    static const Pattern numbers(R"(\d+)");
    if (response.code == CustomAuthenticator::WrongProject)
        return LanguageTools::GetTranslation("Networking/WrongProject");
    auto found = numbers.FindAll(response.message);
    if (response.code != CustomAuthenticator::OldVersion || found.empty()) return response.message;
    return LanguageParameters::FormatText(
        LanguageTools::GetTranslation("Networking/ClientVersionUpdate", {}, {found.back()[0]}));
}

void CustomAuthenticator::Awake() {
    if (!Claim(*this)) return;
    manager.ReceiveOnServer<AuthRequestMessage>(
        [this](Connection& from, const AuthRequestMessage& request) { OnAuthRequestMessage(from, request); });
    manager.ReceiveOnClient<AuthResponseMessage>(
        [this](const AuthResponseMessage& response) { OnAuthResponseMessage(response); });
    manager.ReceiveOnServer<StationQuestion>(
        [this](Connection& from, const StationQuestion& asked) { OnStationQuestion(from, asked); });
    manager.ReceiveOnClient<StationAnswer>([this](const StationAnswer& answer) { OnStationAnswer(answer); });
}

void CustomAuthenticator::OnClientAuthenticate() {
    if (ProjectCode::IsPublic() || manager.ServerActive())
        return AskToJoin(Customization::Get().appSettings.projectCode);
    question = ProjectCode::NewNumber();
    manager.SendToServer(StationQuestion{question});
}

std::string CustomAuthenticator::OwnName(bool atStation) {
    std::string chosen = (atStation ? preferences.serverUserName : preferences.chosenUserName).Get();
    if (!chosen.empty()) return chosen;
    if (atStation) return preferences.serverUserNameDefault.Get();
    bool known = Consent::ToData() && !AppInfo::userName.empty() && AppInfo::userName != "UNKNOWN";
    return known ? AppInfo::userName : NameOfVisitor();
}

void CustomAuthenticator::AskToJoin(std::string code) {
    manager.SendToServer(AuthRequestMessage{
        .authUsername = OwnName(manager.ServerActive()),
        .authProjectCode = std::move(code),
        .authSerial = IdOfVisitor(),
        .authVersion = AppInfo::appVersionCode,
        .authAutoJoin = preferences.autoJoin.Get(),
    });
}

// On the station.

void CustomAuthenticator::OnStationQuestion(const Connection& connection, const StationQuestion& asked) {
    std::string& number = questions[connection.id] = ProjectCode::NewNumber();
    manager.SendTo(connection, StationAnswer{ProjectCode::Prove(ProjectCode::Purpose::Station, asked.number), number});
}

void CustomAuthenticator::Forget(const Connection& connection) {
    if (questions.erase(connection.id) && !connectionAuthInfo.contains(connection.id))
        Log::Error("S [CustomAuthenticator] {} has gone without joining: its project is another one",
                   connection.address);
    connectionAuthInfo.erase(connection.id);
}

bool CustomAuthenticator::KnowsCode(const Connection& connection, const std::string& shown) const {
    if (shown == Customization::Get().appSettings.projectCode) return true;
    auto asked = questions.find(connection.id);
    return asked != questions.end() && ProjectCode::IsKnownTo(shown, ProjectCode::Purpose::Visitor, asked->second);
}

void CustomAuthenticator::OnAuthRequestMessage(Connection& connection, const AuthRequestMessage& request) {
    // A refused device could ask again and again until it is disconnected: only its first request is answered.
    if (!connectionAuthInfo.try_emplace(connection.id, request).second) return;
    const AppSettings& settings = Customization::Get().appSettings;
    AuthResponseMessage answer{Success, "Success"};
    if (!connection.IsHost() && !KnowsCode(connection, request.authProjectCode))
        answer = {WrongProject, "Wrong project code"};
    else if (!connection.IsHost() && request.authVersion < settings.minVersionForConnection)
        answer = {OldVersion,
                  LanguageParameters::FormatText(LanguageTools::GetTranslation(
                      "Networking/ClientVersionUpdate", {}, {std::to_string(settings.minVersionForConnection)}))};
    if (answer.code != Success) {
        Log::Error("S [CustomAuthenticator] {} may not join: {}. Its project is \"{}\", its version {}",
                   connection.address, OneLine(answer.message), OneLine(request.authProjectCode), request.authVersion);
        if (auto* panel = DebugPanel::Instance(); panel && answer.code == OldVersion)
            panel->AddError(fmt::format("[{}] Client connection failed. Client version {} < {}", connection.address,
                                        request.authVersion, settings.minVersionForConnection));
        manager.SendTo(connection, answer);
        StartRoutine(DelayedDisconnect(connection.id, 3)); // the answer must arrive first
        return;
    }
    Log::Info("S [CustomAuthenticator] {} joins from {}", request.authSerial, connection.address);
    MakeWayFor(connection, request.authSerial);
    manager.SendTo(connection, answer);
    manager.Accept(connection);
    manager.Spawn(CustomNetworkManager::User, &connection);
}

/// Removes an earlier connection of the same device, which may come back before the loss of its connection was noticed.
/// Computers that were copied from one disk share their serial number, and one that loads a tour may be silent, too.
void CustomAuthenticator::MakeWayFor(const Connection& connection, const std::string& serial) {
    if (serial.empty()) return; // without a serial, another device could be removed
    std::vector<int> dead;
    for (auto& [id, other] : manager.Connections())
        if (auto known = connectionAuthInfo.find(id);
            id && id != connection.id && known != connectionAuthInfo.end() && known->second.authSerial == serial &&
            other->address == connection.address && manager.SilenceOf(*other) > silenceOfTheDead)
            dead.push_back(id);
    for (int id : dead) manager.Drop(id);
}

Routine CustomAuthenticator::DelayedDisconnect(int connection, double waitTime) {
    co_await RealSeconds(waitTime);
    auto found = manager.Connections().find(connection);
    if (found != manager.Connections().end()) manager.Disconnect(*found->second);
}

// On a player.

void CustomAuthenticator::OnStationAnswer(const StationAnswer& answer) {
    if (question.empty()) return;
    if (!ProjectCode::IsKnownTo(answer.proof, ProjectCode::Purpose::Station, std::exchange(question, {})))
        return OnAuthResponseMessage({WrongProject, "Wrong project code"});
    AskToJoin(ProjectCode::Prove(ProjectCode::Purpose::Visitor, answer.number));
}

void CustomAuthenticator::OnAuthResponseMessage(const AuthResponseMessage& response) {
    if (response.code == Success) return manager.ClientAccept();
    Log::Error("C [CustomAuthenticator] The station refuses: {} {}", response.code, OneLine(response.message));
    auto* network = StartNetwork::Instance();
    if (!network) return manager.StopClient();
    std::string reason = WordsFor(response);
    if (response.code == OldVersion) {
        network->DisconnectFromServer();
        Dialogs::Get().ShowError(reason + "\n" + LanguageTools::GetTranslation("Networking/AutoConnectPaused"),
                                 LanguageTools::GetTranslation("Networking/Disconnected"), 4, {}, {}, "red");
    }
    manager.StopClient();
    network->MarkAddressDirty(std::move(reason));
}

} // namespace lumora
