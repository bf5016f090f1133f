/*
 * Checks the rules of a skin: conditions, logic blocks, actions, variables and the scripts within
 * links, along with the messages that tell an author of mistakes. Small helpers build the skin's
 * XML as text, Wear loads it, and a test then sets variables or fires a source on an element and
 * reads what changed. Variable changes and actions take effect at once, while values that have no
 * event of their own need a world.Step before they are read. The fixture is also the Navigator, so
 * opened lists the places that links led to, and mistakes gathers the messages to the author.
 */
#include "LUMO-Skin-Core/SealedText.h"
#include "skin/SkinWorld.h"
#include "skin/logic/ElementCondition.h"
#include "skin/logic/ElementRoles.h"
#include "skin/logic/ScriptNames.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/logic/SkinRules.h"
#include "skin/reading/SkinHotspots.h"
#include "skin/types/SkinElementText.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeState.h"
#include "support/ShownNode.h"
#include "xr/pointing/ControllerHandler.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

using Text = std::string_view;

// The texts go in unescaped, so `more` can hold further tags such as an exposure or a whole logic
// block.
std::string Variable(Text name, Text type, Text value, Text more = {}) {
    return fmt::format("<variable><name>{}</name><type>{}</type><initvalue>{}</initvalue>{}</variable>", name, type,
                       value, more);
}

/// `what` is a trigger, "*variable" or "$(placeholder)".
std::string If(Text what, Text comparison, Text value, Text then = "and") {
    // Each branch closes the logictrigger tag itself, because the name of a variable or
    // placeholder must follow as a separate tag. "*n" loses its star, while "$(hs)" is passed on
    // whole.
    std::string subject =
        what[0] == '*'   ? fmt::format("variable</logictrigger><variablename>{}</variablename>", what.substr(1))
        : what[0] == '$' ? fmt::format("placeholder</logictrigger><placeholdername>{}</placeholdername>", what)
                         : fmt::format("{}</logictrigger>", what);
    return fmt::format("<condition><logictrigger>{}<logiccomparison>{}</logiccomparison><comparevalue>{}</comparevalue>"
                       "<logicoperator>{}</logicoperator></condition>",
                       subject, comparison, value, then);
}
std::string IfOn(Text variable) { return If(fmt::format("*{}", variable), "equal", "true"); }

std::string Then(Text conditions, Text value) {
    return fmt::format("<expression>{}<newvalue>{}</newvalue></expression>", conditions, value);
}

// The format {:d} writes the flag as 1 or 0 rather than as a word.
std::string Logic(Text property, Text expressions, bool additive = false) {
    return fmt::format("<logicblock><logicproperty>{}</logicproperty><additivemode>{:d}</additivemode>{}</logicblock>",
                       property, additive, expressions);
}

std::string Action(Text source, Text type, Text target, Text value = {}, Text value2 = {}, Text more = {}) {
    return fmt::format(
        "<action><source>{}</source><type>{}</type><actiontarget>{}</actiontarget><actionvalue>{}</actionvalue>"
        "<actionvalue2>{}</actionvalue2>{}</action>",
        source, type, target, value, value2, more);
}

/// An action that appends a word to the variable "said".
std::string Say(Text source, Text word, Text more = {}) {
    return Action(source, "setvariablevalue", "said", "1", word, more);
}

struct Film : Component, ScriptTarget {
    // The comma stores the count first, and the result is that of the last assignment, true. Pause
    // negates its assignment for the same reason, so each command reports success.
    bool Play(const PlayRequest& request) override { return count = request.count, time.playing = true; }
    bool Pause() override { return !(time.playing = false); }
    bool Mute(bool on) override { return muted = on, true; }
    std::optional<MediaTime> Time() const override { return time; }
    // 61.5 seconds are shown as 01:01 and 6000 as 100:00, so minutes may have three digits and
    // parts of a second are dropped.
    MediaTime time{61.5, 6000};
    int count = -1;
    bool muted = false;
};

struct SkinLogicTest : SkinWorld, Navigator {
    SkinLogicTest() { Navigator::PlugIn(); }
    // Begins the node but never completes it, so a place stays on its way. Each visit is written
    // as "node>view " with a space at the end, which the expected texts include.
    void OpenPanorama(Text node, Text view, bool) override {
        NodeState::Begin(std::string(node), 0);
        opened += fmt::format("{}>{} ", node, view);
    }
    void ShowMenu(bool) override { opened += "menu "; }

    static void Set(Text name, Text value) { SkinVariables::SetVariableValue(name, VariableOperation::Set, value); }
    static std::string Value(Text name) { return SkinVariables::GetValue(name); }
    // Runs the actions directly and without a frame, so a test that needs one must call world.Step
    // itself.
    static void Fire(Text id, Text source = "click") { Element(id).elementActions->HandleActions(source); }
    static glm::vec2 Place(Text id) { return {Element(id).position.x, Element(id).position.y}; }

