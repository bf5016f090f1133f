#include "foundation/storage/TextCipher.h"

#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(TextCipher, TheMaskIsTheEditions) {
    FreshDevice device;
    EXPECT_EQ(CryptoValidation("abcdef"), "abcdef");
    Customization::Get().appSettings.encMask = "20002001";
    EXPECT_EQ(CryptoValidation("abcdef"), "AbCeEf");
}

} // namespace lumora
