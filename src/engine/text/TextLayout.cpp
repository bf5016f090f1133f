#include "engine/text/TextLayout.h"

#include "engine/text/Fonts.h"
#include "engine/text/GlyphAtlas.h"
#include "engine/text/Hyphens.h"
#include "engine/text/TextTags.h"

#include <pango/pango.h>

#include <cmath>
#include <memory>
#include <numeric>

namespace lumora {

namespace {

using Tag = TaggedText::Tag;

/// Texts are set at this size and then scaled: letters have the same shape at every size, so that a font is loaded
/// once for all.
constexpr float em = 64;
constexpr float pangoUnit = 1.0f / PANGO_SCALE;
constexpr float smallLetters = 0.65f;
/// A skin may name a width of any size.
constexpr float widestLayout = 1e9f;
/// A paragraph of more bytes than this is set in pieces.
constexpr size_t longText = 10'000;

template <class T, void (*free)(T*)> struct Freer {
    void operator()(T* thing) const { free(thing); }
};
using Attributes = std::unique_ptr<PangoAttrList, Freer<PangoAttrList, pango_attr_list_unref>>;
using Description = std::unique_ptr<PangoFontDescription, Freer<PangoFontDescription, pango_font_description_free>>;
struct Unref {
    void operator()(void* thing) const { g_object_unref(thing); }
};

void Attach(PangoAttrList* list, PangoAttribute* attribute, size_t start, size_t end) {
    attribute->start_index = guint(start);
    attribute->end_index = guint(end);
    pango_attr_list_insert(list, attribute);
}

/// The text as valid UTF-8 without zeros.
std::string Cleaned(std::string_view text) {
    if (g_utf8_validate_len(text.data(), text.size(), nullptr)) return std::string(text);
    char* valid = g_utf8_make_valid(text.data(), gssize(text.size()));
    std::string cleaned = valid;
    g_free(valid);
    return cleaned;
}

/// Skins may name measures of any size, which Pango's whole numbers can't hold.
TextStyle Bounded(TextStyle style) {
    constexpr float smallest = 1e-4f, largest = 1e5f, widestSpacing = 100;
    style.size = style.size > smallest ? std::min(style.size, largest) : smallest;
    style.lineHeight = style.lineHeight > 0 ? std::min(style.lineHeight, largest) : 0;
    float spacing = widestSpacing * style.size;
    style.letterSpacing = std::isnan(style.letterSpacing) ? 0 : std::clamp(style.letterSpacing, -spacing, spacing);
    return style;
}

} // namespace

/// Sets one text, paragraph by paragraph, from the top down.
class TextSetter {
public:
    TextSetter(TextLayout& result, std::string_view text, const TextStyle& style, float width)
        : result(result), style(Bounded(style)), width(width), unit(this->style.size / em),
          tagged(Cleaned(text), this->style), layout(pango_layout_new(Fonts::Context())) {
        Description font(pango_font_description_new());
        pango_font_description_set_family(font.get(), style.font.c_str());
        pango_font_description_set_weight(font.get(), PangoWeight(style.weight));
        pango_font_description_set_absolute_size(font.get(), em * PANGO_SCALE);
        pango_layout_set_font_description(layout.get(), font.get());
        if (style.lineHeight > 0) MeasureFont(font.get());
        if (style.maxLines == 1) std::ranges::replace(tagged.plain, '\n', ' ');
        for (auto& span : tagged.spans)
            if (ChangesFont(span.tag)) fontPlaces.insert(fontPlaces.end(), {span.start, span.end});
        std::ranges::sort(fontPlaces);
    }

    void Run() {
        const std::string& plain = tagged.plain;
        for (size_t start = 0, next; start <= plain.size(); start = next) {
            int length, step;
            pango_find_paragraph_boundary(&plain[start], int(plain.size() - start), &length, &step);
            size_t end = start + size_t(length);
            bool last = end == plain.size();
            next = last ? end + 1 : start + size_t(step);
            SetParagraph(start, end, last);
            if (!last && style.maxLines > 0 && int(result.lines.size()) >= style.maxLines) break;
        }
        result.size = {width > 0 ? width : widest, top};
        Align();
        if (style.wholeWords) result.size.x = std::max(result.size.x, widest);
        AddLinks();
        AddStrokes();
        result.plain = std::move(tagged.plain);
    }

