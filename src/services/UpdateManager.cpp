#include "services/UpdateManager.h"

#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/ui/Toggle.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "ui/dialogs/DialogManager.h"

#include <nlohmann/json.hpp>

namespace lumora {

void UpdateManager::Awake() {
    if (!Claim(*this)) return;
    LanguageParameters::Provide("NEWVERSION", [] { return updateVersionName; });
}

void UpdateManager::Start() {
    if (Customization::Get().appSettings.updateCheckUrl.empty()) return;
    if (DialogPanel* dialog = DialogManager::GetDialog("Update")) Serve(*dialog);
    StartRoutine(CheckForUpdates());
}

void UpdateManager::Serve(DialogPanel& dialog) {
    const std::string& page = Customization::Get().appSettings.updatePageUrl;
    // An edition's own panel may have neither.
    if (auto* notAgain = dialog.GetObject().GetBelow<Toggle>(true)) {
        notAgain->onChanged.Add(*this, DontShowAgainToggle);
        // It may still be on for an older version.
        dialog.onOpened.Add(*this, [notAgain] { notAgain->SetOn(false, false); });
    }
    if (page.empty() && dialog.mainButton) {
        dialog.mainButton->GetObject().Destroy();
        dialog.mainButton = dialog.backButton;
    }
    dialog.onButton.Add(*this, [&page](const std::string& button) {
        if (button == "Show") System::OpenOutside(page);
    });
}

Routine UpdateManager::CheckForUpdates() {
    auto& settings = Customization::Get().appSettings;
    std::string address = settings.updateCheckUrl + "?appName=" + EscapeUrl(AppInfo::appName) +
                          "&version=" + EscapeUrl(AppInfo::appVersion);
    while (true) {
        HttpResponse answer = co_await Http::Get(Address::OfProgram(address));
        if (answer.Ok())
            ProcessResponse(answer.body);
        else
            Log::Error("[UpdateManager CheckForUpdates] Request error: {}", answer.error);
        if (settings.updateCheckInterval <= 0) co_return;
        co_await Seconds(settings.updateCheckInterval);
    }
}

void UpdateManager::ProcessResponse(std::string_view text) {
    std::string problem, name, message;
    int number = 0;
    auto json = ParseJson(text, &problem);
    if (!json) {
        Log::Error("[UpdateManager ProcessResponse] Error parsing JSON: {}", problem);
        return;
    }
    if (Fill(*json, "error", problem) && !problem.empty()) {
        if (problem != "No update available") Log::Info("[UpdateManager ProcessResponse] {}", problem);
        return;
    }
    Fill(*json, "versionNumber", number);
    Fill(*json, "versionName", name);
    Fill(*json, "versionMessage", message);
    // A version ends in its build number.
    if (number <= ReadInteger(Split(AppInfo::appVersion, ".").back()).value_or(0)) return;

    updateAvailable = true;
    updateVersion = number;
    updateVersionName = name;
    updateMessage = message;
    auto& store = KeyValueStore::Get();
    if (store.GetInteger("NoUpdateVersion").value_or(0) >= number) return;
    Log::Info("[UpdateManager ProcessResponse] Update available: {}", number);
    if (message.empty()) message = "Dialog/Version is now available";
    if (LanguageTools::HasTranslation(message)) message = LanguageTools::GetTranslation(message);
    Dialogs::Get().ShowDialog("Update", {}, message);
    store.SetText("lastUpdateCheck", text);
}

void UpdateManager::DontShowAgainToggle(bool on) {
    KeyValueStore::Get().SetInteger("NoUpdateVersion", on ? updateVersion : 0);
}

} // namespace lumora