    const std::string usual = Variable("a", "boolean", "false") + Variable("b", "boolean", "false") +
                              Variable("n", "number", "5") + Variable("said", "text", "");
    std::string opened;
};

TEST_F(SkinLogicTest, ConditionsAreReadFromLeftToRight) {
    Wear(Xml("e", "container"), usual + Variable("word", "text", "Hello"));
    const auto yes = [](Text then) { return If("*n", "equal", "5", then); };
    const auto no = [](Text then) { return If("*n", "greater", "5", then); };
    // A condition that fails before "and" settles the whole as false, and one that holds before
    // "or" settles it as true; otherwise the next is asked. So no, and, yes, or, yes is false,
    // where joining pairs from the left would give true. With no conditions nothing holds.
    const std::pair<std::string, bool> cases[] = {
        {"", false},
        {no("and") + yes("or") + yes("or"), false},
        {no("or") + yes("and"), true},
        {yes("and") + no("or") + yes("and"), true},
        {yes("and") + If("*undeclared", "equal", "true"), true},
        {If("*undeclared", "notequal", "true"), false},
        {yes("and") + If("*n", "resembles", "5"), false},
        {If("*word", "contain", "ell") + If("*word", "notcontains", "ELL") + If("*word", "endwith", "lo"), true},
        {If("*n", "lowerequal", "$(*n)"), true},
        {If("$(hs)", "equal", ""), true},
        {If("*lumo_system_date", "notequal", ""), true},
        {If("3dmodel", "equal", "false") + If("playerwidth", "greater", "450") + If("os", "notequal", "4"), true},
    };
    for (auto& [conditions, holds] : cases) {
        pugi::xml_document expression;
        // The conditions stand at the top of the parsed document without a tag around them, so the
        // document itself serves as the expression.
        expression.load_string(conditions.c_str());
        EXPECT_EQ(ElementExpression(expression).Holds(&Element("e")), holds) << conditions;
    }
    EXPECT_EQ(mistakes.size(), 1u);
}

TEST_F(SkinLogicTest, APropertyTakesTheFirstValueThatHoldsAndReturns) {
    Wear(Xml("e", "text",
             "<text>rest</text><wunit>percent</wunit>" +
                 Logic("alpha", Then(IfOn("a"), "0.5") + Then(IfOn("b"), "0.25")) +
                 Logic("size", Then(IfOn("a"), "50/-") + Then(IfOn("b"), "calc(60px / 2)/10")) +
                 Logic("text", Then(IfOn("a"), "n is $(*n)")) +
                 Logic("visible", Then(If("*n", "greater", "9"), "false"))),
         usual);
    SkinElement& e = Element("e");
    float whole = e.position.width;
    auto& text = e.Get<SkinElementText>()->text.text;
    // Only "b" is on, so the second value of each property counts: alpha is 0.25, and the sum in
    // calc makes the width 60 / 2 = 30.
    Set("b", "true");
    EXPECT_EQ(e.appearance.alpha, 0.25f);
    EXPECT_EQ(glm::vec2(e.position.width, e.position.height), glm::vec2(30, 10));
    // Names of variables ignore case, so this turns on "a". Its values come first and win although
    // "b" still holds. The "-" in "50/-" gives the height back its authored 40 instead of keeping
    // the 10 from before.
    Set("A", "true");
    EXPECT_EQ(e.appearance.alpha, 0.5f);
    EXPECT_EQ(glm::vec2(e.position.width, e.position.height), glm::vec2(whole / 2, 40));
    // The text is written anew when a variable within it changes, though its condition gave the
    // same answer before and after.
    Set("n", "10");
    EXPECT_EQ(text, "n is 10");
    EXPECT_FALSE(e.GetObject().ActiveInScene());

    // A value that an action has set stays until the result of the logic changes.
    e.SetAlpha(0.75f);
    // "a" still decides, so the result stays 0.5 and the 0.75 set by hand is left alone. Only when
    // "a" goes too does the authored 1 return.
    Set("b", "false");
    EXPECT_EQ(e.appearance.alpha, 0.75f);
    Set("a", "false");
    EXPECT_EQ(e.appearance.alpha, 1);
    EXPECT_EQ(text, "rest");
}