    /// What these letters cover: a box in each line, several where both directions meet.
    static void EachBox(const TextLayout& text, const std::vector<size_t>& letters, auto&& take) {
        constexpr float gap = 0.1f;
        const TextLayout::Line* line = nullptr;
        Rect box;
        for (size_t number : letters) {
            const TextLayout::Letter& letter = text.letters[number];
            float left = std::min(letter.x, letter.end), right = std::max(letter.x, letter.end);
            bool sameLine = line && number < line->firstLetter + line->letterCount;
            if (sameLine && left <= box.Max().x + gap && right >= box.min.x - gap) {
                left = std::min(left, box.min.x);
                right = std::max(right, box.Max().x);
            } else {
                if (line) take(*line, box);
                if (!sameLine)
                    line = &std::ranges::upper_bound(text.lines, number, {}, &TextLayout::Line::firstLetter)[-1];
            }
            box = {{left, -line->top - line->height}, {right - left, line->height}};
        }
        if (line) take(*line, box);
    }

private:
    void MeasureFont(const PangoFontDescription* font) {
        std::unique_ptr<PangoFont, Unref> loaded(pango_context_load_font(Fonts::Context(), font));
        if (!loaded) return;
        PangoFontMetrics* metrics = pango_font_get_metrics(loaded.get(), nullptr);
        ascent = float(pango_font_metrics_get_ascent(metrics)) * pangoUnit * unit;
        descent = float(pango_font_metrics_get_descent(metrics)) * pangoUnit * unit;
        pango_font_metrics_unref(metrics);
    }

    static bool ChangesFont(Tag tag) {
        return tag == Tag::Bold || tag == Tag::Italic || tag == Tag::Size || tag == Tag::Sub || tag == Tag::Sup;
    }

    Attributes AttributesFor(size_t start, size_t end) const {
        Attributes list(pango_attr_list_new());
        if (style.letterSpacing != 0)
            Attach(list.get(), pango_attr_letter_spacing_new(int(style.letterSpacing / unit * PANGO_SCALE)), 0,
                   end - start);
        AddOnlyAuthorsHyphens(*list, std::string_view(tagged.plain).substr(start, end - start));
        // Side by side, since Pango is slow with many that lie in one another.
        auto next = std::ranges::upper_bound(fontPlaces, start);
        for (size_t from = start, to; from < end; from = to) {
            while (next != fontPlaces.end() && *next <= from) next++;
            to = next == fontPlaces.end() ? end : std::min(*next, end);
            auto attach = [&](PangoAttribute* attribute) { Attach(list.get(), attribute, from - start, to - start); };
            if (end - start > longText) {
                to = PieceEnd(from, to);
                attach(pango_attr_fallback_new(true)); // the attribute changes nothing, but begins a new piece
            }
            if (tagged.Innermost(Tag::Bold, from)) attach(pango_attr_weight_new(PANGO_WEIGHT_BOLD));
            if (tagged.Innermost(Tag::Italic, from)) attach(pango_attr_style_new(PANGO_STYLE_ITALIC));
            if (float size = SizeAt(from); size != 1)
                attach(pango_attr_size_new_absolute(int(size * em * PANGO_SCALE)));
        }
        return list;
    }

    /// For each line, Pango measures all that is left of a piece: so a long paragraph gets several, cut between words.
    size_t PieceEnd(size_t from, size_t end) const {
        constexpr size_t longest = 1000;
        if (end - from <= longest) return end;
        size_t cut = from + longest, space = std::string_view(tagged.plain).substr(from, longest).rfind(' ');
        if (space != std::string::npos) return from + space + 1;
        while ((tagged.plain[cut] & 0xC0) == 0x80) cut--;
        return cut;
    }

    /// Times the text's own size.
    float SizeAt(size_t index) const {
        float size = 1;
        if (auto* span = tagged.Innermost(Tag::Size, index)) size = span->size;
        if (tagged.Innermost(Tag::Sub, index) || tagged.Innermost(Tag::Sup, index)) size *= smallLetters;
        return size;
    }
    float RiseAt(size_t index) const {
        float size = SizeAt(index) / smallLetters * style.size;
        if (tagged.Innermost(Tag::Sup, index)) return 0.34f * size;
        if (tagged.Innermost(Tag::Sub, index)) return -0.16f * size;
        return 0;
    }
    Colour ColourAt(size_t index) const {
        auto* span = tagged.Innermost(Tag::Colour, index);
        return span ? span->colour : style.colour;
    }

    /// Whole units where a unit may be a pixel, so that letters stand sharp on a screen.
    float Whole(float length) const { return style.size < 8 ? length : std::round(length); }

