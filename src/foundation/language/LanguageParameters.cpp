#include "foundation/language/LanguageParameters.h"

#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/NetworkTools.h"
#include "foundation/storage/StorageManager.h"

#include <algorithm>
#include <unordered_map>

namespace lumora {

namespace {

using Functions = std::unordered_map<std::string, std::function<std::string()>>;

Functions& Parameters() {
    static auto serial = [] { return AppInfo::userDeviceSerial; };
    static Functions functions{
        {"APPNAME", [] { return Customization::Get().ProductName(); }},
        {"APPVERSION", [] { return AppInfo::appVersion; }},
        {"APPFOLDER", [] { return Customization::Get().appSettings.localStorageSubFolder; }},
        {"PACKAGENAME", [] { return AppInfo::appBundleId; }},
        {"CLIENTAPPNAME", [] { return Customization::Get().appSettings.appName; }},
        {"SERVERAPPNAME", [] { return Customization::Get().appSettings.appNameServer; }},
        {"SERIAL", serial},
        {"SERIALNUMBER", serial},
        {"LOCALIP", [] { return LumoraConfig::localIP; }},
        {"EXTERNALIP", [] { return NetworkTools::externalIP; }},
        {"STORAGEFOLDER", [] { return StorageManager::preferredStoragePathText; }},
        {"USERNAME", [] { return preferences.chosenUserName.Get(); }},
        // Folders above provide these.
        {"NEWVERSION", {}},
        {"PRIVACYPOLICY", {}},
        {"SERVERADDRESS", {}},
        {"TOURSFOLDER", {}},
        {"PACKAGESFOLDER", {}},
        {"USERPACKAGESFOLDER", {}},
    };
    return functions;
}

} // namespace

void LanguageParameters::Provide(std::string_view name, std::function<std::string()> value) {
    Parameters()[Upper(name)] = std::move(value);
}

std::optional<std::string> LanguageParameters::GetParameterValue(std::string_view name) {
    auto found = Parameters().find(Upper(name));
    if (found == Parameters().end()) return {};
    return found->second ? found->second() : std::string();
}

bool LanguageParameters::IsPersonal(std::string_view name) {
    // The folders are below the user's own, which has their name.
    static constexpr std::string_view names[] = {"SERIAL",      "SERIALNUMBER",   "USERNAME",          "STORAGEFOLDER",
                                                 "TOURSFOLDER", "PACKAGESFOLDER", "USERPACKAGESFOLDER"};
    return std::ranges::find(names, Upper(name)) != std::end(names);
}

std::string LanguageParameters::FormatText(std::string_view text) {
    std::string result;
    size_t done = 0;
    for (size_t open = text.find("{["); open != std::string_view::npos; open = text.find("{[", open + 1)) {
        size_t close = text.find("]}", open);
        if (close == std::string_view::npos) break;
        auto value = GetParameterValue(text.substr(open + 2, close - open - 2));
        if (!value) continue;
        result.append(text.substr(done, open - done)) += *value;
        done = close + 2;
        open = close;
    }
    return result.append(text.substr(done));
}

} // namespace lumora
