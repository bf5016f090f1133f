#include "content/XmlEncryption.h"

#include "engine/base/Digests.h"
#include "support/FreshDevice.h"

#include <gtest/gtest.h>

using namespace lumora;

class Enciphered : public testing::Test {
protected:
    Enciphered() {
        settings.useEncryption = true;
        settings.encKey = "0123456789abcdef";
        settings.encIV = "fedcba9876543210";
        settings.encMask.clear();
    }
    static std::string Open(const std::string& text) {
        return XmlEncryption::ProcessXmlString(text, "file:///pano.xml");
    }

    FreshDevice world;
    AppSettings& settings = Customization::Get().appSettings;
    std::string tour = "<tour><panorama id='the first place of this tour'/></tour>";
    std::string cipherText = ToBase64(EncryptAes("\xEF\xBB\xBF" + tour, "0123456789abcdef", "fedcba9876543210"));
    std::string wrapper =
        "<EncryptedXml><Title>Coast</Title><CipherText>" + cipherText + "</CipherText></EncryptedXml>";
};

TEST_F(Enciphered, AWrapperOpensWithTheEditionsKey) {
    EXPECT_EQ(Open(wrapper), tour);
    EXPECT_EQ(Open("<Any CipherText='" + cipherText + "'/>"), tour);
    EXPECT_EQ(XmlEncryption::TitleOf(wrapper), "Coast");
    for (std::string plain : {tour.c_str(), "<tour title='CipherText'/>", "<tour>a broken CipherText"})
        EXPECT_EQ(Open(plain), plain);
    settings.useEncryption = false;
    EXPECT_EQ(Open(wrapper), wrapper);
}

TEST_F(Enciphered, DamageAndAnotherKeyGiveNothing) {
    std::string changed = wrapper;
    changed[wrapper.find(cipherText) + 25] ^= 1;
    EXPECT_EQ(Open(changed), "");
    EXPECT_EQ(Open(wrapper.substr(0, wrapper.size() - 20)), "");
    for (auto key : {"0123456789abcdeX", ""}) {
        settings.encKey = key;
        EXPECT_EQ(Open(wrapper), "");
    }
    EXPECT_TRUE(world.Logged("pano.xml: It is encrypted for another app"));
}

TEST_F(Enciphered, AnEditionMayRefusePlainToursButNoSkins) {
    settings.allowUnencryptedStorage = false;
    EXPECT_EQ(Open(tour), "");
    EXPECT_EQ(Open("<tour title='CipherText'/>"), "");
    EXPECT_TRUE(world.Logged("only encrypted tours"));
    EXPECT_EQ(XmlEncryption::ProcessXmlString(tour, "https://example.org/pano.xml"), tour);
    EXPECT_EQ(XmlEncryption::ProcessXmlString("<skin/>", "skin.xml", XmlEncryption::Kind::Skin), "<skin/>");
    std::swap(settings.allowUnencryptedStorage, settings.allowUnencryptedOnline);
    EXPECT_EQ(XmlEncryption::ProcessXmlString(tour, "HTTPS://example.org/pano.xml"), "");
    EXPECT_TRUE(world.Logged("HTTPS://example.org"));
}
