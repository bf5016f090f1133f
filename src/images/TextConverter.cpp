#include "images/TextConverter.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

namespace lumora {

namespace {

struct Replacement {
    std::string_view html, text;
    /// What follows stands on a line of its own.
    bool endsLine = false;
};

constexpr Replacement Tags[] = {
    {"<p>", ""},
    {"</p>", "", true},
    {"<br>", "\n"},
    {"<br/>", "\n"},
    {"<br />", "\n"},
    {"<hr>", "<align=\"center\"> </align>", true},
    {"<hr/>", "<align=\"center\"> </align>", true},
    {"<hr />", "<align=\"center\"> </align>", true},
    {"<strong>", "<b>"},
    {"</strong>", "</b>"},
    {"<em>", "<i>"},
    {"</em>", "</i>"},
    {"<h1>", "<size=200%>"},
    {"<h2>", "<size=150%>"},
    {"<h3>", "<size=120%>"},
    {"<h4>", "<size=100%>"},
    {"</h1>", "</size>", true},
    {"</h2>", "</size>", true},
    {"</h3>", "</size>", true},
    {"</h4>", "</size>", true},
    {"</li>", "", true},
};
constexpr Replacement Letters[] = {{"&amp;", "&"}, {"&lt;", "<"},   {"&gt;", ">"},       {"&quot;", "\""},
                                   {"&#39;", "'"}, {"&apos;", "'"}, {"&nbsp;", "\u00a0"}};

class Converter {
public:
    std::string Convert(std::string_view html) {
        while (!html.empty()) {
            size_t length = html[0] == '<'   ? ReadTag(html.substr(0, html.find('>') + 1))
                            : html[0] == '&' ? ReadLetter(html)
                                             : 0;
            if (length == 0) {
                if (!skipWhite || !IsWhite(html[0])) Add(html.substr(0, 1));
                length = 1;
            }
            html.remove_prefix(length);
        }
        EndLine();
        while (text.ends_with('\n')) text.pop_back();
        return std::move(text);
    }

private:
    static bool IsWhite(char letter) { return letter == ' ' || letter == '\n' || letter == '\r' || letter == '\t'; }

    void Add(std::string_view more) {
        text += more;
        if (!more.empty()) skipWhite = false;
    }
    void EndLine() {
        while (text.ends_with(' ')) text.pop_back();
        if (!text.empty() && text.back() != '\n') text += '\n';
        skipWhite = true;
    }

    /// How much of the source it took; nothing when the tag stays as it is.
    size_t ReadTag(std::string_view tag) {
        if (StartsWithIgnoringCase(tag, "<div") || tag == "</div>") {
        } else if (tag == "<ul>" || tag == "<ol>") {
            EndLine();
            lists.push_back(tag == "<ol>" ? 1 : 0);
        } else if (tag == "</ul>" || tag == "</ol>") {
            if (!lists.empty()) lists.pop_back();
        } else if (tag == "<li>") {
            EndLine();
            bool numbered = !lists.empty() && lists.back() > 0;
            Add(numbered ? fmt::format("\u2003{}. ", lists.back()++) : "\u2003\u2022 ");
            skipWhite = true;
        } else if (auto* known = std::ranges::find(Tags, tag, &Replacement::html); known != std::end(Tags)) {
            Add(known->text);
            if (known->endsLine) EndLine();
        } else {
            return 0;
        }
        return tag.size();
    }
    size_t ReadLetter(std::string_view html) {
        for (auto& letter : Letters)
            if (html.starts_with(letter.html)) {
                Add(letter.text);
                return letter.html.size();
            }
        return 0;
    }

    std::string text;
    /// Between paragraphs and around items it only laid out the source.
    bool skipWhite = true;
    /// The next number of each list that is open; 0: bullets.
    std::vector<int> lists;
};

} // namespace

std::string TextConverter::ConvertHTMLtoTMP(std::string_view html) { return Converter().Convert(html); }

} // namespace lumora
