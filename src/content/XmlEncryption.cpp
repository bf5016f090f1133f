#include "content/XmlEncryption.h"

#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/TextCipher.h"

namespace lumora {

namespace {

std::optional<std::string> WrapperField(const XmlResult& wrapper, const char* name) {
    if (!wrapper) return {};
    if (auto child = wrapper.Root().child(name)) return InnerText(child);
    if (auto attribute = wrapper.Root().attribute(name)) return attribute.value();
    return {};
}

std::optional<std::string> Decipher(std::string cipherText) {
    const AppSettings& settings = Customization::Get().appSettings;
    std::string key = CryptoValidation(settings.encKey), vector = CryptoValidation(settings.encIV);
    std::erase_if(cipherText, [](unsigned char letter) { return letter <= ' '; });
    auto bytes = FromBase64(cipherText);
    if (!bytes || key.size() != 16 || vector.size() != 16) return {};
    auto plain = DecryptAes(*bytes, key, vector);
    // The cipher has no checksum: a wrong key or a changed letter shows only in a result that is no XML.
    if (!plain || !IsUtf8(*plain) || !Trim(WithoutBom(*plain)).starts_with('<')) return {};
    return std::string(WithoutBom(*plain));
}

} // namespace

std::string XmlEncryption::ProcessXmlString(std::string text, std::string_view fileName, Kind kind, Failure* reason) {
    const AppSettings& settings = Customization::Get().appSettings;
    auto refuse = [&](Failure::Kind why) {
        Log::Error("[XmlEncryption] {}: {}", WithoutSecrets(fileName), Failure{why});
        if (reason) *reason = {why};
        return std::string();
    };

    static const Pattern field(R"(<CipherText[\s>]|\sCipherText\s*=)");
    XmlResult wrapper = MayBeWrapper(text) ? ParseXml(WithoutBom(text)) : XmlResult();
    auto cipherText = WrapperField(wrapper, "CipherText");
    if (!cipherText && (wrapper || !MayBeWrapper(text) || !field.Find(text))) {
        bool allowed = IsWebAddress(fileName) ? settings.allowUnencryptedOnline : settings.allowUnencryptedStorage;
        if (kind == Kind::Skin || !settings.useEncryption || allowed) return text;
        return refuse(Failure::Kind::OnlyEncrypted);
    }
    if (!settings.useEncryption) {
        Log::Info("[XmlEncryption] {} is encrypted, and this edition has no encryption", WithoutSecrets(fileName));
        return text;
    }
    auto plain = cipherText ? Decipher(std::move(*cipherText)) : std::nullopt;
    return plain ? std::move(*plain) : refuse(Failure::Kind::OtherKey);
}

std::optional<std::string> XmlEncryption::TitleOf(std::string_view text) {
    XmlResult wrapper = MayBeWrapper(text) ? ParseXml(WithoutBom(text)) : XmlResult();
    if (!WrapperField(wrapper, "CipherText")) return {};
    return WrapperField(wrapper, "Title").value_or("");
}

} // namespace lumora
