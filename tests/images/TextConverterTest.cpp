#include "images/TextConverter.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(TextConverterTest, BringsHtmlIntoTheInterfacesTags) {
    const std::pair<const char*, const char*> cases[] = {
        {R"(<div class="ggmarkdown"><p>Lit since <strong>1871</strong>.</p><p>Once there were <em>three</em>.</p></div>)",
         "Lit since <b>1871</b>.\nOnce there were <i>three</i>."},
        {"<h3>Two rooms</h3>\n<p>One teapot &amp; a cat</p>\n", "<size=120%>Two rooms</size>\nOne teapot & a cat"},
        {"<p>Sheep:</p><ul>\n <li>Six</li>\n <li> One </li>\n</ul><p>End</p>",
         "Sheep:\n\u2003\u2022 Six\n\u2003\u2022 One\nEnd"},
        {"<ol><li>a</li><li>b</li></ol><ol><li>c</li></ol>", "\u2003"
                                                             "1. a\n\u2003"
                                                             "2. b\n\u2003"
                                                             "1. c"},
        {"a<br/><br/>b <a href='x'>c</a> <H1>d</H1> 1 < 2",
         "a\n\nb <link=\"x\"><u>c</u></link>\n<size=200%>d</size>\n1 < 2"},
        {"<p style='color: red; font-weight: 700'>K&ouml;ln&#x21;</p>plain &nonsense;",
         "<color=red><b>Köln!</b></color>\nplain &nonsense;"},
        {"See <iframe src='x'>no frames</iframe><!-- x --><span class=\"a\">this</span>", "See this"},
        {"<!-- /md -->\n# Top\n3. **bold** and *it*\n7. snake_case_name $(*a) $(*b)",
         "<size=200%>Top</size>\n\u2003"
         "1. <b>bold</b> and <i>it</i>\n\u2003"
         "2. snake_case_name $(*a) $(*b)"},
        {"Write &lt;b&gt;", "Write <\u2060b>"},
        {"<font color=#f00 size=5>a</font><font size='-1'>b</font><font size=24>c</font>",
         "<color=#f00><size=150%>a</size></color><size=82%>b</size><size=24>c</size>"},
        {"<i style='text-decoration-line: underline line-through'>a</i><b style='text-decoration: none'>b</b>",
         "<i><u><s>a</s></u></i><b>b</b>"},
        {"<p>never closed <b", "never closed <b"},
    };
    for (auto [html, text] : cases) EXPECT_EQ(TextConverter::Convert(html), text);
}

} // namespace lumora
