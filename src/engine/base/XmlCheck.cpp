/*
 * Checks an XML text in one pass from start to end and reports the first fault with its line.
 * FindFault alternates between ReadText, which stops at a "<" or the end, and ReadMarkup, which
 * picks the reader for what begins there. All readers share the position `at` and move it forward;
 * the names of the elements still open lie on the stack `open`. A fault leaves the readers as an
 * exception from Fail, which FindFault turns into its result. The stored names are views into the
 * text, so nothing is copied while reading.
 */
#include "engine/base/XmlCheck.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <stdexcept>

namespace lumora {

namespace {

// Each kind is one bit, so that a byte can be of several: a letter is both NamePart and NameStart,
// a digit only NamePart.
enum Kind : uint8_t { Plain = 0, Special = 1, Forbidden = 2, White = 4, NamePart = 8, NameStart = 16 };

/// What each byte may be. Letters beyond ASCII are good everywhere.
constexpr std::array<uint8_t, 256> MakeKinds() {
    std::array<uint8_t, 256> kinds{};
    for (int letter = 0; letter < 0x20; letter++) kinds[letter] = Forbidden;
    // This has to follow the line above, which forbids tab and both line ends along with the other
    // control characters.
    for (char letter : {' ', '\t', '\n', '\r'}) kinds[letter] = White;
    for (char letter : {'<', '&', '"', '\'', ']'}) kinds[letter] = Special;
    for (int letter = '0'; letter <= '9'; letter++) kinds[letter] = NamePart;
    for (char letter : {'-', '.'}) kinds[letter] = NamePart;
    for (int letter = 'a'; letter <= 'z'; letter++) kinds[letter] = kinds[letter - 32] = NamePart | NameStart;
    for (char letter : {'_', ':'}) kinds[letter] = NamePart | NameStart;
    // These bytes are the pieces of longer UTF-8 letters. Names are read byte by byte, so each
    // piece has to count as part of a name.
    for (int letter = 0x80; letter < 0x100; letter++) kinds[letter] = NamePart | NameStart;
    return kinds;
}
constexpr auto Kinds = MakeKinds();

// Where char is signed, a byte from 0x80 on would be a negative index without the cast.
bool Is(char letter, int kind) { return Kinds[uint8_t(letter)] & kind; }

} // namespace

std::string XmlCheck::FindFault(std::string_view text, size_t deepest) {
    XmlCheck check(text, deepest);
    try {
        // An XML declaration may only stand at the very start; further on it is refused like any other markup that does
        // not belong there.
        if (check.At("<?xml") && text.size() > 5 && Is(text[5], White))
            check.SkipPast("<?xml", "?>", "the XML declaration");
        // ReadText leaves `at` on a "<" or at the end, and ReadMarkup either moves past that "<"
        // or fails, so the loop ends.
        while (!check.AtEnd()) {
            check.ReadText();
            if (!check.AtEnd()) check.ReadMarkup();
        }
        // The innermost open element is named: with "a" around "b" and both unclosed, it is "b".
        if (!check.open.empty()) check.Fail(fmt::format("the element \"{}\" is not closed", check.open.back()));
        if (!check.hasRoot) check.Fail("there is no element");
    } catch (const std::runtime_error& fault) {
        return fault.what();
    }
    return {};
}

void XmlCheck::Fail(std::string reason) const {
    auto line = 1 + std::count(text.begin(), text.begin() + std::min(at, text.size()), '\n');
    throw std::runtime_error(fmt::format("line {}: {}", line, reason));
}

void XmlCheck::ReadText() {
    while (!AtEnd() && text[at] != '<') {
        char letter = text[at];
        // This also refuses references outside the root, since "&" is not white space.
        if (open.empty() && !Is(letter, White)) Fail("text outside the one element that holds all");
        if (Is(letter, Forbidden)) Fail("a control character");
        if (letter == ']' && At("]]>")) Fail("a \"]]>\" without its beginning");
        if (letter == '&')
            ReadReference();
        else
            at++;
    }
}

void XmlCheck::ReadMarkup() {
    if (At("<!--")) {
        // The search is for "--" alone, not for the whole end, so that the next line can refuse
        // two hyphens inside the comment.
        SkipPast("<!--", "--", "a comment");
        if (!At(">")) Fail("\"--\" inside a comment");
        at++;
    } else if (At("<![CDATA[") && !open.empty()) {
        SkipPast("<![CDATA[", "]]>", "a CDATA section");
    } else if (At("<!DOCTYPE")) {
        Fail("a document type definition, which is not allowed");
    } else if (At("<?")) {
        at += 2;
        // A hyphen belongs to the name, so "xml-stylesheet" is read whole and passes.
        if (ReadName("an instruction") == "xml") Fail("an XML declaration that is not at the start");
        SkipPast("", "?>", "an instruction");
    } else if (At("</")) {
        ReadEndTag();
    } else {
        // Whatever no case above took ends here. A CDATA section outside the root, for example,
        // fails as an element without a name or as a second element.
        ReadStartTag();
    }
}

void XmlCheck::ReadStartTag() {
    if (open.empty() && hasRoot) Fail("a second element beside the one that holds all");
    hasRoot = true;
    at++;
    auto name = ReadName("an element");
    attributes.clear();
    while (SkipWhiteSpace() && !At(">") && !At("/")) ReadAttribute();
    // The loop goes on only after white space, so two attributes that touch end it and are
    // reported below as a tag that does not end.
    CheckNamesDiffer();
    if (At("/>")) {
        at += 2;
    } else if (At(">")) {
        at++;
        open.push_back(name);
        // The new element counts too: with a limit of 1000, the 1001st open one fails. One that
        // closes itself is never pushed and does not count.
        if (open.size() > deepest) Fail("elements are nested too deeply");
    } else {
        Fail(fmt::format("the tag \"{}\" does not end", name));
    }
}

void XmlCheck::ReadEndTag() {
    at += 2;
    auto name = ReadName("an end tag");
    SkipWhiteSpace();
    // This has to come before the comparison, because back() needs a stack that is not empty.
    if (open.empty()) Fail(fmt::format("the end of \"{}\", which has no beginning", name));
    if (name != open.back()) Fail(fmt::format("the element \"{}\" is closed by \"{}\"", open.back(), name));
    if (!At(">")) Fail(fmt::format("the end tag \"{}\" does not end", name));
    at++;
    open.pop_back();
}

void XmlCheck::ReadAttribute() {
    auto name = ReadName("an attribute");
    attributes.push_back(name);
    SkipWhiteSpace();
    if (!At("=")) Fail(fmt::format("the attribute \"{}\" has no value", name));
    at++;
    SkipWhiteSpace();
    if (!At("\"") && !At("'")) Fail(fmt::format("the value of \"{}\" has no quotation marks", name));
    // Only the same mark ends the value, so the other kind may stand inside it.
    char quote = text[at++];
    while (!AtEnd() && text[at] != quote) {
        if (text[at] == '&') {
            ReadReference();
            // ReadReference has already moved behind the ";", and another step would skip a letter
            // unchecked.
            continue;
        }
        if (text[at] == '<') Fail(fmt::format("a \"<\" in the value of \"{}\"", name));
        if (Is(text[at], Forbidden)) Fail(fmt::format("a control character in the value of \"{}\"", name));
        at++;
    }
    if (AtEnd()) Fail(fmt::format("the value of \"{}\" does not end", name));
    at++;
}

void XmlCheck::ReadReference() {
    // Called with `at` on the "&". Without a ";" the name stays empty and fails below, before `end
    // + 1` could wrap around to 0.
    size_t end = text.find(';', at);
    // Without an end it is no name, as in a file that was cut off.
    auto name = text.substr(at + 1, end == text.npos ? 0 : std::min(end, at + 12) - at - 1);
    // These five are the names XML knows by itself. No others can be declared, as document type
    // definitions are refused.
    for (auto known : {"amp", "lt", "gt", "quot", "apos"}) {
        if (name == known) {
            at = end + 1;
            return;
        }
    }
    if (!name.starts_with('#')) Fail("a \"&\" that begins no known name: it is written \"&amp;\"");
    bool hexadecimal = name.starts_with("#x");
    auto digits = name.substr(hexadecimal ? 2 : 1);
    uint32_t letter = 0;
    auto [last, problem] = std::from_chars(digits.data(), digits.data() + digits.size(), letter, hexadecimal ? 16 : 10);
    // All digits must be used up: "#x41" gives 0x41, while "#6a" stops at the "a" and fails. So do
    // a missing number and one too large for 32 bits.
    bool whole = problem == std::errc() && last == digits.data() + digits.size();
    // A reference must not bring in what the text itself may not hold, such as "&#0;". Halves of
    // UTF-16 pairs, 0xD800 to 0xDFFF, are no letters either.
    bool allowed = letter < 0x80 ? !Is(char(letter), Forbidden)
                                 : letter <= 0x10FFFF && (letter < 0xD800 || letter > 0xDFFF) && letter != 0xFFFE &&
                                       letter != 0xFFFF;
    if (!whole || !allowed) Fail("a \"&#\" that names no letter");
    at = end + 1;
}

std::string_view XmlCheck::ReadName(std::string_view what) {
    size_t start = at;
    if (AtEnd() || !Is(text[at], NameStart)) Fail(fmt::format("{} without a name", what));
    while (!AtEnd() && Is(text[at], NamePart)) at++;
    return text.substr(start, at - start);
}

bool XmlCheck::SkipWhiteSpace() {
    size_t start = at;
    while (!AtEnd() && Is(text[at], White)) at++;
    return at > start;
}

void XmlCheck::SkipPast(std::string_view start, std::string_view end, std::string_view what) {
    size_t found = text.find(end, at + start.size());
    // `at` has not moved yet, so an unclosed comment is reported on the line where it begins.
    if (found == std::string_view::npos) Fail(fmt::format("{} does not end", what));
    at = found + end.size();
}

void XmlCheck::CheckNamesDiffer() {
    // Sorting brings equal names side by side, so comparing neighbours is enough. The order of the
    // attributes is lost, which matters to no one, as the next tag clears the list.
    std::sort(attributes.begin(), attributes.end());
    auto twice = std::adjacent_find(attributes.begin(), attributes.end());
    if (twice != attributes.end()) Fail(fmt::format("the attribute \"{}\" stands there twice", *twice));
}

} // namespace lumora
