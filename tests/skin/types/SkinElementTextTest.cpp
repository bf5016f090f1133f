/*
 * Puts text elements on the screen and checks what they print, how large they become and where
 * their letters lie. Text and Field build the XML, Words reads back the text as it was laid out,
 * and Set and TypeInto change it through a variable or the keyboard. Variables connect the parts:
 * a field writes into one, and a text that names it is laid out anew. Some tests change static
 * state such as translations and must put it back for the others. Screen positions here count from
 * the bottom left, so a y of 707 is near the top.
 */
#include "skin/types/SkinElementText.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Texts.h"
#include "engine/text/Fonts.h"
#include "foundation/language/ProjectTranslation.h"
#include "skin/SkinWorld.h"
#include "skin/logic/HotspotVariables.h"
#include "skin/reading/SkinHotspots.h"
#include "skin/types/SkinElementInputField.h"
#include "state/skin/SkinPlaceholders.h"
#include "support/ScriptedPage.h"
#include "ui/web/WebViewHolder.h"

namespace lumora {
namespace {

struct SkinElementTextTest : SkinWorld {
    static std::string Text(std::string_view id, std::string_view words, std::string_view more = {}) {
        // The words stand in CDATA, so tags and ampersands reach the element as written. They must
        // not contain "]]>", which would end the section early.
        return Xml(id, "text", fmt::format("<text><![CDATA[{}]]></text><textcolor>#ffffff</textcolor>{}", words, more));
    }
    static std::string Field(std::string_view id, std::string_view styles, std::string_view more = {}) {
        // A field is a text element with the class InputField, here as one of two classes. Its
        // options come as custom properties in the CSS styles.
        return Text(id, "Your name",
                    fmt::format("<cssclasses>wide InputField</cssclasses><cssstyles>{}</cssstyles>{}", styles, more));
    }
    static Label& LabelOf(std::string_view id) { return *Element(id).GetObject().GetBelow<Label>(); }
    static std::string Words(std::string_view id) { return LabelOf(id).Layout().PlainText(); }
    static void Set(const char* name, const char* value) {
        SkinVariables::SetVariableValue(name, VariableOperation::Set, value);
    }
    void TypeInto(std::string_view id, const std::string& typed) {
        Click(Element(id).GetObject().GetBelow<InputField>()->GetObject());
        // Puts the caret at the end, so what is typed is added to the present text.
        Press(Key::End);
        world.input.Type(typed);
        world.Run(0.1);
    }
    const std::string score = "<variable><name>Score</name><type>number</type></variable>";
};

TEST_F(SkinElementTextTest, AMillionLettersHoldNobodyUp) {
    Wear(Text("e", "$(*long)"), "<variable><name>long</name></variable>");
    Set("long", std::string(900'000, 'y').c_str());
    // A text is cut at 50,000 letters, however long the variable is.
    EXPECT_EQ(Words("e").size(), 50'000u);
}

TEST_F(SkinElementTextTest, TextsLookAsTheirAuthorSetThem) {
    // Keeps the fonts of the machine out of it, as the result is compared with a stored picture.
    Fonts::UseOnlyOwn();
    auto box = [](int x, int y, int width, int height) {
        return fmt::format("<x>{}</x><y>{}</y><width>{}</width><height>{}</height><fontsize>18</fontsize>"
                           "<backgroundenabled>1</backgroundenabled><backgroundcolor>#304860</backgroundcolor>",
                           x, y, width, height);
    };
    std::string many = "The keeper climbed <i>all</i> the stairs each night, and each morning he came down again.";
    Wear(Text("plain", "Fish &amp; <b>chips</b>", box(10, 10, 150, 40) + "<textalign>7</textalign>") +
         Text("corner", "Heavy",
              box(170, 10, 150, 40) +
                  "<fontweight>600</fontweight><textalign>2</textalign><textalignvert>2</textalignvert>") +
         Text("fitted", "As large as it needs", box(330, 10, 20, 20) + "<autosize>1</autosize><padding>4</padding>") +
         Text("wrapped", many, box(10, 60, 150, 10) + "<autosize>1</autosize><wordwrap>1</wordwrap>") +
         Text("scrolled", many, box(170, 60, 150, 70) + "<scrollbar>1</scrollbar><wordwrap>1</wordwrap>") +
         Text("elided", many, box(330, 60, 150, 22) + "<elide>1</elide>") + Field("field", "", box(330, 95, 150, 35)) +
         Xml("bright", "container",
             box(330, 140, 150, 50) +
                 "<backgroundcolor>#e0e8e0</backgroundcolor>"
                 "<cssstyles>text-shadow: 1px 1px 4px #000000</cssstyles>" +
                 Text("soft", "A tip on white", "<width>150</width><height>25</height><fontsize>16</fontsize>") +
                 Text("hard", "Another <s>tip</s>",
                      "<y>25</y><width>150</width><height>25</height><fontsize>16</fontsize>"
                      "<cssstyles>text-shadow: 2px 2px #c02020, -1px -1px #2020c0</cssstyles>")));
    world.Run(0.1);
    Image seen = Display::Capture(), part(520, 200);
    // Copies the top 200 rows, 520 to 719 counted from the bottom, with four bytes to a pixel. The
    // boxes end at 480 by 190 and so fit into the part of 520 by 200.
    for (int y = 0; y < part.height; y++) std::copy_n(seen.Pixel(0, 520 + y), 4 * part.width, part.Pixel(0, y));
    EXPECT_TRUE(LooksLike(part, "skin-texts"));
}

TEST_F(SkinElementTextTest, AFittedTipStaysInTheMiddleWhereItsAuthorCentredIt) {
    // The box reaches from -50 to 50. When it fits itself to its words, a centred text must keep
    // its middle at 0, and one without an alignment its left edge at -50.
    const std::string box = "<x>-50</x><width>100</width><height>20</height><autosize>1</autosize>";
    Wear(Xml("mark", "container",
             Text("tip", "$(*tip)", box + "<textalign>1</textalign>") + Text("line", "$(*tip)", box)),
         "<variable><name>tip</name></variable>");
    auto side = [](std::string_view id, float part) {
        auto* place = Element(id).GetObject().Get<Rectangle>();
        return place->Position().x + place->Size().x * part;
    };
    for (const char* words : {"Up", "Where all the stairs of the lighthouse begin"}) {
        Set("tip", words);
        world.Run(0.1);
        EXPECT_NEAR(side("tip", 0.5f), 0, 1) << words;
        EXPECT_NEAR(side("line", 0), -50, 1) << words;
    }
}

TEST_F(SkinElementTextTest, AWordStandsInTheBoxThatWasMadeForIt) {
    const char* words[] = {"Lighthouse", "ירושלים"};
    std::string texts;
    for (int align = 0; align < 3; align++)
        for (auto* word : words)
            texts += Text(fmt::format("{}{}", word, align), word,
                          fmt::format("<wordwrap>1</wordwrap><textalign>{}</textalign>", align));
    Wear(texts);
    for (int align = 0; align < 3; align++)
        for (auto* word : words) {
            std::string id = fmt::format("{}{}", word, align);
            Label& label = LabelOf(id);
            // The box gets exactly the width the word asks for on a single line, rounded up. If
            // wrapping were any stricter than measuring, the word would break or stick out here.
            float width = std::ceil(label.SizeFor(0).x);
            Element(id).SetSize(width, 40);
            world.Step();
            auto corners = Element(id).GetObject().Get<Rectangle>()->WorldCorners();
            // The range is in bytes, not letters: the Hebrew word has 7 letters but 14 bytes.
            Rect seen = label.BoxesOf(0, std::string_view(word).size()).front();
            EXPECT_GT(label.GetObject().ToWorld({seen.min, 0}).x, corners[0].x - 1) << id;
            EXPECT_LT(label.GetObject().ToWorld({seen.Max(), 0}).x, corners[2].x + 1) << id;
        }
}

TEST_F(SkinElementTextTest, WordsKeepTheirOwnColourInABlackText) {
    Wear(Text("e", "<b style='color: #ff0000'>WWWWWWWW</b>", "<textcolor>#000000</textcolor><fontsize>30</fontsize>"));
    Image seen = Display::Capture();
    uint8_t reddest = 0;
    // Looks for the strongest red in the whole picture, taking the first of each four bytes. If
    // the black of the element were multiplied into the letters, their red would become 0.
    for (size_t i = 0; i < seen.pixels.size(); i += 4) reddest = std::max(reddest, seen.pixels[i]);
    EXPECT_GT(reddest, 200);
}

TEST_F(SkinElementTextTest, ATextFollowsItsVariablesTheLanguageAndTheViewAndGrowsWithThem) {
    // The placeholder itself holds a variable in braces, so it must be resolved a second time to
    // give "Hall 1000".
    SkinPlaceholders::SetPlaceholder("$(ut)", "Hall {[score]}");
    Wear(Text("points", "$(*score) points", "<autosize>1</autosize>") + Text("later", "") + Text("view", "$(ap)") +
             Text("braces", "{[score]}") + Text("title", "$(ut)"),
         score);
    EXPECT_EQ(Words("points"), "0 points");
    float width = Element("points").position.width;
    // A text that is set later has to follow its variables as well. The names are found whatever
    // their case, as $(*score) and $(*Score) both mean Score.
    Element("later").SetValue("now $(*Score)");
    Set("Score", "1000");
    world.Step();
    EXPECT_EQ(Words("points"), "1000 points");
    EXPECT_EQ(Words("later"), "now 1000");
    EXPECT_EQ(Words("braces"), "1000");
    EXPECT_EQ(Words("title"), "Hall 1000");
    EXPECT_GT(Element("points").position.width, width + 10);

    // Translations are looked up by the text as the author wrote it, with its placeholders still
    // in it. The value is filled in afterwards, which gives "1000 Punkte".
    ProjectTranslation::ParseSkinTranslation(
        R"({"projectLanguage":"en","languages":["de"],"translations":{"$(*score) points":["$(*score) Punkte"]}})");
    ProjectTranslation::tourLanguages["de"] = "Deutsch";
    ProjectTranslation::SetLanguage("de");
    EXPECT_EQ(Words("points"), "1000 Punkte");
    // The translations are static, so they are dropped before the other tests.
    ProjectTranslation::ResetTranslations();

    std::string before = Words("view");
    rig.offset->SetRotation(Euler(0, 40, 0));
    world.Run(0.1);
    EXPECT_NE(Words("view"), before);
}

TEST_F(SkinElementTextTest, NeitherFramesNorScriptsArePrinted) {
    // The first frame has a ">" within quotes, which does not end its tag, and differs in case
    // from its closing tag. The second is not closed, so everything from its start on is left out.
    Wear(Text("a", "See <IFRAME src='x?a>b'>no frames</iframe>here") + Text("c", "<iframe src='never closed") +
         Text("d", "player.getPan()", "<textexecute>1</textexecute>"));
    for (auto [id, words] : {std::pair("a", "See here"), {"c", ""}, {"d", ""}}) EXPECT_EQ(Words(id), words);
    EXPECT_EQ(mistakes.size(), 1u);
}

TEST_F(SkinElementTextTest, AClickOnALinkIsTheLinksAndOneBesideItTheElements) {
    Wear(Text("note", "<a href='https://example.org/'>Link</a>",
              "<action><source>click</source><type>setvariablevalue</type><actiontarget>Score</actiontarget>"
              "<actionvalue>0</actionvalue><actionvalue2>2</actionvalue2></action>"),
         score);
    // The scripted pages have to be in place before the holder is built, so that the link opens
    // one of them.
    ScriptedPage::All pages;
    WebViewHolder::Build();
    ClickAt({12, 707});
    // The link takes the click for itself, and the action of the element must not run as well.
    EXPECT_EQ(SkinVariables::GetNumber("Score"), 0);
    EXPECT_EQ(pages.Open().at(0)->address, "https://example.org/");
    WebViewHolder::The().HideWebView();
    ClickAt({80, 690});
    EXPECT_EQ(SkinVariables::GetNumber("Score"), 2);
}

TEST_F(SkinElementTextTest, WhatIsTypedGoesToItsVariableAsItIsAndIntoNoLog) {
    // Without --input-var the variable has the name of the element, here visitor. The second field
    // writes into key instead.
    Wear(Field("visitor", "--prefill: Dr") +
             Field("code", "--content-type: AlphaNumeric; --input-var: key", "<y>50</y>") +
             Text("echo", "$(*visitor)", "<y>100</y>"),
         score);
    EXPECT_EQ(SkinVariables::GetText("visitor"), "Dr");
    TypeInto("visitor", " Secret $(*score)");
    // Typed words are data: the placeholder in them is printed as it stands, although Score exists
    // and would give 0.
    EXPECT_EQ(Words("echo"), "Dr Secret $(*score)");
    TypeInto("visitor", "<iframe><b>");
    // Typed tags are printed too, broken up by word joiners. These are taken out before comparing.
    EXPECT_EQ(Replace(Words("echo"), "\u2060", ""), "Dr Secret $(*score)<iframe><b>");
    // AlphaNumeric drops the hyphen, the space and the exclamation mark but keeps the ü, so
    // letters are not just those of ASCII.
    TypeInto("code", "a-1 ü!");
    EXPECT_EQ(SkinVariables::GetText("key"), "a1ü");
    EXPECT_EQ(world.LogText().find("Secret"), std::string::npos);

    Element("code").SetVisible(false);
    // The variable changes while the field is hidden, so the field must read it when it is shown
    // again.
    Set("key", "b2");
    Element("code").SetVisible(true);
    const InputField& field = *Element("code").Get<SkinElementInputField>()->GetInputField();
    EXPECT_EQ(field.Text(), "b2");
    Set("key", "");
    EXPECT_EQ(field.Text(), "");

    // A panel that is shared by hotspots uses the same variable for all of them.
    Element("visitor").SetHotspotContext(&Element("echo"));
    TypeInto("visitor", "!");
    EXPECT_TRUE(SkinVariables::GetText("visitor").ends_with("!"));
}

TEST_F(SkinElementTextTest, AFieldInAHotspotHoldsThatHotspotsAnswer) {
    Wear(Xml("look", "hotspot", Field("answer", "")));
    Record& hotspot = TourState::open.hotspotsDict["n"].emplace_back();
    for (auto [key, value] : {std::pair("id", "h"), {"skinid", "look"}, {"type", "Normal"}}) hotspot.Set(key, value);
    // Builds the hotspot from its record, whose skinid names the template "look". The answer field
    // exists in that hotspot afterwards, and its variables are found through the element.
    SkinGlobals::Build().StartRoutine(CreateSkinHotspots("n", 0));
    world.Run(0.1);
    // The values are stored sealed and have to be unsealed before they can be compared.
    auto valueOf = [](const char* name) { return Unseal(HotspotVariables::Find(Element("answer"), name)->textValue); };
    TypeInto("answer", "7");
    EXPECT_EQ(valueOf("lumo_q_input"), "7");
    EXPECT_EQ(valueOf("lumo_q_hasanswer"), "True");
    // Removes the only character. An empty field counts as not answered, so the flag goes back to
    // "False".
    Press(Key::Backspace);
    EXPECT_EQ(valueOf("lumo_q_hasanswer"), "False");
}

} // namespace
} // namespace lumora
