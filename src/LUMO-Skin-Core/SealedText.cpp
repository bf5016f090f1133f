#include "LUMO-Skin-Core/SealedText.h"

#include "engine/base/Texts.h"

namespace lumora {

namespace {

/// Control characters that neither a keyboard nor an XML file can give. Between them, two letters from "a" to "p" stand
/// for a byte.
constexpr char sealBegins = '\x02', sealEnds = '\x03';

std::string OpenSeal(std::string_view letters) {
    std::string text;
    for (size_t at = 0; at + 1 < letters.size(); at += 2)
        text += static_cast<char>((letters[at] & 31) * 16 + (letters[at + 1] & 31) - 17);
    return text;
}

} // namespace

std::string Seal(std::string_view text) {
    if (text.empty()) return {};
    std::string sealed(1, sealBegins);
    for (unsigned char byte : text) {
        if (byte == sealBegins || byte == sealEnds) continue;
        sealed += static_cast<char>('a' + byte / 16);
        sealed += static_cast<char>('a' + byte % 16);
    }
    return sealed + sealEnds;
}

bool HasSeal(std::string_view text) { return text.find(sealBegins) != text.npos; }

std::string Unseal(std::string_view text, const std::function<std::string(std::string_view)>& escape) {
    std::string open;
    while (true) {
        size_t begin = text.find(sealBegins), end = text.find(sealEnds, begin);
        if (end == text.npos) return open.append(text);
        std::string part = OpenSeal(text.substr(begin + 1, end - begin - 1));
        open.append(text.substr(0, begin)).append(escape ? escape(part) : part);
        text.remove_prefix(end + 1);
    }
}

/// Puts an invisible joiner behind each "<".
std::string AsPlainLetters(std::string_view typed) { return Replace(std::string(typed), "<", "<\u2060"); }

} // namespace lumora
