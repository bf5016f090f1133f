/*
 * Splits a text with tags into its plain letters and spans that count bytes of those letters. The
 * constructor walks the text once; ReadTag checks the syntax at each "<" and leaves the meaning to
 * Open or Close. These keep, for each kind of tag, a stack of open spans and a log of which span
 * is innermost from which place on. Innermost searches that log, which is sorted because the plain
 * text only grows.
 */
#include "engine/text/TextTags.h"

#include "engine/base/Texts.h"

#include <pango/pango.h>

#include <algorithm>
#include <optional>

namespace lumora {

namespace {

std::optional<TaggedText::Tag> TagNamed(std::string_view name) {
    using Tag = TaggedText::Tag;
    static constexpr std::pair<std::string_view, Tag> names[] = {
        {"b", Tag::Bold},  {"i", Tag::Italic},  {"u", Tag::Underline},  {"s", Tag::Strike},    {"sub", Tag::Sub},
        {"sup", Tag::Sup}, {"size", Tag::Size}, {"color", Tag::Colour}, {"align", Tag::Align}, {"link", Tag::Link}};
    for (auto& [known, tag] : names)
        if (EqualsIgnoringCase(known, name)) return tag;
    return std::nullopt;
}

/// A number of units, or a part of the text's own size in percent.
std::optional<float> ReadSize(std::string_view value, float textSize) {
    bool percent = value.ends_with('%');
    if (percent) value.remove_suffix(1);
    auto number = ReadNumber(value);
    if (!number || !(*number > 0)) return std::nullopt;
    // For a text of size 18, "27" and "150%" both give 1.5.
    return std::min(float(percent ? *number / 100 : *number / textSize), 100.f);
}

std::optional<Colour> ReadColour(std::string_view value) {
    if (StartsWithIgnoringCase(value, "rgb")) return ReadColourFunction(value);
    PangoColor colour;
    guint16 alpha = 0xffff;
    // Pango needs a string that ends in zero, which a view does not promise, hence the copy.
    if (!pango_color_parse_with_alpha(&colour, &alpha, std::string(value).c_str())) return std::nullopt;
    return Colour(colour.red, colour.green, colour.blue, alpha) / 65535.f;
}

std::optional<AlignX> ReadAlign(std::string_view value) {
    if (EqualsIgnoringCase(value, "left")) return AlignX::Left;
    if (EqualsIgnoringCase(value, "center")) return AlignX::Centre;
    if (EqualsIgnoringCase(value, "right")) return AlignX::Right;
    if (EqualsIgnoringCase(value, "justified")) return AlignX::Justified;
    return std::nullopt;
}

} // namespace

// The word before the bracket is not checked. Fewer than three pieces give nothing, while a
// channel that can't be read counts as 0 and 300 is held to 255.
std::optional<Colour> ReadColourFunction(std::string_view text) {
    size_t open = text.find('('), close = text.rfind(')');
    if (open == std::string_view::npos || close == std::string_view::npos || close < open) return {};
    auto pieces = Split(text.substr(open + 1, close - open - 1), ",");
    if (pieces.size() < 3) return {};
    auto channel = [&](int i) { return float(std::clamp(ReadInteger(pieces[i]).value_or(0), 0, 255)) / 255; };
    double alpha = pieces.size() > 3 ? ReadNumber(pieces[3]).value_or(0) : 1;
    return Colour(channel(0), channel(1), channel(2), std::clamp(alpha, 0.0, 1.0));
}

TaggedText::TaggedText(std::string_view text, const TextStyle& style) {
    plain.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        // ReadTag moves `at` itself when it succeeds; otherwise `at` is unchanged and the "<" is
        // added as a letter.
        if (style.tags && text[at] == '<' && ReadTag(text, at, style)) continue;
        if (text[at] != '\r') plain += text[at];
        at++;
    }
    // The log needs no entry here, since its last change holds for all later places.
    for (auto& kind : kinds)
        for (int span : kind.open) spans[span].end = plain.size();
}

