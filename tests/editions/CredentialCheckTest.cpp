#include "editions/brightvault/CredentialCheck.h"

#include "foundation/edition/Customization.h"
#include "support/Await.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

// The hashes of "mill wheel" and "Äpfel", made with `openssl passwd -6`.
const std::string
    wheel = "$6$tidewater$EPPaI9xKVHemmaHHbk1hyu2z2Ytxy5t5fkGKfTUvVLTqWssddGj.uWYUAp3ueE4PEHVBBeYexkkogeJ0NKhui1",
    apples = "$6$orchard$ET.hlhreVLAMpzgxj9YLHeDSWCCEeg6Ayolon0gYxe5i6VmN8TlS2kp.Q4RtrNYEvHaUYRBjIKFHcN2j0h7yg/";

struct CredentialCheckTest : testing::Test, FreshDevice {
    static bool Accepts(std::string accounts, std::string name, std::string password) {
        Customization::Get().appSettings.accounts = std::move(accounts);
        auto answer = CredentialCheck::Accepts(std::move(name), std::move(password));
        return Await(answer).value.value_or(false);
    }
};

TEST_F(CredentialCheckTest, OnlyWhoIsNamedGetsInWithTheirOwnPassword) {
    std::string accounts = "anna:" + wheel + "  Ben Hill:" + apples + "\n";
    EXPECT_TRUE(Accepts(accounts, "anna", "mill wheel"));
    EXPECT_TRUE(Accepts(accounts, "Ben Hill", "Äpfel"));
    for (auto [name, password] :
         {std::pair("anna", "Äpfel"), {"Ben", "Äpfel"}, {"", ""}, {"anna", ""}, {"anna", wheel.c_str()}})
        EXPECT_FALSE(Accepts(accounts, name, password)) << name;
}

TEST_F(CredentialCheckTest, WithoutAccountsOrWithBadHashesNobodyGetsIn) {
    for (std::string accounts : {"", "anna", "anna:", ":", "anna:secret", "anna:$6$", "anna:*0"})
        for (std::string password : {"", "secret", "$6$", "*0"}) EXPECT_FALSE(Accepts(accounts, "anna", password));
    Customization::Get().appSettings.accounts = "";
    EXPECT_FALSE(CredentialCheck::Configured());
}

} // namespace
} // namespace lumora