    void SetParagraph(size_t start, size_t end, bool last) {
        int linesLeft = style.maxLines > 0 ? style.maxLines - int(result.lines.size()) : 0;
        auto* span = tagged.Innermost(Tag::Align, start);
        align = span ? span->align : style.align;

        pango_layout_set_width(layout.get(), width > 0 && (style.wrap || linesLeft > 0)
                                                 ? int(std::min(std::ceil(width / unit * PANGO_SCALE), widestLayout))
                                                 : -1);
        pango_layout_set_wrap(layout.get(), style.wholeWords ? PANGO_WRAP_WORD : PANGO_WRAP_WORD_CHAR);
        pango_layout_set_justify(layout.get(), align == AlignX::Justified);
        pango_layout_set_ellipsize(layout.get(), linesLeft > 0 ? PANGO_ELLIPSIZE_END : PANGO_ELLIPSIZE_NONE);
        pango_layout_set_height(layout.get(), style.wrap ? -std::max(linesLeft, 1) : -1);
        std::string text = SetText(start, end);
        if (!last && linesLeft > 0 && pango_layout_get_line_count(layout.get()) >= linesLeft &&
            !pango_layout_is_ellipsized(layout.get())) {
            text += "…"; // the paragraphs below are cut
            pango_layout_set_text(layout.get(), text.c_str(), int(text.size()));
        }
        countedPlace = 0;
        counted = 0;
        for (GSList* line = pango_layout_get_lines_readonly(layout.get()); line; line = line->next)
            SetLine(static_cast<PangoLayoutLine*>(line->data), text, start, end);
    }

    /// Gives Pango the paragraph. It cuts a text that is too long letter by letter from its end: so it gets no more
    /// than is needed to fill the lines.
    std::string SetText(size_t start, size_t end) {
        bool mayCut = pango_layout_get_ellipsize(layout.get()) != PANGO_ELLIPSIZE_NONE && width > 0;
        for (size_t length = mayCut ? 2000 : end - start;; length *= 4) {
            length = std::min(length, end - start);
            while (start + length < end && (tagged.plain[start + length] & 0xC0) == 0x80) length++;
            std::string text = tagged.plain.substr(start, length);
            KeepFirstTabs(text);
            pango_layout_set_attributes(layout.get(), AttributesFor(start, start + length).get());
            pango_layout_set_text(layout.get(), text.c_str(), int(text.size()));
            if (start + length == end || pango_layout_is_ellipsized(layout.get())) return text;
        }
    }

    /// Pango looks for a tab's place from the first one on: the others become spaces.
    static void KeepFirstTabs(std::string& text) {
        constexpr int mostTabs = 1000;
        int tabs = 0;
        for (char& letter : text)
            if (letter == '\t' && ++tabs > mostTabs) letter = ' ';
    }

    void SetLine(PangoLayoutLine* source, const std::string& text, size_t paragraphStart, size_t paragraphEnd) {
        PangoRectangle extents;
        pango_layout_line_get_extents(source, nullptr, &extents);
        float above = Whole(-float(extents.y) * pangoUnit * unit);
        float height = above + Whole(float(extents.height + extents.y) * pangoUnit * unit);
        if (style.lineHeight > 0) {
            float scale = 1; // larger letters need more room
            for (GSList* run = source->runs; run && !tagged.spans.empty(); run = run->next) {
                int offset = static_cast<PangoGlyphItem*>(run->data)->item->offset;
                scale = std::max(scale, SizeAt(paragraphStart + size_t(offset)));
            }
            height = style.lineHeight * scale;
            above = Whole(ascent * scale);
            // The upper half gets the smaller part.
            above += Whole((height - above - Whole(descent * scale)) / 2 - 0.25f);
        }
        size_t start = std::min(paragraphStart + size_t(source->start_index), paragraphEnd);
        size_t end = std::min(start + size_t(source->length), paragraphEnd);
        bool rightToLeft = source->resolved_dir == PANGO_DIRECTION_RTL;

        TextLayout::Line line{start, end, top, height, top + above, 0, 0, result.letters.size(), 0};
        firstGlyphs.push_back(result.glyphs.size());
        float x = 0;
        for (GSList* run = source->runs; run; run = run->next)
            SetRun(static_cast<PangoGlyphItem*>(run->data), text, paragraphStart, top + above, x);
        line.letterCount = result.letters.size() - line.firstLetter;
        (rightToLeft ? line.startX : line.endX) = x;
        widest = std::max(widest, x);
        shares.push_back(ShareBefore(rightToLeft));
        result.lines.push_back(line);
        top += height;
    }

