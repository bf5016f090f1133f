/*
 * Turns HTML or Markdown into text with the label's own tags, such as <b>, <size=...> and
 * <link=...>. HtmlConverter walks through the source once: ReadTag takes up a tag, and Open and
 * Close keep a stack of elements that remember which tags they wrote. Add and EndLine share two
 * flags that decide whether white space counts and whether a line break is still due. Markdown
 * takes the same way first, and is then converted line by line. A converter serves for one text,
 * as Convert moves its result out.
 */
#include "images/TextConverter.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"

#include <fmt/format.h>
#include <glib.h>

#include <algorithm>
#include <map>

namespace lumora {

namespace {

// The index is the heading's level less one, for h1 to h6 as well as for one to six "#".
constexpr std::string_view headingSizes[] = {"200%", "150%", "120%", "100%", "90%", "80%"};
/// An invisible joiner follows the bracket, so that the text behind it is not taken for a tag.
constexpr std::string_view plainBracket = "<\u2060";
constexpr std::string_view bullet = "\u2003\u2022 ";

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
    return std::ranges::find(names, name) != names.end();
}

/// The letter for an entity such as "amp", "#228" or "#xE4"; empty when there is no such entity.
std::string LetterOf(std::string_view name) {
    // The names of the letters from U+00A0 on, in their order.
    static const auto latin = Split(
        "nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute "
        "micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring "
        "AElig "
        "Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times "
        "Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave "
        "eacute ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave "
        "uacute ucirc uuml yacute thorn yuml",
        " ");
    static const std::map<std::string_view, gunichar> others = {
        {"amp", '&'},      {"lt", '<'},       {"gt", '>'},       {"quot", '"'},      {"apos", '\''},
        {"ndash", 0x2013}, {"mdash", 0x2014}, {"lsquo", 0x2018}, {"rsquo", 0x2019},  {"ldquo", 0x201c},
        {"rdquo", 0x201d}, {"bdquo", 0x201e}, {"bull", 0x2022},  {"hellip", 0x2026}, {"euro", 0x20ac},
        {"trade", 0x2122}, {"larr", 0x2190},  {"rarr", 0x2192},  {"oelig", 0x153},   {"ensp", 0x2002},
        {"emsp", 0x2003}};
    // 0 means that nothing was found. "#228" is read from its second letter in base 10, "#xE4"
    // from its third in base 16, and both give U+00E4. A Latin name counts from U+00A0 by its
    // place in the list: "iexcl" is the second, hence U+00A1.
    gunichar code = 0;
    if (bool hexadecimal = StartsWithIgnoringCase(name, "#x"); name.starts_with('#'))
        code =
            gunichar(std::strtoul(std::string(name.substr(1 + hexadecimal)).c_str(), nullptr, hexadecimal ? 16 : 10));
    else if (auto other = others.find(name); other != others.end())
        code = other->second;
    else if (auto found = std::ranges::find(latin, name); found != latin.end())
        code = 0xa0 + gunichar(found - latin.begin());
    char letter[8];
    return code && g_unichar_validate(code) ? std::string(letter, size_t(g_unichar_to_utf8(code, letter))) : "";
}

std::string AttributeOf(std::string_view attributes, std::string_view name) {
    // The (?|...) gives all three ways of quoting the same group number, so the value is always in
    // group 2.
    static const Pattern pair(R"re(([\w-]+)\s*=\s*(?|"([^"]*)"|'([^']*)'|([^\s>]*)))re");
    for (auto& match : pair.FindAll(attributes))
        if (EqualsIgnoringCase(match[1], name)) return match[2];
    return {};
}

/// What a style attribute asks for, as the contents of opening tags: "size=24", "b".
void ParseStyleToTMP(std::string_view style, std::vector<std::string>& tags) {
    for (auto& declaration : Split(LowerAscii(style), ";")) {
        size_t colon = declaration.find(':');
        if (colon == declaration.npos) continue;
        std::string name(Trim(declaration.substr(0, colon))), value(Trim(declaration.substr(colon + 1)));
        double number = std::strtod(value.c_str(), nullptr);
        // "1.5em" becomes 150%, "80%" stays, and "24px" becomes 24, as strtod stops at the unit.
        // Words such as "large" give 0 and are left out.
        if (name == "font-size" && number > 0)
            tags.push_back(value.ends_with("em")  ? fmt::format("size={}%", std::trunc(number * 100))
                           : value.ends_with('%') ? fmt::format("size={}%", number)
                                                  : fmt::format("size={}", number));
        if (name == "color") tags.push_back("color=" + Replace(value, " ", ""));
        // Covers "bold", "bolder" and numbers from 500 on.
        if (name == "font-weight" && (value.starts_with("bold") || number >= 500)) tags.emplace_back("b");
        if (name == "font-style" && value == "italic") tags.emplace_back("i");
        if (name != "text-decoration" && name != "text-decoration-line") continue;
        // One declaration may ask for both lines, so these two don't exclude each other.
        if (value.find("underline") != value.npos) tags.emplace_back("u");
        if (value.find("line-through") != value.npos) tags.emplace_back("s");
    }
}

void ParseFontAttrs(std::string_view attributes, std::vector<std::string>& tags) {
    // HTML counts its sizes from 1 to 7; larger numbers can only mean pixels.
    constexpr int percent[] = {63, 82, 100, 113, 150, 200, 300}, usual = 3;
    if (std::string colour = AttributeOf(attributes, "color"); !colour.empty()) tags.push_back("color=" + colour);
    std::string written = AttributeOf(attributes, "size");
    auto size = ReadNumber(written);
    if (!size) return;
    bool relative = written.starts_with('+') || written.starts_with('-');
    // A signed size counts from the usual 3: "-1" gives 2, hence 82 percent. "5" gives 150
    // percent, and "12" is taken as 12 pixels.
    tags.push_back(!relative && *size > 7
                       ? fmt::format("size={}", *size)
                       : fmt::format("size={}%", percent[int(std::clamp(*size + relative * usual, 1.0, 7.0)) - 1]));
}

class HtmlConverter {
public:
    std::string Convert(std::string_view html) {
        constexpr size_t longestEntity = 10;
        while (!html.empty()) {
            size_t length = html[0] == '<' ? ReadTag(html) : 0;
            // Only a semicolon within the first ten letters ends an entity, so a lone "&" stays as
            // it is.
            if (size_t end = html[0] == '&' ? html.substr(0, longestEntity).find(';') : html.npos; end != html.npos)
                if (std::string letter = LetterOf(html.substr(1, end - 1)); !letter.empty())
                    Add(letter == "<" ? plainBracket : letter), length = end + 1;
            // What is neither tag nor entity is copied byte by byte, which leaves UTF-8 intact.
            // Line breaks are copied too, and the Markdown pass relies on them.
            if (length == 0 && !(skipWhite && g_ascii_isspace(html[0]))) Add(html.substr(0, 1));
            // At least one byte goes in each round, or the loop would not end.
            html.remove_prefix(std::max<size_t>(length, 1));
        }
        while (!open.empty()) Close(open.back().name);
        while (text.ends_with('\n') || text.ends_with(' ')) text.pop_back();
        return std::move(text);
    }

private:
    struct Element {
        std::string name;
        std::vector<std::string> tags;
        /// The number of the next item in an ordered list.
        int number = 1;
    };

    void Add(std::string_view more) {
        text += more;
        skipWhite = false;
        // A break that was just added counts as an empty line, so a following EndLine adds no
        // second one.
        lineIsEmpty = more == "\n";
    }
    void EndLine() {
        while (text.ends_with(' ')) text.pop_back();
        // In "a</p><p>b" both tags end the line, but only the first adds a break. The flag starts
        // as true, so a text doesn't begin with one.
        if (!std::exchange(lineIsEmpty, true)) text += '\n';
        skipWhite = true;
    }
    static bool IsBlock(std::string_view name) {
        return IsOneOf(name, {"p", "div", "ul", "ol", "li", "tr", "blockquote", "h1", "h2", "h3", "h4", "h5", "h6"});
    }
    static size_t Behind(std::string_view html, std::string_view end) {
        // Only `html` is put in lower case, so `end` must be so already. If it isn't found, the
        // result is the length of `html`: an unclosed comment or script takes the rest of the text
        // with it.
        auto found = std::ranges::search(html, end, {}, g_ascii_tolower);
        return size_t(found.end() - html.begin());
    }

    /// Returns how many letters the tag takes up; 0 when there is no tag, or one that stays in the text.
    size_t ReadTag(std::string_view html) {
        static const Pattern tag(R"re(\A<(/?)([a-zA-Z][a-zA-Z0-9:]*+)((?:\s(?:"[^"]*+"|'[^']*+'|[^<>])*+)?)/?>)re");
        constexpr size_t longestTag = 4096;
        if (html.starts_with("<!--")) return Behind(html, "-->");
        // "a < b" keeps its bracket, since a tag needs a letter or a slash right behind it.
        if (html.size() < 3 || (!g_ascii_isalpha(html[1]) && html[1] != '/')) return 0;
        // The pattern sees only the part up to the first ">", or some 4096 bytes if there is none,
        // so a stray bracket in a long text costs little.
        auto match = tag.Find(html.substr(0, std::min(html.substr(0, longestTag).find('>'), longestTag) + 1));
        if (!match) return 0;
        std::string name = LowerAscii((*match)[2]);
        bool closing = !(*match)[1].empty();
        // With 0, Convert copies the bracket and then the rest as plain letters, so these tags
        // reach the result unchanged.
        if (IsOneOf(name, {"size", "color", "align", "link", "hotspot", "button"})) return 0;
        // Here the content is dropped along with the tags.
        if (!closing && IsOneOf(name, {"iframe", "script", "style"})) return Behind(html, "</" + name + ">");
        if (name == "br") Add("\n");
        if (name == "hr") EndLine(), Add("\n");
        // Keeps the cells of a row apart; EndLine removes the space behind the last one.
        if (closing && IsOneOf(name, {"td", "th"})) Add(" ");
        closing ? Close(name) : Open(name, (*match)[3]);
        return match->end;
    }

    void Open(const std::string& name, std::string_view attributes) {
        constexpr size_t deepest = 64;
        static const std::map<std::string_view, const char*> plain = {
            {"b", "b"}, {"strong", "b"}, {"i", "i"},   {"em", "i"},    {"u", "u"},
            {"s", "s"}, {"strike", "s"}, {"del", "s"}, {"sub", "sub"}, {"sup", "sup"}};
        if (IsBlock(name)) EndLine();
        if (name == "li") BeginItem();
        // The elements named here have no closing tag and would stay on the stack until their
        // parent closes. Beyond 64 open elements, a further one writes no tags, but its text still
        // comes through.
        if (IsOneOf(name, {"br", "hr", "img", "input", "meta"}) || open.size() >= deepest) return;
        Element element{name};
        if (auto found = plain.find(name); found != plain.end()) element.tags.emplace_back(found->second);
        // Among the blocks only h1 to h6 begin with "h", so the index stays within 0 to 5: "h2"
        // gives 1, hence 150%.
        if (IsBlock(name) && name[0] == 'h')
            element.tags.push_back(fmt::format("size={}", headingSizes[name[1] - '1']));
        // A quotation mark in the address would end the link tag's value early.
        if (std::string address = AttributeOf(attributes, "href"); name == "a" && !address.empty())
            element.tags = {fmt::format("link=\"{}\"", Replace(address, "\"", "%22")), "u"};
        if (name == "font") ParseFontAttrs(attributes, element.tags);
        ParseStyleToTMP(AttributeOf(attributes, "style"), element.tags);
        // Written without Add, as a tag is no content: the line still counts as empty, and white
        // space behind the tag is still skipped.
        for (auto& each : element.tags) text += "<" + each + ">";
        open.push_back(std::move(element));
    }

    void BeginItem() {
        // The search runs from the innermost element outwards, so a nested list counts for itself
        // and the outer one goes on with its own number afterwards.
        auto list = std::ranges::find_if(open.rbegin(), open.rend(), [](auto& e) {
            return IsOneOf(e.name, {"ul", "ol"});
        });
        Add(list != open.rend() && list->name == "ol" ? fmt::format("\u2003{}. ", list->number++)
                                                      : std::string(bullet));
        // Add has cleared the flag; without this, white space behind <li> would follow the bullet.
        skipWhite = true;
    }

    /// Closes an element and everything inside it that was left open.
    void Close(std::string name) {
        // A closing tag without its opening one is ignored; the loop below would otherwise empty
        // the stack and go on.
        if (std::ranges::find(open, name, &Element::name) == open.end()) return;
        // For "<b><i>x</b>" this writes </i> and then </b>, which keeps the result nested. Only
        // the part before "=" is repeated: "size=24" is closed by </size>. The name is a copy,
        // since Convert passes that of the very element that is removed here.
        for (bool found = false; !found; open.pop_back()) {
            found = open.back().name == name;
            for (auto each = open.back().tags.rbegin(); each != open.back().tags.rend(); each++)
                text += "</" + each->substr(0, each->find('=')) + ">";
        }
        if (IsBlock(name)) EndLine();
    }

    std::string text;
    std::vector<Element> open;
    /// Between paragraphs and around items, white space only belongs to the layout of the source.
    bool skipWhite = true, lineIsEmpty = true;
};

std::string ConvertInlineMarkdown(std::string text) {
    // The longest marks come first, or "***" would be taken for "**" and a rest. Underscores
    // inside words, as in "snake_case_name", are no marks, and neither is a star with a space
    // behind it, as in "2 * 3 * 4".
    static const std::tuple<Pattern, std::string, std::string> marks[] = {
        {Pattern(R"((?|\*\*\*(.+?)\*\*\*|(?<!\w)___(.+?)___(?!\w)))"), "<b><i>", "</i></b>"},
        {Pattern(R"((?|\*\*(.+?)\*\*|(?<!\w)__(.+?)__(?!\w)))"), "<b>", "</b>"},
        {Pattern(R"((?|(?<!\$\()\*(\S.*?)(?<!\$\()\*|(?<![\w*])_(.+?)_(?!\w)))"), "<i>", "</i>"},
        {Pattern("~~(.+?)~~"), "<s>", "</s>"}};
    static const Pattern link(R"re(\[([^\]]+)\]\(([^")]+)\))re");
    for (auto& mark : marks)
        text = std::get<0>(mark).ReplaceAll(
            text, [&](auto& match) { return std::get<1>(mark) + match[1] + std::get<2>(mark); });
    return link.ReplaceAll(
        text, [](auto& match) { return fmt::format("<link=\"{}\"><u>{}</u></link>", match[2], match[1]); });
}

} // namespace

