#pragma once

#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"

namespace lumora {

/// The data that users allow the program to store and send. An edition that does not ask has decided for all users.
struct Consent {
    /// Whether the user's data may be stored and sent.
    static bool ToData() {
        return !Customization::Get().privacySettings.usePrivacyConsent || preferences.consentDataStorage.Get();
    }
    static bool ToErrorLogging() { return ToData() && preferences.consentErrorLogging.Get(); }
    static bool ToUsageLogging() { return ToData() && preferences.consentUsageLogging.Get(); }
    static bool ToTracking() { return ToData() && preferences.consentAnonymousTracking.Get(); }

    /// Whether the edition requires consent that the user has not given yet: it starts nothing before that.
    static bool IsMissing() { return Customization::Get().privacySettings.requireDataStorageConsent && !ToData(); }
};

} // namespace lumora
