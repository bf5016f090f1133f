/*
 * Picks the privacy dialog's texts for a language and builds the record of a decision about
 * consent. The record joins the edition's fields with the program, device, user and time; it is
 * only returned here, not stored or sent.
 */
#include "foundation/edition/PrivacySettings.h"

#include "engine/base/Digests.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/ConsentFileStore.h"
#include "foundation/values/TimeTexts.h"

#include <fmt/chrono.h>

namespace lumora {

PrivacySettings::PolicySetting PrivacySettings::TextsFor(std::string_view languageCode) const {
    // Each entry is tested against both forms before the next one, so for "de-AT" an entry "de"
    // wins if it stands before "de-AT".
    for (auto& texts : policySettings)
        if (EqualsIgnoringCase(texts.languageCode, languageCode) ||
            EqualsIgnoringCase(texts.languageCode, languageCode.substr(0, 2)))
            return texts;
    return {};
}

Json PrivacySettings::PolicyConsent(std::string_view type, int version, bool consentGiven) const {
    // Read once, so that the local and the UTC time in the record are the same moment.
    WallTime now = Time::Wall();
    auto last = ConsentFileStore::TryLoad();
    // The name in the stored consent goes before the current one, so unique_id does not follow a
    // change of appName while that consent is kept.
    std::string firstName = last ? last->appName : AppInfo::appName;
    auto utc = fmt::gmtime(std::chrono::system_clock::to_time_t(now));
    return {{"request_id", NewUuid()},
            {"app_id", policyAppId},
            {"app_name", AppInfo::appName},
            {"serial_number", AppInfo::userDeviceSerial},
            {"unique_id", Sha256(firstName + "||" + AppInfo::userDeviceSerial)},
            {"email_address", ""},
            {"custom_id", AppInfo::userName},
            {"ip_address", ""},
            {"policy_id", ""},
            {"language_code", LanguageTools::CurrentLanguageCode()},
            {"policy_type", type},
            {"policy_version", version},
            {"consent_value", consentGiven},
            {"timestamp", ""},
            {"user_timestamp", GetDateTime(now)},
            {"user_timestamp_utc", fmt::format("{:%Y-%m-%d %H:%M:%S}", utc)}};
}

} // namespace lumora
