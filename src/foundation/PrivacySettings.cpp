/*
 * Finds the policy texts for a language code, by the whole code or its first two letters.
 */
#include "foundation/PrivacySettings.h"

#include "engine/base/Texts.h"

namespace lumora {

PrivacySettings::PolicySetting PrivacySettings::TextsFor(std::string_view languageCode) const {
    // The first match wins, even if a later entry fits the whole code.
    for (auto& texts : policySettings)
        if (EqualsIgnoringCase(texts.languageCode, languageCode) ||
            EqualsIgnoringCase(texts.languageCode, languageCode.substr(0, 2)))
            return texts;
    return {};
}

} // namespace lumora
