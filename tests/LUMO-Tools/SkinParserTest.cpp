/*
 * Feeds small pieces of script to the parser and checks the variables, cloner tables, translations
 * and pictures it finds. The scripts are read as text and not run, so the tests dwell on what can
 * mislead such a reader: quotes within patterns, comments, names set after the data they belong
 * to, and scripts that break off.
 */
#include "LUMO-Tools/SkinParser.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace lumora {

TEST(SkinParser, ReadsVariablesWhereverTheyStandButNotInCommentsOrTexts) {
    auto data = SkinParser::Parse(R"js(function skin(player) {
        // player.addVariable('comment', 0, 'no');
        var quote = /['"]/g, half = a / 2, text = "addVariable('text', 0, 'no')"; /* addVariable('block', 0, '') */
        player.addVariable('menu_on', 2, false);
        other.addVariable('foreign', 0, '');
        player.addVariable('broken');
        addVariable("caf\xe9", 0, 'it\'s \u00e1\\n\ud83d\ude00');
        player.addVariable('depth', 1,
                           -2.5, { ignoreInState: 1, customProperty: { a: [1, f(2, 3)] } });
        player.addVariable('sum', 2, !0, { ignoreInState: 0 });
    )js");
    std::vector<std::string> read;
    for (auto& variable : data.Variables)
        read.push_back(
            fmt::format("{} {} {} {}", variable.name, variable.type, variable.value, variable.ignoreInState));
    // A value that is no text stays as it is written, so !0 is not turned into true.
    EXPECT_EQ(read, (std::vector<std::string>{"menu_on boolean false false", "café text it's á\\n😀 false",
                                              "depth number -2.5 true", "sum boolean !0 false"}));
}

TEST(SkinParser, ReadsTheTablesOfCloners) {
    // The first table is dropped because its element never gets the type cloner. For wings the
    // type comes after the table and the id, and the comparison with me.other in between must not
    // count as a new element. The table in userData counts without a type. Windows line ends must
    // change nothing.
    auto data = SkinParser::Parse(Replace(R"js(
        el=me._a=document.createElement('div');
        el.ggTagTable = [{tag:'x',title:'No cloner'}];
        el.ggId="plain";
        el=me._b=document.createElement('div');
        el.ggTagTable = [
            {tag:'east',title:'East wing'},
            {title:'No tag'},
            {"tag":'west',title:'West wing',description:'Old'},
        ];
        el.ggId="wings";
        if (el == me.other) {}
        el.ggType='cloner';
        el = new THREE.Group();
        el.userData.ggTagTable = [{tag:'up',title:'Upstairs'}];
        el.userData.ggId = 'floors';
    )js",
                                          "\n", "\r\n"));
    ASSERT_EQ(data.ClonerElements.size(), 2u);
    // The entry without a tag is left out, so west stands at index 1.
    ASSERT_EQ(data.ClonerElements["wings"].size(), 2u);
    EXPECT_EQ(data.ClonerElements["wings"][1].description, "Old");
    EXPECT_EQ(data.ClonerElements["floors"].at(0).title, "Upstairs");
}

TEST(SkinParser, TranslationsKeepTheirApostrophes) {
    // The apostrophe in guide's is not escaped, yet must not end the text. The backslash before an
    // apostrophe is removed but the one before a double quote stays, so the result is still valid
    // JSON.
    auto data = SkinParser::Parse(R"js(
        player.addTranslations('{"a":"the guide's","b":"it\'s \"so\""}');
        player.addVariable('next', 0, '');
    )js");
    EXPECT_EQ(data.Translations, std::vector<std::string>{R"({"a":"the guide's","b":"it's \"so\""})"});
    EXPECT_EQ(data.Variables.size(), 1u);
}

