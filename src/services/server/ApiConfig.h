#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lumora {

/// How to reach the edition's server: its address, the sender's name, and the key that proves it. Main thread only.
class ApiConfig {
public:
    /// Whether the edition uses the signed interface, and has an address and a key for it. Otherwise there is only the
    /// older one.
    static bool IsV2Enabled();

    /// The product's name, whatever device it runs on.
    static std::string AppName();
    /// The product's name in the form of the server's folders: "my-app". Throws when the name has no letter or digit.
    static std::string AppSlug() { return Slugify(AppName()); }
    static std::string Slugify(std::string_view name);
    /// The device's type, such as "Quest"; empty for builds that are not made for a certain type.
    static std::string DeviceType();

    /// 32 bytes. Throws when the edition's key is missing or invalid; the reason never contains the key.
    static std::string DeviceKeyBytes();

    /// How many seconds the server's clock is ahead of this device's. Kept over runs.
    static int64_t ClockSkewOffset();
    static void SetClockSkewOffset(int64_t seconds);

    static std::string ConfigEndpoint() { return Endpoint("/config/app.php"); }
    static std::string FeaturedToursEndpoint() { return Endpoint("/tours/featured.php"); }
    static std::string ConsentEndpoint() { return Endpoint("/privacy/consent-submit.php"); }
    static std::string ErrorReportEndpoint() { return Endpoint("/diagnostics/error-report.php"); }

private:
    static std::string Endpoint(std::string_view path);
};

} // namespace lumora
