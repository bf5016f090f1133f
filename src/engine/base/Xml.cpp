/*
 * Turns the bytes of a file into UTF-8, lets XmlCheck judge them, and only then has pugixml build
 * the tree. ParseXml runs these steps in that order and ends with either a tree or an error.
 * XmlInUtf8 tries UTF-16 first, then UTF-8, and takes the bytes for Western letters only when both
 * fail. InnerText and WriteXml go the other way, from a tree to text.
 */
#include "engine/base/Xml.h"

#include "engine/base/Texts.h"
#include "engine/base/XmlCheck.h"

#include <algorithm>
#include <array>
#include <sstream>

namespace lumora {

namespace {

/// Also without a byte-order mark, XML begins with "<".
bool IsUtf16(std::string_view text, bool highFirst) {
    using namespace std::string_view_literals;
    // The `sv` endings keep the zero byte: as a plain C string, "\0<" would be empty, and every
    // text starts with an empty one.
    return highFirst ? text.starts_with("\xfe\xff") || text.starts_with("\0<"sv)
                     : text.starts_with("\xff\xfe") || text.starts_with("<\0"sv);
}

std::string FromUtf16Bytes(std::string_view text, bool highFirst) {
    std::u16string units;
    // An odd last byte is dropped. With the low byte first, the bytes 3C 00 give 0x003C.
    for (size_t i = 0; i + 1 < text.size(); i += 2)
        units += char16_t(uint8_t(text[i + !highFirst]) << 8 | uint8_t(text[i + highFirst]));
    return FromUtf16(units);
}

bool SaysItIsWestern(std::string_view text) {
    std::string_view line = text.substr(0, text.find("?>"));
    // The closing quotation mark is part of the name, so that "iso-8859-15" does not count as
    // "iso-8859-1".
    constexpr std::array names{"iso-8859-1\"", "iso-8859-1'", "windows-1252", "latin1"};
    return std::ranges::any_of(names, [&](auto name) { return ContainsIgnoringCase(line, name); });
}

/// Files that say "iso-8859-1" may hold the additional letters of Windows-1252, as on web pages.
std::string FromWestern(std::string_view text) {
    constexpr char16_t additional[] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                       0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                       0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                       0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};
    std::u16string units;
    // Only 0x80 to 0x9F need the table: 0x80 becomes 0x20AC, while 0xE9 already has the same
    // number in Unicode.
    for (uint8_t letter : text) units += letter >= 0x80 && letter < 0xA0 ? additional[letter - 0x80] : letter;
    return FromUtf16(units);
}

/// The letters that are good UTF-8 stay, and each other byte becomes one of Windows-1252.
std::string WithWesternLetters(std::string_view text) {
    constexpr size_t longest = 4;
    std::string mended;
    while (!text.empty()) {
        size_t length = 1;
        while (length < longest && !IsUtf8(text.substr(0, length))) length++;
        bool isGood = IsUtf8(text.substr(0, length));
        // When no length up to four is good, one byte is converted and the search starts anew at
        // the next: E9 74 becomes U+00E9 and "t".
        if (!isGood) length = 1;
        mended += isGood ? std::string(text.substr(0, length)) : FromWestern(text.substr(0, length));
        text.remove_prefix(length);
    }
    return mended;
}

} // namespace

std::string XmlInUtf8(std::string_view text) {
    for (bool highFirst : {false, true})
        if (IsUtf16(text, highFirst)) return std::string(WithoutBom(FromUtf16Bytes(text, highFirst)));
    text = WithoutBom(text);
    // Many files say that they are Latin-1, and are UTF-8.
    if (IsUtf8(text)) return std::string(text);
    return SaysItIsWestern(text) ? FromWestern(text) : WithWesternLetters(text);
}

bool IsWebPage(std::string_view file) {
    return StartsWithIgnoringCase(file, "<!doctype html") || StartsWithIgnoringCase(file, "<html");
}

XmlResult ParseXml(std::string_view given, size_t deepest) {
    const std::string text = XmlInUtf8(given);

    XmlResult result;
    result.error = XmlCheck::FindFault(text, deepest);
    if (!result.error.empty()) return result;

    auto document = std::make_unique<pugi::xml_document>();
    // The encoding is fixed here, since the declaration in the converted text may still name the
    // old one. Comments have to be asked for, as parse_default drops them.
    auto read = document->load_buffer(text.data(), text.size(), pugi::parse_default | pugi::parse_comments,
                                      pugi::encoding_utf8);
    if (read)
        result.document = std::move(document);
    else
        result.error = read.description();
    return result;
}

std::string InnerText(const pugi::xml_node& node) {
    struct Collector : pugi::xml_tree_walker {
        std::string text;
        bool for_each(pugi::xml_node& part) override {
            if (part.type() == pugi::node_pcdata || part.type() == pugi::node_cdata) text += part.value();
            return true;
        }
    };
    Collector collector;
    // The walker is not called for the node itself, so a text node given here yields an empty
    // string. Only the handle is copied, because traverse is not const.
    pugi::xml_node(node).traverse(collector);
    return collector.text;
}

std::string WriteXml(const pugi::xml_node& node, bool indented) {
    std::ostringstream text;
    node.print(text, "  ", indented ? pugi::format_indent : pugi::format_raw, pugi::encoding_utf8);
    return text.str();
}

} // namespace lumora
