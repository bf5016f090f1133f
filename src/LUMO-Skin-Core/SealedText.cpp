#include "LUMO-Skin-Core/SealedText.h"

#include "engine/base/Texts.h"

namespace lumora {

namespace {

/// Control characters that neither a keyboard nor an XML file can give. Between them, two letters from "a" to "p" stand
/// for a byte. All letters count in any case, since scripts may change it.
constexpr char sealBegins = '\x02', sealEnds = '\x03', onlyForViewer = 'z';

/// The signs that keep a name together within a text of another direction. No address of a server may hold them.
constexpr std::string_view markBegins = "\u2068", markEnds = "\u2069";

int Rank(char letter) { return letter & 31; }

std::string OpenSeal(std::string_view letters) {
    std::string text;
    for (size_t at = 0; at + 1 < letters.size(); at += 2)
        text += static_cast<char>(Rank(letters[at]) * 16 + Rank(letters[at + 1]) - 17);
    return text;
}

std::string SealAs(std::string sealed, std::string_view text) {
    for (unsigned char byte : text) {
        if (byte == sealBegins || byte == sealEnds) continue;
        sealed += static_cast<char>('a' + byte / 16);
        sealed += static_cast<char>('a' + byte % 16);
    }
    return sealed + sealEnds;
}

} // namespace

std::string Seal(std::string_view text) { return text.empty() ? std::string() : SealAs({sealBegins}, text); }

/// An empty text is sealed too: a script could find out otherwise whether the viewer has a name.
std::string SealForViewer(std::string_view text) { return SealAs({sealBegins, onlyForViewer}, text); }

bool HasSeal(std::string_view text) { return text.find(sealBegins) != text.npos; }

std::string Unseal(std::string_view text, const SealOpener& typed, const SealOpener& forViewer) {
    std::string open;
    while (true) {
        size_t begin = text.find(sealBegins), end = text.find(sealEnds, begin);
        // A text that was cut within a seal tells nothing of it.
        if (end == text.npos) return open.append(text.substr(0, begin));
        std::string_view letters = text.substr(begin + 1, end - begin - 1);
        open.append(text.substr(0, begin));
        text.remove_prefix(end + 1);
        if (letters.empty() || Rank(letters[0]) != Rank(onlyForViewer)) {
            std::string part = OpenSeal(letters);
            open.append(typed ? typed(part) : part);
        } else if (forViewer && letters.size() > 1) {
            open.append(forViewer(OpenSeal(letters.substr(1))));
        }
    }
}

std::string UnsealAll(std::string_view text) {
    return Unseal(text, {}, [](std::string_view forViewer) { return std::string(forViewer); });
}

/// Puts an invisible joiner behind each "<".
std::string AsPlainLetters(std::string_view typed) { return Replace(std::string(typed), "<", "<\u2060"); }

std::string Marked(std::string_view forViewer) { return std::string(markBegins).append(forViewer).append(markEnds); }

bool HasMark(std::string_view text) { return text.find(markBegins) != text.npos; }

std::string UnsealAddress(std::string_view text, const SealOpener& typed) {
    return Unseal(text, typed, [](std::string_view) { return Marked({}); });
}

} // namespace lumora