TEST_F(SkinLogicTest, AdditiveLogicAddsToWhatWasAuthored) {
    auto both = [](Text first, Text second) { return Then(IfOn("a"), first) + Then(IfOn("b"), second); };
    Wear(Xml("e", "container",
             "<angle>5</angle><anchor>8</anchor><x>30</x><y>40</y>" + Logic("angle", both("10", "20"), true) +
                 Logic("position", both("10/0", "-4/-"), true)),
         usual + Variable("sum", "number", "10", Logic("variable", both("1", "2"), true)));
    auto outcome = [] {
        return fmt::format("{} {}/{} {}", Element("e").appearance.angle, Place("e").x, Place("e").y, Value("sum"));
    };
    // The angle is 5 + 10 + 20 = 35 and the sum 10 + 1 + 2 = 13. With this anchor x counts the
    // other way, so 30 + 10 - 4 = 36 is placed at -36, while "-" adds nothing to y.
    Set("a", "true"), Set("b", "true");
    SkinEvents::RunSkin();
    EXPECT_EQ(outcome(), "35 -36/40 13");
    Set("a", "false");
    EXPECT_EQ(outcome(), "25 -26/40 12");
    Set("b", "false");
    EXPECT_EQ(outcome(), "5 -30/40 10");
}

TEST_F(SkinLogicTest, LogicCountsFromTheFirstValueThoughAnotherIsRestored) {
    // 13 is what would be stored while the logic was adding its 3. Counting from that would give
    // 16 once "a" is on, so the sum must start from the declared 10.
    Subscription restoring = SkinRules::onVariablesDeclared.Add([] { Set("sum", "13"); });
    Wear(Xml("e", "container"), usual + Variable("sum", "number", "10", Logic("variable", Then(IfOn("a"), "3"), true)));
    EXPECT_EQ(Value("sum"), "10");
    Set("a", "true");
    EXPECT_EQ(Value("sum"), "13");
}

TEST_F(SkinLogicTest, WhatChangesWithoutAnEventIsAskedInEachFrame) {
    Wear(Xml("e", "container", Logic("visible", Then(If("loading", "equal", "true"), "false"))),
         Variable("busy", "boolean", "false", Logic("variable", Then(If("loading", "equal", "true"), "true"))));
    for (bool loading : {true, false}) {
        loading ? NodeState::Begin("A", 0) : NodeState::Open();
        // Neither Begin nor Open sets a variable that would wake the logic, so both the element
        // and the variable "busy" are right only after this frame.
        world.Step();
        EXPECT_EQ(Element("e").appearance.visible, !loading);
        EXPECT_EQ(SkinVariables::GetBool("busy"), loading);
    }
}

TEST_F(SkinLogicTest, ATextTellsTheTimeThatIsLeft) {
    int left = 9;
    // Each reading takes one away, so the text gets smaller only if it is read again in a later
    // frame. Starting at 9 keeps it to one digit, which lets the texts be compared like numbers.
    SkinVariables::SetLive("lumo_quiz_timeremaining", [&] { return std::to_string(left--); });
    Wear(Xml("e", "text", "<text>$(*lumo_quiz_timeremaining)</text>"), usual);
    auto& text = Element("e").Get<SkinElementText>()->text.text;
    std::string before = text;
    world.Step();
    EXPECT_LT(text, before);
    // The function refers to a local variable, so it must be taken out before the test returns.
    SkinVariables::SetLive("lumo_quiz_timeremaining", {});
}

TEST_F(SkinLogicTest, ExposedVariablesBeginAsTheScriptSays) {
    constexpr Text exposed = "<expose>1</expose>";
    Wear(Xml("e", "container"),
         Variable("told", "number", "1", exposed) + Variable("untold", "number", "2", exposed) +
             Variable("own", "number", "3"),
         "player.addVariable('told', 1, 7);\nplayer.addVariable('own', 1, 8);\n"
         "player.addVariable('extra', 2, true, { ignoreInState: 1 });");
    // "told" is exposed and takes the script's 7, "untold" is exposed but not mentioned and keeps
    // 2, and "own" is not exposed, so the script's 8 is ignored. "extra" exists only through the
    // script.
    EXPECT_EQ(SkinPlaceholders::FormatWithPlaceholders("$(*told) $(*untold) $(*own) $(*extra)"), "7 2 3 True");
}

TEST_F(SkinLogicTest, WhatTheFirstNodeHasSetTakesTheTypeThatTheSkinWants) {
    // The node sets its value as text before the skin declares a number of that name. The value
    // survives the declaration and becomes a number, so adding 4 gives 7, not "34" and not 1 + 4.
    TourState::open.panoDict["A"].Set("userdata_custom_level", "3");
    SkinPlaceholders::SetNodePlaceholders("A");
    Wear(Xml("e", "container", Action("click", "setvariablevalue", "level", "1", "4")),
         Variable("Level", "number", "1"));
    Fire("e");
    EXPECT_EQ(Value("level"), "7");
}