/// Moves behind the tag that starts here. Tags that are not ours stay text.
bool TaggedText::ReadTag(std::string_view text, size_t& at, const TextStyle& style) {
    // Limits how far a "<" is searched for its end, so that a text with many of them does not take long.
    constexpr size_t longestTag = 2048, longestName = 16;
    // Cuts only the end, so `at` still counts from the start of the whole text.
    text = text.substr(0, at + longestTag);
    bool closing = text.substr(at + 1, 1) == "/";
    // In "</b>" at place 0, the name starts at 2 and ends at 3.
    size_t start = at + 1 + closing, nameEnd = text.substr(0, start + longestName).find_first_of("=> /", start);
    if (nameEnd == text.npos) return false;
    std::string_view name = text.substr(start, nameEnd - start), value;
    size_t end = nameEnd;
    if (text[end] == '=') {
        bool quoted = text.substr(end + 1, 1) == "\"";
        // A quoted value may contain ">"; one without quotes runs up to it, spaces and slashes
        // included.
        size_t valueStart = end + 1 + quoted, valueEnd = text.find(quoted ? '"' : '>', valueStart);
        if (valueEnd == text.npos) return false;
        value = text.substr(valueStart, valueEnd - valueStart);
        end = valueEnd + quoted;
    }
    while (end < text.size() && (text[end] == ' ' || text[end] == '/')) end++;
    if (end >= text.size() || text[end] != '>') return false;
    // Open and Close change the spans, so they run only once the whole tag has proved well formed.
    if (!(closing ? Close(name) : Open(name, value, style))) return false;
    at = end + 1;
    return true;
}

bool TaggedText::Open(std::string_view name, std::string_view value, const TextStyle& style) {
    if (EqualsIgnoringCase(name, "br")) {
        plain += '\n';
        return true;
    }
    auto tag = TagNamed(name);
    if (!tag) return false;
    // A tag with a value that can't be read changes nothing, but is still there for its closing tag.
    Span span;
    span.colour = style.colour;
    Kind& kind = kinds[size_t(*tag)];
    // Starts from the span around it, so that a value that can't be read keeps the outer one's.
    if (!kind.open.empty()) span = spans[kind.open.back()];
    span.tag = *tag;
    span.start = plain.size();
    span.depth = int(kind.open.size());
    switch (*tag) {
    case Tag::Size: span.size = ReadSize(value, style.size).value_or(span.size); break;
    case Tag::Colour: span.colour = ReadColour(value).value_or(span.colour); break;
    case Tag::Align: span.align = ReadAlign(value).value_or(span.align); break;
    case Tag::Link: span.link = value; break;
    default: break;
    }
    // The number is that of the span added below. It has to be on the stack before Changed, which
    // logs the top.
    kind.open.push_back(int(spans.size()));
    kind.Changed(plain.size());
    spans.push_back(std::move(span));
    return true;
}

bool TaggedText::Close(std::string_view name) {
    auto tag = TagNamed(name);
    if (!tag) return false;
    Kind& kind = kinds[size_t(*tag)];
    // A closing tag with nothing to close still vanishes from the text.
    if (kind.open.empty()) return true;
    spans[kind.open.back()].end = plain.size();
    kind.open.pop_back();
    kind.Changed(plain.size());
    return true;
}

const TaggedText::Span* TaggedText::Innermost(Tag tag, size_t index) const {
    auto& changes = kinds[size_t(tag)].changes;
    // For "<b>ab</b>c" the log holds span 0 from place 0 and -1 from place 2, so letter 1 is bold
    // and letter 2 is not. Of several changes at one place the last counts.
    auto next = std::ranges::upper_bound(changes, index, {}, &Kind::Change::place);
    return next == changes.begin() || next[-1].span < 0 ? nullptr : &spans[next[-1].span];
}

} // namespace lumora
