#include "editions/workshop/server/ApiAuthVectorTest.h"

#include "editions/workshop/server/ApiTestRunner.h"
#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "services/server/ApiConfig.h"
#include "services/server/ApiSigning.h"

namespace lumora {

namespace {

struct Vector {
    const char *name, *path;
    int64_t timestamp;
    /// Exactly as it is sent: the signature covers every character.
    const char* body;
    const char *bodyDigest, *signature;
};

constexpr const char *configPath = "/api/v2/config/app.php",
                     *usualBody = R"({"device_serial":"abc","app_name":"test-app"})",
                     *usualDigest = "b4f49acbf054daab9874d1e4e011d09b5e470b3ba698ca6a71deae417e51b89e";

constexpr Vector vectors[] = {
    {"device_basic", configPath, 1700000000, usualBody, usualDigest,
     "b306ee28867678e7ccba62ddba338ad55c1048ee6a0d3d843153aadca96151f7"},
    {"empty_body", configPath, 1700000000, "", "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855",
     "947f8ee7218525e3dcea676e7891a1eb144520f4f62c6aad8ef25876a5e3748a"},
    {"unicode_body", configPath, 1700000000, R"({"name":"héllo","emoji":"🔑"})",
     "a3004d3e2b2b5fecb79a9afe558e7945d370d330dc17c579c09eeaad6afd834e",
     "a5e29282ab002b547bbfad062deb87b93b983dbbd2ca2813f4e173bfebaf940e"},
    {"long_path", "/api/v2/diagnostics/error-report.php", 1700000000,
     R"({"device_serial":"long-device-serial-1234567890","app_name":"test-app","severity":"error"})",
     "d7039f5ad8c9aa377c66ab598fd94b91eba5322187471e50b646515af3bfb9d8",
     "21e6f810f7af5ddabe4e2fa797f2c445112ad453856ef5e1a6cc6d4dd23a8d22"},
    {"path_with_query", "/api/v2/foo.php?a=1&b=2", 1700000000, R"({"device_serial":"abc"})",
     "94e92a28179aa4dbcf3bf5a740f514df446ec5d379b2a32cea567c62dddc0c65",
     "384d200fb1b782cd3bc4ce3455ff7831e49dce5569e9c0ca98e021a10d1daf30"},
    {"whitespace_body", configPath, 1700000000, R"({  "device_serial" : "abc" ,  "app_name":"test-app"  })",
     "758af778e792332b6be790a1bdd6a34cc3e63a9bb2cae8c487939893efbb2b80",
     "c4ee188f356fe5613929e5ed18e6af37f011b90314ba520940492f58ccfc2b44"},
    {"recent_timestamp", configPath, 2000000000, usualBody, usualDigest,
     "3a2b0340df1fb7fcaa0c2c8d229600ef9cdd7fbf6e820a9201b706375bc472ad"},
};

std::string Difference(std::string_view expected, std::string_view got) {
    return fmt::format("\n  expected: {}\n  got:      {}", expected, got);
}

} // namespace

Routine ApiAuthVectorTest::RunTests() {
    Log::Info("[ApiAuthVectorTest] Starting...");
    for (auto& [name, path, timestamp, body, bodyDigest, expected] : vectors) {
        std::string signedText = fmt::format("v1|device|POST|{}|{}|{}", path, timestamp, bodyDigest);
        std::string canonical = ApiSigning::BuildCanonical("device", "POST", path, timestamp, body);
        std::string signature = HmacSha256(ApiConfig::DeviceKeyBytes(), canonical);
        if (canonical != signedText)
            testRunner->ReportFail(fmt::format("{} canonical", name), Difference(signedText, canonical));
        else
            testRunner->Report(fmt::format("{} canonical+signature", name), signature == expected,
                               Difference(expected, signature));
    }
    Log::Info("[ApiAuthVectorTest] Done.");
    co_return;
}

} // namespace lumora