TEST_F(SkinLogicTest, ActionsRunInOrderForTheirSourceFilterAndVariable) {
    auto watching = [](Text name) { return fmt::format("<actionvariablename>{}</actionvariablename>", name); };
    Wear(Xml("e", "container",
             Say("viewerinit", "V") + Say("init", "I") + Say("nodechanged", "N") + Say("click", "1") +
                 Say("click", "2", "<filterexpression>" + IfOn("a") + "</filterexpression>") +
                 Action("click", "dance", "") + Say("click", "3") + Say("variablechanged", "a", watching("A")) +
                 Say("variablechanged", "b", watching("b"))),
         usual);
    Fire("e");
    Set("a", "true");
    Fire("e");
    // "init" runs before "viewerinit" although it is written after it. The first click gives 13,
    // as the filter holds back 2. Setting "a" adds only the action that watches it, and the second
    // click gives 123.
    EXPECT_EQ(Value("said"), "IVN13a123");
    // The unknown action does not stop those behind it, and it is told once although it was met in
    // two clicks.
    EXPECT_EQ(mistakes.size(), 1u);
}

TEST_F(SkinLogicTest, ItsAuthorHearsWhichElementHasAMisspeltRule) {
    Wear(Xml("e", "container",
             Action("clik", "gotonext", "") + Action("click", "setvariablevalue", "pannel", "0", "x") +
                 Logic("scale", "") + Logic("alpha", Then(If("*pannel", "equal", "x"), "1")) +
                 Logic("visible", Then(If("mousover", "equal", "1"), "1"))) +
             Xml("f", "container", "<cssstyles>vr-keybord: on; colour: red</cssstyles>"),
         Variable("panel", "text", ""));
    // Some of these are told when the skin is worn and others may wait until the actions run, so
    // the click comes before the messages are gathered.
    Fire("e");
    std::string all = Join(mistakes, "\n");
    for (auto* told :
         {"\"e\" has an action for \"clik\", which never happens: is \"click\" meant?",
          "An action of \"e\" sets \"pannel\", which is not declared: is \"panel\" meant?",
          "The element \"e\": logic sets \"scale\"", "The element \"e\": a condition tests \"pannel\"",
          "The element \"e\": a condition tests \"mousover\"", "\"f\" has a style that can't be used: \"vr-keybord"})
        EXPECT_NE(all.find(told), all.npos) << told << "\n" << all;
    // The count matters as much as the texts: it fails when a mistake is told twice or when
    // something correct is complained of.
    EXPECT_EQ(mistakes.size(), 6u) << all;
}

TEST_F(SkinLogicTest, ItsAuthorHearsOfLinksTypesAndNamesThatMeanNothingBeforeAnybodyClicks) {
    // "hall" is the only node, so links to it are fine while "yard", "yrad" and "attic" lead
    // nowhere. The tour must be complete before absent nodes can be told from those still to come.
    tour.AddNode("hall", {});
    NodeState::Complete();
    auto text = [](const char* words) { return fmt::format("<text>{}</text>", words); };
    // Correct entries stand among the wrong ones: a link with a placeholder can't be judged
    // beforehand, "made" counts as known because an action sets it, and APPNAME needs no
    // declaration. None of them may add to the seven messages.
    Wear(Xml("e", "container",
             Action("click", "gotonext", "", "{yard}") + Action("click", "gotonext", "", "{$(next)}") +
                 Action("click", "gotourl", "", "{hall}") + Action("click", "gotourl", "", "vrscript:goto(yrad)") +
                 Action("click", "gotourl", "", "other/pano.xml") +
                 Action("click", "setvariablevalue", "made", "0", "x")) +
             Xml("f", "txet", text("Hello")) +
             Xml("g", "text", text("{[secs]} of {[seconds]}, {[made]}, {[APPNAME]}")) +
             Xml("h", "text", text("$(*secnods)")) + Xml("i", "mark", "<nodeid>{attic}</nodeid>"),
         Variable("seconds", "number", "3"));
    world.Step();
    std::string all = Join(mistakes, "\n");
    for (auto* told : {"\"e\" has an action that leads to the node \"yard\"",
                       "\"e\": in a script, \"goto\" leads nowhere: the tour has no node \"yrad\"",
                       "\"e\" has a link to \"other/pano.xml\", which does nothing",
                       "\"f\" shows nothing, as there is no type \"txet\": is \"text\" meant?",
                       "\"g\" names \"{[secs]}\", and there is no such variable",
                       "\"h\" names \"{[secnods]}\", and there is no such variable: is \"seconds\" meant?",
                       "\"i\" has an action that leads to the node \"attic\""})
        EXPECT_NE(all.find(told), all.npos) << told << "\n" << all;
    EXPECT_EQ(mistakes.size(), 7u) << all;
}

