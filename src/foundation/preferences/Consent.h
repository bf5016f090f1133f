#pragma once

#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"

namespace lumora {

/// What the user allows to be known of them. An edition that asks nobody has decided for all.
struct Consent {
    /// Their data may be stored and sent.
    static bool ToData() {
        return !Customization::Get().privacySettings.usePrivacyConsent || Preferences::GetBool("bConsentDataStorage");
    }
    static bool ToErrorLogging() { return ToData() && Preferences::GetBool("bConsentErrorLogging"); }
    static bool ToUsageLogging() { return ToData() && Preferences::GetBool("bConsentUsageLogging"); }
    static bool ToTracking() { return ToData() && Preferences::GetBool("bConsentAnonymousTracking"); }

    /// The edition starts nothing before that.
    static bool IsMissing() { return Customization::Get().privacySettings.requireDataStorageConsent && !ToData(); }
};

} // namespace lumora