    /// How much of a line's free room lies to its left.
    float ShareBefore(bool rightToLeft) const {
        if (align == AlignX::Centre) return 0.5f;
        return (align == AlignX::Right) != rightToLeft ? 1 : 0;
    }

    void SetRun(PangoGlyphItem* run, const std::string& text, size_t paragraphStart, float baseline, float& x) {
        PangoFont* font = run->item->analysis.font;
        std::vector<float> places(size_t(run->glyphs->num_glyphs) + 1);
        for (int i = 0; i < run->glyphs->num_glyphs; i++)
            places[size_t(i) + 1] = places[size_t(i)] + float(run->glyphs->glyphs[i].geometry.width) * pangoUnit * unit;

        PangoGlyphItemIter cluster;
        for (gboolean more = pango_glyph_item_iter_init_start(&cluster, run, text.c_str()); more;
             more = pango_glyph_item_iter_next_cluster(&cluster)) {
            bool backward = cluster.start_glyph > cluster.end_glyph; // right to left
            int first = backward ? cluster.end_glyph + 1 : cluster.start_glyph;
            int last = backward ? cluster.start_glyph + 1 : cluster.end_glyph;
            size_t index = paragraphStart + size_t(cluster.start_index);
            Colour colour = ColourAt(index);
            float size = SizeAt(index) * style.size, rise = RiseAt(index);
            for (int i = first; i < last; i++) {
                auto& glyph = run->glyphs->glyphs[i];
                if (glyph.glyph == PANGO_GLYPH_EMPTY) continue;
                bool unknown = glyph.glyph & PANGO_GLYPH_UNKNOWN_FLAG;
                glm::vec2 origin(x + places[size_t(i)] + float(glyph.geometry.x_offset) * pangoUnit * unit,
                                 -baseline - float(glyph.geometry.y_offset) * pangoUnit * unit + rise);
                AddGlyph(GlyphAtlas::Find(font, unknown ? 0 : glyph.glyph), origin, size, colour);
            }
            float left = x + places[size_t(first)], right = x + places[size_t(last)];
            AddLetters(text, cluster, paragraphStart, backward ? right : left, backward ? left : right);
        }
        x += places.back();
    }

    void AddGlyph(const GlyphAtlas::Glyph& glyph, glm::vec2 origin, float size, const Colour& colour) {
        if (glyph.page < 0) return;
        result.glyphs.push_back({{origin + glyph.place.min * size, glyph.place.size * size},
                                 glyph.texture,
                                 glyph.page,
                                 colour,
                                 glyph.coloured,
                                 origin.y,
                                 glyph.fit * size});
    }

    /// A ligature holds several places for the caret; an accent has none of its own.
    void AddLetters(const std::string& text, const PangoGlyphItemIter& cluster, size_t paragraphStart, float from,
                    float to) {
        int chars = cluster.end_char - cluster.start_char;
        size_t first = result.letters.size();
        int count;
        const PangoLogAttr* places = pango_layout_get_log_attrs_readonly(layout.get(), &count);
        const char* at = text.c_str() + cluster.start_index;
        glong offset = chars > 1 ? CountTo(text, size_t(cluster.start_index)) : 0;
        bool cut = cluster.glyph_item->item->analysis.flags & PANGO_ANALYSIS_FLAG_IS_ELLIPSIS;
        for (int i = 0; i < chars && !(cut && i > 0); i++, at = g_utf8_next_char(at))
            if (i == 0 || (offset + i < count && places[offset + i].is_cursor_position))
                result.letters.push_back({paragraphStart + size_t(at - text.c_str()), from, to});
        size_t added = result.letters.size() - first;
        for (size_t i = 0; i < added; i++) {
            result.letters[first + i].x = std::lerp(from, to, float(i) / float(added));
            result.letters[first + i].end = std::lerp(from, to, float(i + 1) / float(added));
        }
    }

    /// How many characters of the paragraph come before a place: counted from the last one that was asked for.
    glong CountTo(const std::string& text, size_t place) {
        counted += g_utf8_pointer_to_offset(text.c_str() + countedPlace, text.c_str() + place);
        countedPlace = place;
        return counted;
    }

    /// Moves each line to its side, now that the width is known.
    void Align() {
        for (size_t i = 0; i < result.lines.size(); i++) {
            auto& line = result.lines[i];
            float shift = (result.size.x - std::abs(line.endX - line.startX)) * shares[i];
            line.startX += shift;
            line.endX += shift;
            size_t lastGlyph = i + 1 < firstGlyphs.size() ? firstGlyphs[i + 1] : result.glyphs.size();
            for (size_t g = firstGlyphs[i]; g < lastGlyph; g++) result.glyphs[g].place.min.x += shift;
            for (size_t l = line.firstLetter; l < line.firstLetter + line.letterCount; l++) {
                result.letters[l].x += shift;
                result.letters[l].end += shift;
            }
        }
    }

