#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lumora {

/// How the edition's server is reached: its address, who asks, and the key by which it knows that. Main thread only.
class ApiConfig {
public:
    /// The edition wants the signed interface, and names an address and a key. Else there is only the older one.
    static bool IsV2Enabled();

    /// The product's name, whatever device it runs on.
    static std::string AppName();
    /// The same as the server's folders have it: "my-app". Throws when the name has no letter or digit.
    static std::string AppSlug() { return Slugify(AppName()); }
    static std::string Slugify(std::string_view name);
    /// "Quest"; empty for builds that are not made for one kind.
    static std::string DeviceType();

    /// 32 bytes. Throws when the edition's key is missing or not what it must be; the reason never holds the key.
    static std::string DeviceKeyBytes();

    /// Seconds that the server's clock is ahead of this device's. Kept over runs.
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