TEST_F(SkinLogicTest, ItsAuthorHearsWhatItsScriptsNameThatStandsNowhere) {
    Record door;
    door.Set("id", "Door");
    // "door" is found as the hotspot "Door" since case is ignored, and the pattern, the
    // placeholder and the event's name give no message. "plato" is found though it lies inside
    // another call, so nested scripts are read too.
    door.Set("lumo_h_onclick", "hide(Drawer); show(door); checkVariable(n, =, 1, click('plato')); hide(do*); "
                               "play($(*film)); setTitle(Hello); kill(lumo_n_onstart); show(plate)");
    door.Set("lumo_h_onexit", "setVariable(drawr, =, 1); checkVariable(drawr, =, 1, show(door)); "
                              "checkVariable(drawar, =, 1, show(door)); checkVariable(vistied, =, 1, show(door)); "
                              "checkVariable(visitee, =, 1, show(door))");
    door.Set("title", "Dear $(*guest), {[drawr]} {[level]} {[n]} {[APPNAME]}");
    door.Set("description", "{[drawar]}");
    TourState::open.hotspotsDict["hall"] = {door};
    // Names set anywhere in the tour's text count as known: "level", "visited" and "visitee" come
    // from here. "guest" is only read, which does not make it exist, so the title is still
    // complained of.
    TourState::open.currentXmlString =
        "title='Dear guest, $(*guest)' setVariable(drawr, =, 1) variablename='level' setValue(visited, =, 1) "
        "&quot;savetovariable&quot;: &quot;visitee&quot;";
    Wear(Xml("plate", "container", Action("click", "gotourl", "", "vrscript:hide(pltae)")),
         Variable("n", "number", "1") + Variable("drawer", "number", "1"));
    // The hotspots are looked at on this event, so their records and the tour's text must be in
    // place before it.
    EventManager::onTourExtrasLoaded("hall", "");
    std::string atDoor = "Node \"hall\", hotspot \"Door\": ", inDoor = atDoor + "in the script lumo_h_on";
    // Compared as a whole, so the order counts: the element first, then title, description and
    // scripts. "Drawer" gets no suggestion, as the variable of that name is no element, while
    // "drawar" is told once for each place that uses it.
    EXPECT_EQ(Join(mistakes, "\n"),
              "The element \"plate\": in a script, \"hide\" finds no element \"pltae\": is \"plate\" meant?\n" +
                  atDoor + "its title names \"{[guest]}\", and there is no such variable\n" + atDoor +
                  "its description names \"{[drawar]}\", and there is no such variable: is \"drawer\" meant?\n" +
                  inDoor + "click, \"hide\" finds no element \"Drawer\"\n" + inDoor +
                  "click, \"click\" finds no element \"plato\": is \"plate\" meant?\n" + inDoor +
                  "exit, \"checkvariable\" asks for \"drawar\", which is not declared: is \"drawer\" meant?\n" +
                  inDoor +
                  "exit, \"checkvariable\" asks for \"vistied\", which is not declared: is \"visited\" meant?");
}

TEST_F(SkinLogicTest, ItsAuthorHearsWhichMarksLinkToWhatASkinDoesNotOpen) {
    StandIn("hall");
    auto add = [](const char* id, const char* mode, const char* url, const char* script = "") {
        // The reference is used only until the next call, since adding another record may move
        // those in the list.
        Record& mark = TourState::open.hotspotsDict["hall"].emplace_back();
        // The first entry is spelled out as a pair so that the bare braces after it take its type.
        for (auto [key, value] : {std::pair("id", id),
                                  {"skinid", "look"},
                                  {"type", "Normal"},
                                  {"x_mode", mode},
                                  {"url", url},
                                  {"lumo_h_onclick", script}})
            mark.Set(key, value);
    };
    add("museum", "tour", "../museum/pano.xml#n4");
    // This mark links to another tour as well, but its own script starts that tour, so it draws no
    // message.
    add("harbour", "tour", "../harbour/pano.xml", "wait(9); startTour(../harbour/pano.xml);");
    add("page", "url", "page.html");
    Wear(Xml("look", "hotspot", Action("click", "gotourl", "", "$(hu)") + Action("click", "gotonext", "", "$(hu)")));
    SkinGlobals::Build().StartRoutine(CreateSkinHotspots("hall", 0));
    world.Run(0.1);
    // "page" is never clicked, yet its skin id is told of. "museum" has two click actions that
    // both fail on its link, and still gives a single message.
    for (auto* id : {"museum", "harbour"}) SkinGlobals::PanoElementsDict[id]->elementActions->HandleActions("click");
    EXPECT_EQ(
        Join(mistakes, "\n"),
        "The hotspot \"museum\" does nothing: it links to another tour, \"../museum/pano.xml#n4\", and a skin's marks "
        "open none. Leave its link empty, and give it the property lumo_h_onclick with "
        "startTour(../museum/pano.xml);\n"
        "Hotspots with the skin id \"look\" do nothing where they link to web pages or files: a skin opens only the "
        "tour's own places");
}

