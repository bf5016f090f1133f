/*
 * Looks up the public address when a text first needs it, and keeps it in NetworkTools::externalIP
 * and in the key-value store. The text gets whatever is known at that moment, possibly nothing,
 * while LookUp goes on in the background until Take accepts an answer.
 */
#include "session/joining/GetExternalIPAddress.h"

#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/NetworkTools.h"

#include <nlohmann/json.hpp>

#include <arpa/inet.h>

namespace lumora {

static constexpr const char* addressKey = "external_ip";

static bool IsConsentMissing() {
    // Consent counts as missing only in editions that ask for it.
    const PrivacySettings& privacy = Customization::Get().privacySettings;
    return privacy.usePrivacyConsent && !preferences.consentDataStorage.Get();
}

static bool IsAddress(const std::string& text) {
    // An in6_addr has 16 bytes, enough for either family: IPv4 writes only 4.
    in6_addr parsed;
    return inet_pton(AF_INET, text.c_str(), &parsed) == 1 || inet_pton(AF_INET6, text.c_str(), &parsed) == 1;
}

void GetExternalIPAddress::Awake() {
    if (!Claim(*this)) return;
    LanguageParameters::Provide("EXTERNALIP", [self = Ref(this)] {
        bool wanted = self && NetworkTools::externalIP.empty() && !self->lookingUp.Running();
        if (wanted && !Customization::Get().appSessionSettings.publicAddressUrl.empty() && !IsConsentMissing())
            self->lookingUp = self->StartRoutine(self->LookUp());
        return NetworkTools::externalIP;
    });
}

Routine GetExternalIPAddress::LookUp() {
    constexpr double longestPause = 600;
    // The pauses double from 2 seconds up to 512, then stay at 600.
    for (double pause = 2;; pause = std::min(pause * 2, longestPause)) {
        HttpResponse answer = co_await Http::Get(
            Address::OfProgram(Customization::Get().appSessionSettings.publicAddressUrl + "?format=json"), 20);
        if (answer.Ok() && Take(answer.body)) co_return;
        Log::Info("[GetExternalIPAddress] {}", answer.Ok() ? "The answer is no address" : answer.error.ForLog());
        // Falls back on the address stored by an earlier success, without ending the search for a
        // current one.
        if (NetworkTools::externalIP.empty())
            NetworkTools::externalIP = KeyValueStore::Get().GetText(addressKey).value_or("");
        co_await RealSeconds(pause);
    }
}

bool GetExternalIPAddress::Take(std::string_view json) {
    auto answer = ParseJson(json);
    std::string address;
    // Nothing is stored unless the whole chain holds, so a bad answer leaves the last good address
    // in place.
    if (!answer || !answer->is_object() || !Fill(*answer, "ip", address) || !IsAddress(address)) return false;
    NetworkTools::externalIP = address;
    KeyValueStore::Get().SetText(addressKey, address);
    return true;
}

} // namespace lumora