TEST(SkinParser, FindsTheOwnersOfPictures) {
    // A picture may be split over several texts: YW and Jj together are the base64 of abc. Its
    // owner may be named before it, as with arrow, or after it, as with the material and the last
    // ggId. The torn picture is no base64 and gives no entry.
    auto data = SkinParser::Parse(R"js(
        els=me._arrow__img=document.createElement('img');
        hs='data:image/svg+xml;base64,YW'+
            'Jj';
        els.setAttribute('src',hs);
        hs='data:image/png;base64,YWJj';
        me._arrow__img.ggDownSrc=hs;
        elo=me._arrow__imgo=document.createElement('img');
        hs='data:image/svg+xml;base64,eHl6';
        els=me._torn__img=document.createElement('img');
        hs='data:image/png;base64,@@@@';
        els=me._thumb__img=document.createElement('img');
        if (nodeId) els.setAttribute('src',basePath + "images/thumb_" + nodeId + ".jpg");
        textureOver = loader.load('data:image/png;base64,eHl6');
        material.name = 'Go-Left Now_material';
        src = basePath + 'images_vr/view_' + nodeId + '.png';
        el.userData.ggId = 'Node View';
    )js");
    EXPECT_EQ(data.EmbeddedSvg.size() + data.EmbeddedRaster.size(), 4u);
    EXPECT_EQ(*data.EmbeddedSvg.at("arrow").data, "abc");
    EXPECT_EQ(*data.EmbeddedSvg.at("arrow__o").data, "xyz");
    EXPECT_EQ(data.EmbeddedRaster.at("arrow__a").data, data.EmbeddedSvg.at("arrow").data);
    // The key comes from the material's name: small letters, no hyphen, an underscore for the
    // space, and __o in place of _material.
    EXPECT_EQ(data.EmbeddedRaster.at("goleft_now__o").mime, "image/png");
    // Four pictures hold only abc and xyz, so equal bytes count once, even as SVG and PNG.
    EXPECT_EQ(data.EmbeddedUniquePayloads, 2);
    EXPECT_EQ(data.NodeImagePatterns.at("thumb").prefix, "images/thumb_");
    EXPECT_EQ(data.NodeImagePatterns.at("node_view").extension, "png");

    // Capitals, the ending and the query after the question mark do not matter for the key.
    EXPECT_EQ(SkinParser::EmbeddedKeyForSkinUrl("a/skin/", "a/skin/Arrow__o.SVG?v=1.2"), "arrow__o");
    EXPECT_EQ(SkinParser::EmbeddedKeyForSkinUrl("a/skin/", "a/skin/more/arrow.svg"), "");
    // The folder must match as a whole name, not just as the first letters of skinny.
    EXPECT_EQ(SkinParser::EmbeddedKeyForSkinUrl("a/skin", "a/skinny.svg"), "");
}

TEST(SkinParser, OutlivesScriptsThatAreCutOffOrNestedWithoutEnd) {
    std::string script =
        R"js(player.addTranslations('{}'); /* a */ addVariable('a\u00e1', 1, -1e-3, {a:[{b:/[/]/}], c});
        els=me._a__img=x; hs='data:image/png;base64,YW'+'Jj'; el.ggTagTable=[{tag:1,title:`t`}]; 'a' + nodeId + '.b')js";
    // Cuts the script at every length, so it breaks off once inside each text, pattern, escape and
    // bracket. Nothing is compared: it is enough that each call returns.
    for (size_t length = 0; length < script.size(); length++) SkinParser::Parse(script.substr(0, length));
    // The variable before the endless nesting must still be found.
    auto data = SkinParser::Parse("addVariable('first', 0, ''); el.ggTagTable = " + std::string(200000, '['));
    EXPECT_EQ(data.Variables.size(), 1u);
    // The parser looks for the end of each of these calls in the whole line.
    std::string endless;
    // This makes one line of 340,000 characters in which no call is ever closed.
    for (int i = 0; i < 20'000; i++) endless += "addTranslations('";
    EXPECT_TRUE(SkinParser::Parse(endless).Translations.empty());
}

} // namespace lumora