std::string TextConverter::Convert(std::string_view text) {
    // The marker is an HTML comment, so the HTML pass removes it from the result.
    return text.find("<!-- /md -->") != text.npos ? ConvertMarkdownToTMP(text) : ConvertHTMLtoTMP(text);
}

std::string TextConverter::ConvertHTMLtoTMP(std::string_view html) { return HtmlConverter().Convert(html); }

std::string TextConverter::ConvertMarkdownToTMP(std::string_view markdown) {
    static const Pattern heading(R"(^(#{1,6})\s+(.*))"), item(R"(^\s*(?:[-*+]|(\d+)\.)\s+(.*))"),
        rule(R"(^\s*([-*_])(\s*\1){2,}$)");
    std::string text;
    int number = 0;
    for (std::string line : Split(ConvertHTMLtoTMP(markdown), "\n")) {
        // In a line of mere white space nothing is found, and npos + 1 is 0, so the whole line is
        // erased.
        line.erase(line.find_last_not_of(" \t\r") + 1);
        // The count is cleared for each line, and only a numbered item sets it again. Items
        // written "1." and "1." become 1 and 2, and a blank line between them starts again at 1.
        int before = std::exchange(number, 0);
        // Rules are tested before items, since "* * *" would also pass as an item. A rule is
        // treated like a blank line, and several in a row leave one.
        if (line.empty() || rule.Find(line)) {
            if (!text.empty() && !text.ends_with("\n\n")) text += '\n';
            continue;
        }
        if (auto title = heading.Find(line))
            line = fmt::format("<size={}>{}</size>", headingSizes[(*title)[1].size() - 1], (*title)[2]);
        else if (auto point = item.Find(line))
            line = ((*point)[1].empty() ? std::string(bullet) : fmt::format("\u2003{}. ", number = before + 1)) +
                   (*point)[2];
        // The marks inside the line come last, when the star of a list item is gone and can't be
        // taken for the start of italics.
        text += ConvertInlineMarkdown(std::move(line)) + '\n';
    }
    text.erase(text.find_last_not_of('\n') + 1);
    return text;
}

} // namespace lumora