TEST_F(SkinLogicTest, ActionsChangeTheElementsThatTheyName) {
    Wear(Xml("e", "container",
             Action("click", "setposition", "menu?", "10/$(*n)") + Action("click", "togglerotation", "$self", "45") +
                 Action("click", "setscale", "menu1", "2/x") + Action("click", "tooglevisible", "menu") +
                 Action("click", "hide", "absent") + Action("click", "settext", "menu", "$(*n) places") +
                 Action("click", "changealpha", "menu1", "0.5", "",
                        "<actiontransitiontime>67125272</actiontransitiontime>")) +
             Xml("menu", "text") + Xml("menu1", "container", "<x>100</x><y>50</y>"),
         usual);
    // Position counts from the authored place and not from the last one: 100 + 10 and 50 + 5 give
    // 110 and -55 after both clicks, with y pointing up. The toggles swap back in the second
    // round.
    for (bool first : {true, false}) {
        Fire("e");
        world.Step();
        EXPECT_EQ(Place("menu1"), glm::vec2(110, -55));
        EXPECT_EQ(Element("e").appearance.angle, first ? 45 : 0);
        EXPECT_EQ(Element("menu").appearance.visible, !first);
    }
    EXPECT_EQ(Place("menu"), glm::vec2(0, 0));
    EXPECT_EQ(Element("menu").Get<SkinElementText>()->text.text, "5 places");
    // The "x" in "2/x" is no number, so that half of the scale keeps its 1.
    EXPECT_EQ(glm::vec2(Element("menu1").appearance.scalex, Element("menu1").appearance.scaley), glm::vec2(2, 1));
    EXPECT_EQ(Element("menu1").canvasGroup->alpha, 0.5f);
}

TEST_F(SkinLogicTest, WhereIdsRepeatAnActionMeansTheNearestOfThem) {
    std::string button = Xml("button", "container",
                             Action("click", "setalpha", "mark", "0.5") + Action("click", "tooglevisible", "mark"));
    std::string pair = Xml("mark", "container") + button;
    // The two titles make two copies of the cell, so with "popup" and "copy" there are four marks
    // and four buttons. In "popup" the mark lies outside the button's own container, so the search
    // has to go outwards.
    Wear(Xml("list", "cloner",
             "<clonersource>table</clonersource><clonertitles>a|A</clonertitles><clonertitles>b|B</clonertitles>" +
                 Xml("cell", "container", pair)) +
         Xml("popup", "container", Xml("bar", "container", button) + Xml("mark", "container")) +
         Xml("copy", "container", pair) + Xml("apart", "container", Action("click", "setalpha", "mark", "0.25")));
    auto buttons = SkinGlobals::ElementsWithId("button"), marks = SkinGlobals::ElementsWithId("mark");
    ASSERT_EQ(marks.size(), 4u);
    for (size_t pressed = 0; pressed < 4; pressed++) {
        buttons[pressed]->elementActions->HandleActions("click");
        for (size_t at = 0; at < 4; at++) {
            // Each press may change just one mark. After the second press marks 0 and 1 are faded
            // and hidden, and 2 and 3 are as they were.
            EXPECT_EQ(marks[at]->appearance.alpha, at <= pressed ? 0.5f : 1) << pressed << at;
            EXPECT_EQ(marks[at]->appearance.visible, at > pressed) << pressed << at;
        }
    }
    // No mark is nearer to this element than the others, so its action reaches all four.
    Fire("apart");
    for (auto& mark : marks) EXPECT_EQ(mark->appearance.alpha, 0.25f);
}

TEST_F(SkinLogicTest, AllSoundIsMutedAndLogicKnows) {
    Wear(Xml("e", "container",
             Action("click", "togglemuted", "_all") +
                 Logic("alpha", Then(If("soundspermitted", "notequal", "1"), "0.5"))));
    // The first click mutes all and the logic answers with 0.5; the second brings the sound back
    // and with it the authored alpha.
    for (float alpha : {0.5f, 1.0f}) {
        Fire("e");
        world.Step();
        EXPECT_EQ(Element("e").appearance.alpha, alpha);
    }
}

TEST_F(SkinLogicTest, LinksLeadToNodesAndBack) {
    TourState::open.eyeNodePairs = {{"A"}, {"B"}, {"C"}};
    SkinPlaceholders::nodeOrder = {"A", "B", "C"};
    SkinLoadState::SetVisits({}, {"A", "B", "C"});
    // The viewer stands in the last node of the order, so the link to the next one wraps round to
    // "A".
    SkinPlaceholders::SetNodePlaceholders("C");
    Wear(Xml("e", "container",
             Action("click", "gotonext", "", "{$(next)}", "$(fwd)") +
                 Action("click", "gotourl", "", "{C}", "$(*n)/10/70") +
                 Action("click", "gotourl", "", "https://example.org/") + Action("click", "gotonext", "", "{D}") +
                 Action("click", "gotonext", "", "$(goback)") + Action("click", "gotonext", "", "$(goback)")),
         usual);
    Fire("e");
    // The view "$(fwd)" is handed on as written, while "$(*n)/10/70" is resolved and its first
    // part, 5, arrives. Of the two steps back in one click only one is taken, to "B", which leaves
    // "A" as the sole earlier visit.
    EXPECT_EQ(opened, "A>$(fwd) C>5 B> ");
    EXPECT_EQ(SkinLoadState::nodesVisitOrder, std::vector<std::string>{"A"});
    EXPECT_EQ(mistakes.size(), 2u) << "the link to the web, and the unknown node";
}

