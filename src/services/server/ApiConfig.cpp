#include "services/server/ApiConfig.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/TextCipher.h"

#include <charconv>
#include <stdexcept>
#include <utility>

namespace lumora {

namespace {

constexpr std::string_view clockOffsetKey = "LUMO_API_CLOCK_OFFSET";

const AppSettings& ServerEdition() { return Customization::Get().appSettings; }

bool IsSlugLetter(char letter) { return (letter >= 'a' && letter <= 'z') || (letter >= '0' && letter <= '9'); }

} // namespace

bool ApiConfig::IsV2Enabled() {
    if (!ServerEdition().useApiV2) return false;
    if (!ServerEdition().serverUrlV2.empty() && !ServerEdition().apiKey.empty()) return true;
    static bool told = false;
    if (!std::exchange(told, true))
        Log::Error("[ApiConfig] useApiV2 is set but serverUrlV2/apiKey is empty — V2 disabled for this session, "
                   "V1 flow used");
    return false;
}

std::string ApiConfig::AppName() { return ServerEdition().appName; }

std::string ApiConfig::Slugify(std::string_view name) {
    constexpr size_t longest = 64;
    std::string slug;
    for (char letter : Lower(name)) {
        if (IsSlugLetter(letter))
            slug += letter;
        else if (!slug.empty() && slug.back() != '-')
            slug += '-';
    }
    slug.resize(std::min(slug.size(), longest));
    while (slug.ends_with('-')) slug.pop_back();
    if (slug.empty())
        throw std::runtime_error(fmt::format("The name \"{}\" needs a letter or a digit for the server", name));
    return slug;
}

std::string ApiConfig::DeviceType() {
    switch (XRDeviceBrand brand = LumoraConfig::Get().buildForBrand) {
    case XRDeviceBrand::All:
    case XRDeviceBrand::PicoG2: return {};
    case XRDeviceBrand::PicoLegacy: return "Pico";
    default: return std::string(NameOf(brand));
    }
}

std::string ApiConfig::DeviceKeyBytes() {
    constexpr size_t digits = 64;
    const std::string& key = ServerEdition().apiKey;
    if (key.empty()) throw std::runtime_error("AppSettings.apiKey is empty. Set the edition's device key");
    if (key.size() != digits)
        throw std::runtime_error(fmt::format("AppSettings.apiKey is {} hex chars, expected {}", key.size(), digits));
    auto bytes = FromHexadecimal(key);
    if (!bytes) throw std::runtime_error("AppSettings.apiKey contains non-hex characters");
    return *bytes;
}

int64_t ApiConfig::ClockSkewOffset() {
    std::string stored = KeyValueStore::Get().GetText(clockOffsetKey).value_or("0");
    int64_t seconds = 0;
    std::from_chars(stored.data(), stored.data() + stored.size(), seconds);
    return seconds;
}

void ApiConfig::SetClockSkewOffset(int64_t seconds) {
    KeyValueStore::Get().SetText(clockOffsetKey, std::to_string(seconds));
}

std::string ApiConfig::Endpoint(std::string_view path) {
    std::string address = ServerEdition().serverUrlV2;
    while (address.ends_with('/')) address.pop_back();
    return address.append(path);
}

} // namespace lumora
