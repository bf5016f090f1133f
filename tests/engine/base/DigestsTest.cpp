/*
 * Compares digests, encryption and random numbers with fixed values, because other devices and
 * servers have to arrive at the same ones. Damaged input must give no value instead of a wrong
 * one, while encrypting with an unusable key throws.
 */
#include "engine/base/Digests.h"
#include "engine/base/Random.h"

#include <gtest/gtest.h>

#include <set>

namespace lumora {

TEST(Digests, MatchPublishedValues) {
    EXPECT_EQ(Sha256("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(Md5(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(HmacSha256("Jefe", "what do ya want for nothing?"),
              "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
}

TEST(Digests, Base64TakesWhatIsWholeOnly) {
    // These lengths go through all cases of padding: none, two signs and one.
    for (std::string_view data : {"", "f", "fo", "foo", "foob"}) EXPECT_EQ(FromBase64(ToBase64(data)), data);
    // These bytes need both characters in which the usual alphabet differs from the one for
    // addresses.
    EXPECT_EQ(ToBase64("\xFB\xFF"), "+/8=");
    EXPECT_EQ(FromBase64("Zm9v\r\nYg=="), "foob");
    // Padding that is missing, too short, too long or in the middle is refused, and so is a
    // foreign character.
    for (auto text : {"Zg", "Zg=", "Z===", "Zg==Zg==", "Zm9*", "===="})
        EXPECT_EQ(FromBase64(text), std::nullopt) << text;
}

TEST(Digests, AesMatchesPublishedValuesAndRefusesDamage) {
    // Examples from the standard, and texts with the padding that each of them gets.
    auto hex = [](std::string_view text) {
        std::string bytes;
        for (size_t at = 0; at < text.size(); at += 2)
            bytes += char(std::stoi(std::string(text.substr(at, 2)), nullptr, 16));
        return bytes;
    };
    std::string vector = hex("000102030405060708090a0b0c0d0e0f"), data = hex("6bc1bee22e409f96e93d7e117393172a");
    std::string longKey = hex("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4");
    std::string shortKey = hex("2b7e151628aed2a6abf7158809cf4f3c");
    std::string secret = EncryptAes(data, longKey, vector);
    // The data fills one block of 16 bytes, so the padding adds a whole second one. Only the first
    // block is in the published example.
    EXPECT_EQ(secret.substr(0, 16), hex("f553c79a34da3cb5493954418e8de90d"));
    EXPECT_EQ(EncryptAes(data, shortKey, vector).substr(0, 16), hex("7649abac8119b246cee98e9b12e9197d"));
    EXPECT_EQ(DecryptAes(secret, longKey, vector), data);
    // 20 bytes are not a whole number of blocks.
    EXPECT_EQ(DecryptAes(secret.substr(0, 20), longKey, vector), std::nullopt);
    EXPECT_EQ(DecryptAes(secret, "short", vector), std::nullopt);
    EXPECT_ANY_THROW(EncryptAes(data, "short", vector));
}

TEST(Random, IsTheSameOnEveryDevice) {
    Random random(42);
    EXPECT_EQ(random.Next(), 0xBDD73226u);
    std::set<int> seen;
    for (int i = 0; i < 200; i++) seen.insert(random.Below(6));
    // In 200 draws each value below the limit should come up, and the limit itself never.
    EXPECT_EQ(seen, (std::set{0, 1, 2, 3, 4, 5}));
    // An empty range gives 0 instead of dividing by zero.
    EXPECT_EQ(random.Below(0), 0);
    for (int i = 0; i < 200; i++) EXPECT_LT(random.Fraction(), 1.f);
    EXPECT_EQ(TextHash("foobar"), 0xBF9CF968u);
}

TEST(Random, UuidsAreOfVersion4) {
    std::string uuid = NewUuid();
    ASSERT_EQ(uuid.size(), 36u);
    EXPECT_EQ(uuid[14], '4');
    // This digit holds the variant: its upper two bits are 10, which leaves 8, 9, a and b.
    EXPECT_NE(std::string("89ab").find(uuid[19]), std::string::npos);
    EXPECT_NE(uuid, NewUuid());
}

} // namespace lumora