TEST_F(SkinLogicTest, ASecondPressGoesBackFromThePlaceThatIsStillOnItsWay) {
    TourState::open.eyeNodePairs = {{"A"}, {"B"}, {"C"}, {"D"}};
    Wear(Xml("e", "container", Action("click", "gotonext", "", "$(goback)")));
    StandIn("D");
    // "C" is asked for while "D" is still shown. Going back must count from "C", so it leads to
    // "B", and "D" must not be put among the visits.
    NodeState::AskFor("C");
    SkinLoadState::SetVisits({}, {"A", "B"});
    Fire("e");
    EXPECT_EQ(opened, "B> ");
    EXPECT_EQ(SkinLoadState::nodesVisitOrder, std::vector<std::string>{"A"});
}

TEST_F(SkinLogicTest, TheAuthorsScriptsRunAndTypedTextStaysText) {
    Wear(
        Xml("e", "container",
            Action("click", "gotourl", "",
                   "try { VRScript-onclick: setVariable(said,+,'1$(*typed)') } catch (e) {} void (0);") +
                Action("click", "gotourl", "", R"(javascript:"";lumo.RunScript('setVariable(said,+,\'2\')', me.hid))") +
                Action("click", "gotourl", "", "javascript:lumo.hide(other)") +
                Action("click", "gotourl", "", "$(*link)") +
                Action("click", "setvariablevalue", "vrscript", "0", "setVariable(said,+,'3$(*typed)')")) +
            Xml("other", "container"),
        usual + Variable("typed", "text", "") + Variable("link", "text", ""));
    // The quote and bracket would end the script's own text if they were pasted in before it is
    // read. They arrive in "said" as plain characters, and no exit follows.
    Set("typed", Seal("'); exit(); //"));
    // A link that consists wholly of such a value is not run as a script, nor does it open a
    // place.
    Set("link", Seal("javascript:lumo.exit()"));
    Fire("e");
    // Three scripts append in turn: one wrapped in try, one with escaped quotes inside RunScript,
    // and one given as the value of "vrscript". The typed text follows the 1 and the 3.
    EXPECT_EQ(Value("said"), "1'); exit(); //23'); exit(); //");
    EXPECT_FALSE(Element("other").appearance.visible);
    EXPECT_EQ(opened, "");
}

TEST_F(SkinLogicTest, WhoTheViewerIsDecidesNothingWithoutConsent) {
    Wear(Xml("e", "container", Action("click", "gotourl", "", "{$(*copy)}")),
         Variable("copy", "text", "") + Variable("guess", "text", "Ada"));
    preferences.userName.SetForThisRun("Ada");
    // A node with the viewer's name lets a link give the name away, just as a condition could.
    TourState::open.eyeNodePairs = {{"Ada"}};
    for (bool consent : {false, true}) {
        preferences.consentDataStorage.SetForThisRun(consent);
        // Copied anew in each round, after the consent has changed. The copy must be held back
        // like the name itself, even when it is the value that "guess" is compared with.
        Set("copy", "$(*lumo_user_name)");
        for (auto& condition : {If("*lumo_user_name", "startwith", "A"), If("$(*lumo_user_name)", "contains", "Ada"),
                                If("*copy", "equal", "Ada"), If("*guess", "equal", "$(*copy)")}) {
            pugi::xml_document expression;
            expression.load_string(condition.c_str());
            EXPECT_EQ(ElementExpression(expression).Holds(&Element("e")), consent) << condition;
        }
        Fire("e");
        EXPECT_EQ(opened, consent ? "Ada> " : "");
    }
}

TEST_F(SkinLogicTest, AHotspotIsShownOnceWhenAllThatItNeedsWereOpened) {
    Wear(Xml("e", "container", Action("click", "gotourl", "", "javascript:// check\nalert(1);\nShowHotspots();")),
         Variable("check_id", "text", "hs1") + Variable("check_show", "text", "a c") +
             Variable("hotspots_opened", "text", "a cc") + Variable("hotspots_shown", "text", "hs10"));
    Fire("e");
    EXPECT_FALSE(SkinVariables::HasVariable("check_show_success"));
    Set("hotspots_opened", "a b c");
    Fire("e"), Fire("e");
    // The second of the two clicks adds nothing, so "hs1" is there once. The "hs10" that was there
    // from the start does not pass for it.
    EXPECT_EQ(Value("check_show_success") + " " + Value("hotspots_shown"), "true hs10 hs1");
}

