/*
 * Holds an edition's choices about privacy and the dialog's texts by language. The fields fill
 * themselves from the reader while the object is constructed, or keep their defaults without one.
 * SettingsReader treats a mistake whose path contains this class's name as grave, so renaming or
 * removing a field can keep an edition with an older file from starting.
 */
#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// What the edition asks its users about their data.
class PrivacySettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    /// The privacy dialog's texts in one language.
    struct PolicySetting : SettingsClass {
        using SettingsClass::SettingsClass;
        // Compared without regard to case. "de" also serves a user with "de-AT", but "de-AT" does
        // not serve one with "de".
        SETTING(std::string, languageCode, "", "the language: \"en\", \"de-AT\"");
        SETTING(std::string, titleLabel, "", "heading");
        SETTING(std::string, policyText, "", "text");
        SETTING(std::string, openPolicyLabel, "", "button that opens the policy");
        SETTING(std::string, closePolicyLabel, "", "button that closes it");
        SETTING(std::string, consentLabel, "", "what is consented to");
        SETTING(std::string, toggleLabel, "", "text at the switch");
        SETTING(std::string, rejectLabel, "", "button that refuses");
        SETTING(std::string, acceptLabel, "", "button that consents");
        SETTING(std::string, url, "", "the policy in this language");
        // The unused fields must stay declared as long as files name them: a key without a field
        // is noted as unknown.
        SETTING(int, urlVersion, 1, "unused: version of that page");
        SETTING(std::string, urlText, "", "unused: text of the link to it");
        SETTING(std::string, appId, "", "unused: the program that it is for");
        SETTING(std::string, type, "", "unused: kind of policy");
        SETTING(int, version, 1, "unused: version of these texts");
    };

    SETTING(bool, usePrivacyConsent, false, "users are asked for their consent");
    SETTING(bool, requireDataStorageConsent, false, "nothing starts before they agreed to data being stored");
    SETTING(bool, allowErrorLogging, true, "errors may be reported, until the user decides");
    SETTING(bool, allowRegularLogging, true, "use may be recorded, until the user decides");
    SETTING(bool, allowAnonymousTracking, true, "use may be counted, until the user decides");
    SETTING(std::string, policyAppId, "", "the program's id in records of consent");
    // PolicyConsent does not look at this; its caller passes the version to record.
    SETTING(int, policyVersion, 1, "version of the policy; users are asked again when it grows");
    SETTING(std::string, policyUrl, "", "page with the policy");
    SETTING(int, policyUrlVersion, 1, "unused: version of that page");
    SETTING(bool, addLanguageCodeToUrl, true, "its address gets the user's language");
    SETTING(std::string, offlineWebPolicy, "", "the page for those without a connection");
    // TextsFor takes the first match, so put "de-AT" before "de". A later source replaces the
    // whole list instead of adding to it.
    SETTING(std::vector<PolicySetting>, policySettings, {}, "texts of the privacy dialog by language");

    /// The first texts whose language is this code or its first two letters; empty ones when there are none.
    PolicySetting TextsFor(std::string_view languageCode) const;
    /// The record of the user's decision now, as the maker's server takes it.
    Json PolicyConsent(std::string_view type, int version, bool consentGiven) const;
};

} // namespace lumora