    void AddLinks() {
        for (auto& span : tagged.spans)
            if (span.tag == Tag::Link && span.depth == 0) // an outer link also holds for the links inside it
                EachBoxOf(span, [&](auto&, const Rect& box) { result.links.push_back({span.link, box}); });
    }

    void AddStrokes() {
        constexpr int deepest = 8; // lines that are nested more deeply can't be told apart
        for (auto& span : tagged.spans) {
            if ((span.tag != Tag::Underline && span.tag != Tag::Strike) || span.depth > deepest) continue;
            float size = SizeAt(span.start) * style.size, thickness = size / 15;
            float above = span.tag == Tag::Strike ? 0.27f * size : -0.16f * size;
            Colour colour = ColourAt(span.start);
            EachBoxOf(span, [&](auto& line, const Rect& box) {
                result.strokes.push_back({{{box.min.x, above - line.baseline}, {box.size.x, thickness}}, colour});
            });
        }
    }

    void EachBoxOf(const TaggedText::Span& span, auto&& take) {
        auto indexOf = [this](size_t letter) { return result.letters[letter].index; };
        if (inTextOrder.size() < result.letters.size()) {
            inTextOrder.resize(result.letters.size());
            std::iota(inTextOrder.begin(), inTextOrder.end(), 0);
            std::ranges::stable_sort(inTextOrder, {}, indexOf);
        }
        std::vector<size_t> covered(std::ranges::lower_bound(inTextOrder, span.start, {}, indexOf),
                                    std::ranges::lower_bound(inTextOrder, span.end, {}, indexOf));
        std::ranges::sort(covered);
        EachBox(result, covered, take);
    }

    TextLayout& result;
    const TextStyle style;
    float width, unit;
    TaggedText tagged;
    std::unique_ptr<PangoLayout, Unref> layout;
    float ascent = 0, descent = 0;
    /// The places where another font may begin, in their order.
    std::vector<size_t> fontPlaces;

    AlignX align = AlignX::Left;
    float top = 0, widest = 0;
    size_t countedPlace = 0;
    glong counted = 0;
    std::vector<size_t> firstGlyphs; ///< of each line
    std::vector<float> shares;
    /// The letters' numbers. Not made for a text without links and lines.
    std::vector<size_t> inTextOrder;
};

TextLayout::TextLayout(std::string_view text, const TextStyle& style, float width) {
    TextSetter(*this, text, style, width).Run();
}

std::string TextLayout::LinkAt(glm::vec2 point) const {
    for (auto& link : links)
        if (link.place.Contains(point)) return link.id;
    return {};
}

size_t TextLayout::IndexAt(glm::vec2 point) const {
    const Line* line = &lines.back();
    for (auto& candidate : lines)
        if (-point.y < candidate.top + candidate.height) {
            line = &candidate;
            break;
        }
    size_t nearest = line->start;
    float shortest = std::abs(point.x - line->startX);
    auto offer = [&](size_t index, float x) {
        if (float distance = std::abs(point.x - x); distance < shortest) {
            nearest = index;
            shortest = distance;
        }
    };
    for (size_t i = line->firstLetter; i < line->firstLetter + line->letterCount; i++)
        offer(letters[i].index, letters[i].x);
    offer(line->end, line->endX);
    return nearest;
}

Rect TextLayout::CaretAt(size_t index) const {
    const Line* line = &lines[0];
    for (auto& candidate : lines)
        if (candidate.start <= index) line = &candidate;
    float x = index <= line->start ? line->startX : line->endX;
    for (size_t i = line->firstLetter; i < line->firstLetter + line->letterCount; i++)
        if (letters[i].index == index) x = letters[i].x;
    return {{x, -line->top - line->height}, {0, line->height}};
}

std::vector<Rect> TextLayout::BoxesOf(size_t start, size_t end) const {
    std::vector<size_t> covered;
    for (size_t i = 0; i < letters.size(); i++)
        if (letters[i].index >= start && letters[i].index < end) covered.push_back(i);
    std::vector<Rect> boxes;
    TextSetter::EachBox(*this, covered, [&](auto&, const Rect& box) { boxes.push_back(box); });
    return boxes;
}

} // namespace lumora