TEST_F(SkinLogicTest, AFilmIsCommandedAndMirrored) {
    auto& film = Object::Create("film").Add<Film>();
    // Gives the object the id "intro", by which the actions and lumo_media_target find it although
    // it is no element of the skin.
    VRScript::SetElementId(film.GetObject(), "", "Video", "intro");
    Wear(Xml("e", "container",
             Action("click", "playpausesound", "intro", "3") + Action("click", "mute", "intro") +
                 Action("click", "stopsound", "absent")));
    auto mirrored = [] {
        return SkinPlaceholders::FormatWithPlaceholders(
            "$(*lumo_media_target_state) $(*lumo_media_target_time) $(*lumo_media_target_duration)");
    };
    Set("lumo_media_target", "intro");
    EXPECT_EQ(mirrored(), "paused 01:01 100:00");
    Fire("e");
    world.Step();
    EXPECT_EQ(mirrored(), "playing 01:01 100:00");
    EXPECT_EQ(film.count, 3);
    EXPECT_TRUE(film.muted);
    // The mirror must let go of a film that no longer exists: one frame later it tells "none" and
    // zeros.
    film.GetObject().Destroy();
    world.Step();
    EXPECT_EQ(mirrored(), "none 00:00 00:00");
    // Stopping a sound that is absent is no mistake of the author's.
    EXPECT_TRUE(mistakes.empty());
}

TEST_F(SkinLogicTest, ACompassAndTheWrittenPanFollowNorth) {
    Wear(Xml("e", "container",
             "<modifier><type>rotate</type><source>pannorth</source><factor>2</factor><offset>5</offset></modifier>"));
    NodeState::SetNorth(30);
    Camera::Main()->GetObject().SetRotation(Euler(0, 10, 0));
    world.Step();
    // North at 30 and a camera turned to 10 differ by 20, and 20 * 2 + 5 = 45. The written pan
    // tells the same 20 without factor and offset.
    EXPECT_NEAR(Element("e").appearance.angle, 45, 0.01);
    EXPECT_EQ(SkinPlaceholders::FormatWithPlaceholders("$(an)"), "20.0");
}

TEST_F(SkinLogicTest, InSpaceATipFollowsThePointerAndStaysWhereItIsPointedAt) {
    auto follows = [](Text type, Text source, int offset) {
        return fmt::format(
            "<modifier><type>{}</type><source>{}</source><factor>1</factor><offset>{}</offset></modifier>", type,
            source, offset);
    };
    Use(Way::Laser);
    Wear(Xml("tip", "rectangle",
             "<width>600</width><height>600</height><anchor>4</anchor><backgroundenabled>1</backgroundenabled>"
             "<cssstyles>vr-canvas-mode: dynamic</cssstyles>" +
                 follows("movex", "mousex", 0) + follows("movey", "mousey", 8)));
    auto& tip = *Element("tip").posTransform;
    auto distance = [&] { return glm::distance(rig.head->Position(), tip.GetObject().Position()); };
    script->next.controllers.right->aim->rotation = Euler(0, 30, 0);
    world.Run(0.1);
    // Measured once the tip has followed the pointer. From then on the pointer rests on the tip
    // itself, and taking that as a new target would draw it nearer or push it away frame by frame.
    float before = distance();
    EXPECT_NEAR(EulerAngles(tip.GetObject().Rotation()).y, ControllerHandler::controllerPan, 1);
    world.Run(2);
    EXPECT_NEAR(distance(), before, 0.01f);

    // On a screen the element has its authored size.
    XRManager::The().StopXR();
    world.Run(2);
    auto corners = tip.WorldCorners();
    EXPECT_NEAR(corners[2].x - corners[0].x, 600, 0.1);
}

TEST_F(SkinLogicTest, ClicksThatLeadToEachOtherEnd) {
    std::string clicks;
    // Each click would set off ten more, so limiting the depth alone is not enough: five levels
    // already make 100,000 clicks. The total has to be bounded.
    for (int i = 0; i < 10; i++) clicks += Action("click", "triggerclick", "_self");
    Wear(Xml("e", "container", clicks));
    Fire("e");
    EXPECT_TRUE(world.Logged("A circular action loop"));
}

TEST_F(SkinLogicTest, LogicThatTurnsItselfOverEnds) {
    // While "flip" is false the condition holds and makes it true; then the condition fails and
    // the declared false returns. Each change wakes the logic again, so without a limit setting
    // "a" would never come back.
    Wear(Xml("e", "container"),
         usual + Variable("flip", "boolean", "false",
                          Logic("variable", Then(IfOn("a") + If("*flip", "equal", "false"), "true"))));
    Set("a", "true");
    EXPECT_TRUE(world.Logged("A circular action loop"));
}

} // namespace
} // namespace lumora
