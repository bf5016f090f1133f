/*
 * Checks that encrypted texts can be exchanged with other programs, and that an edition's mask
 * alters a text.
 */
#include "foundation/storage/TextCipher.h"

#include "support/FreshDevice.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(TextCipher, ReadsWhatOtherProgramsWrite) {
    // Made by openssl enc -aes-256-cbc; the key is the pass phrase's SHA-256.
    EXPECT_EQ(AESDecrypt("MDEyMzQ1Njc4OWFiY2RlZmNkR1L8TfYCkH64pgQ89GY=", "lamp"), "Grüße");
    std::string once = AESEncrypt("Grüße", "lamp");
    // The same text and key must give a new result each time, and either can be decrypted.
    EXPECT_NE(once, AESEncrypt("Grüße", "lamp"));
    EXPECT_EQ(AESDecrypt(once, "lamp"), "Grüße");
    // Compared by value because a wrong key may, by chance, still leave valid padding and yield
    // garbage.
    EXPECT_NE(AESDecrypt(once, "wick"), "Grüße");
    for (auto* damaged : {"", "c2hvcnQ=", "no base 64!"}) EXPECT_FALSE(AESDecrypt(damaged, "lamp")) << damaged;
}

TEST(TextCipher, TheMaskIsTheEditions) {
    FreshDevice device;
    EXPECT_EQ(CryptoValidation("abcdef"), "abcdef");
    Customization::Get().appSettings.encMask = "20002001";
    EXPECT_EQ(CryptoValidation("abcdef"), "AbCeEf");
}

} // namespace lumora
