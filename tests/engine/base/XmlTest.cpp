/*
 * Feeds ParseXml with broken, deeply nested, oddly encoded and sound documents. A refused document
 * has to give an exact reason with its line, and an accepted one is examined through its pugixml
 * nodes. InnerText and WriteXml are checked on the same tree, so text is followed from the bytes
 * of the file back to markup.
 */
#include "engine/base/Xml.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(Xml, RefusesWhatIsNotWellFormed) {
    struct Case {
        std::string text, reason;
    };
    // The whole message is compared, so a change of wording in the parser has to be made here too.
    // The line is the one where the fault shows: a wrong end tag counts where it stands, an
    // element left open at the end of the text. A document type is refused outright, so the entity
    // it declares is never looked up. Number 0 and the surrogate D800 are well-formed references
    // but name no letter that XML allows.
    for (auto& [text, reason] : std::initializer_list<Case>{
             {"", "line 1: there is no element"},
             {"<!-- only a comment -->", "line 1: there is no element"},
             {"404 Not Found", "line 1: text outside the one element that holds all"},
             {"<a/>\n<b/>", "line 2: a second element beside the one that holds all"},
             {"<a/>\ntext", "line 2: text outside the one element that holds all"},
             {"<a/>&amp;", "line 1: text outside the one element that holds all"},
             {"\n<?xml version=\"1.0\"?><a/>", "line 2: an XML declaration that is not at the start"},
             {"<!DOCTYPE a [<!ENTITY x SYSTEM \"file:///etc/passwd\">]>\n<a>&x;</a>",
              "line 1: a document type definition, which is not allowed"},
             {"<a>\n<b>\n</a>", "line 3: the element \"b\" is closed by \"a\""},
             {"<a>\n<b/>", "line 2: the element \"a\" is not closed"},
             {"</a>", "line 1: the end of \"a\", which has no beginning"},
             {"<a><b", "line 1: the tag \"b\" does not end"},
             {"<a x=1/>", "line 1: the value of \"x\" has no quotation marks"},
             {"<a x/>", "line 1: the attribute \"x\" has no value"},
             {"<a x=\"1\"y=\"2\"/>", "line 1: the tag \"a\" does not end"},
             {"<a x=\"1\" y=\"\" x=\"2\"/>", "line 1: the attribute \"x\" stands there twice"},
             {"<a x=\"<\"/>", "line 1: a \"<\" in the value of \"x\""},
             {"<a x=\"1/>", "line 1: the value of \"x\" does not end"},
             {"<a href=\"?a=1&b=2\"/>", "line 1: a \"&\" that begins no known name: it is written \"&amp;\""},
             {"<a>&amp", "line 1: a \"&\" that begins no known name: it is written \"&amp;\""},
             {"<a>&nbsp;</a>", "line 1: a \"&\" that begins no known name: it is written \"&amp;\""},
             {"<a>&#0;</a>", "line 1: a \"&#\" that names no letter"},
             {"<a>&#xD800;</a>", "line 1: a \"&#\" that names no letter"},
             {"<a>]]></a>", "line 1: a \"]]>\" without its beginning"},
             {"<a>\x01</a>", "line 1: a control character"},
             {"<a><!-- -- --></a>", "line 1: \"--\" inside a comment"},
             {"<a><![CDATA[x</a>", "line 1: a CDATA section does not end"},
             {"<1/>", "line 1: an element without a name"},
         }) {
        auto result = ParseXml(text);
        EXPECT_FALSE(result) << text;
        EXPECT_EQ(result.error, reason) << text;
    }
}

TEST(Xml, NestingHasAnEnd) {
    std::string text;
    for (int level = 0; level < 100000; level++) text += "<a>";
    // None of the elements is closed, but the depth is reported instead, so parsing stops on the
    // way down and not at the end.
    EXPECT_EQ(ParseXml(text).error, "line 1: elements are nested too deeply");
}

TEST(Xml, ReadsTheLettersOfEachEncodingThatAFileMayHave) {
    using namespace std::string_literals;
    // Byte 80 is the euro sign in windows-1252 but a control character in true ISO-8859-1, so both
    // labels are read as windows-1252. A label is overruled where the bytes are valid UTF-8.
    // UTF-16 is known by its mark or, without one, by where the nulls fall. In the mixture each
    // byte that is not UTF-8 is read as windows-1252, and the good letters around it stay. The "s"
    // suffix keeps the nulls, at which a plain literal would end.
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"Latin-1", "<?xml version='1.0' encoding='ISO-8859-1'?><a t='\x80\xdc'/>", "\u20AC\u00DC"},
        {"Windows", "<?xml version=\"1.0\" encoding=\"windows-1252\"?><a t='\x80\xdc'/>", "\u20AC\u00DC"},
        {"says so, and is none", "<?xml version='1.0' encoding='iso-8859-1'?><a t='\u00DC'/>", "\u00DC"},
        {"UTF-16 with its mark", "\xff\xfe<\0a\0 \0t\0=\0'\0\xac\x20'\0/\0>\0"s, "\u20AC"},
        {"UTF-16, high bytes first", "\0<\0a\0 \0t\0=\0'\x20\xac\0'\0/\0>\0"s, "\u20AC"},
        {"a mixture", "<a t='\xdc\u00DC\x80'/>", "\u00DC\u00DC\u20AC"}};
    for (auto& [name, text, letters] : cases) {
        auto result = ParseXml(text);
        ASSERT_TRUE(result) << name << ": " << result.error;
        EXPECT_STREQ(result.Root().attribute("t").value(), letters) << name;
    }
}

TEST(Xml, ReadsWhatIs) {
    // Mixes what hand-made files contain: a byte order mark, both kinds of line end, spaces inside
    // tags, both quotation marks and a single \xDF among UTF-8 letters.
    auto result = ParseXml("\uFEFF<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<!-- made by hand -->\n"
                           "<?style none?><tour title='\"Saal\" &lt;1&gt;' empty=\"\" >\n"
                           "  <!--kept--><node id = \"1\">Gr\u00FC\xDF e<b> &#65;&#x1F600;</b><![CDATA[<&]]></node>\n"
                           "</tour >\n<!-- end -->\n");
    ASSERT_TRUE(result) << result.error;
    auto root = result.Root();
    EXPECT_STREQ(root.name(), "tour");
    EXPECT_STREQ(root.attribute("title").value(), "\"Saal\" <1>");
    // An attribute with an empty value still counts as present.
    EXPECT_TRUE(root.attribute("empty") && !root.attribute("missing"));
    // The line break and spaces before the comment make no node, so the comment comes first.
    EXPECT_EQ(root.first_child().type(), pugi::node_comment);
    // Joins the text of all levels, CDATA included, and leaves out the comment and the blank text
    // between elements.
    EXPECT_EQ(InnerText(root), "Gr\u00FC\u00DF e A\U0001F600<&");
    // References come out as the letters they name, while the CDATA section is kept and its "<&"
    // stays unescaped.
    EXPECT_EQ(WriteXml(root.child("node")), "<node id=\"1\">Gr\u00FC\u00DF e<b> A\U0001F600</b><![CDATA[<&]]></node>");
}

} // namespace lumora
