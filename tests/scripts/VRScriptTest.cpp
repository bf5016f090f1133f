/*
 * Runs scripts through VRScript and compares what reaches the elements, the navigator, the
 * variables and the log. The fixture builds two hotspots and a film as Things, which write each
 * command down as text, and is itself the Navigator that notes jumps. Commands before the first
 * wait run within the call to Run; what comes after a wait, and jumps to nodes or tours, needs
 * device.Step or device.Run to let time go on. Variables, tour state and events are shared by the
 * whole program, so the constructor resets the skin, the tour and the translations before each
 * test.
 */
#include "scripts/VRScript.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Files.h"
#include "engine/base/Pattern.h"
#include "engine/ui/Canvas.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/Dialogs.h"
#include "scripts/LUMOCommands.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/Navigator.h"
#include "state/tour/TourState.h"
#include "support/FreshDevice.h"
#include "support/TestPaths.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

/// An object of a node that writes down the commands that it gets.
class Thing : public Component, public ScriptTarget {
public:
    bool Click() override { return Tell("click"); }
    // Titles arrive sealed, so they are opened here to be compared with plain text.
    bool SetTitle(std::string_view title) override { return Tell("title " + Unseal(title)); }
    std::string ClickScript() const override { return clickScript; }
    bool Play(const PlayRequest& request) override {
        // An empty address still leaves its two blanks, so a plain play(film) is noted as "play -2
        // false -1".
        return Tell(fmt::format("play {} {} {} {}", request.count, request.address, request.keepTime, request.start));
    }
    bool Pause() override { return Tell("pause"); }
    bool SetVolume(float volume) override { return Tell(fmt::format("volume {}", volume)); }
    bool SeekBy(double seconds) override { return Tell(fmt::format("seek {}", seconds)); }

    // Adds to what was told before, so a test that looks only at later commands has to clear the
    // text first.
    bool Tell(std::string what) {
        told += what + "; ";
        return true;
    }
    std::string told, clickScript;
};

} // namespace

class VRScriptTest : public testing::Test, public Navigator {
protected:
    VRScriptTest() {
        SkinLoadState::ResetSkin();
        Preferences::Init();
        Object::Create("Scripts").Add<VRScript>();
        // From here on the fixture receives the jumps, which its overrides below collect in
        // "opened".
        PlugIn();
        // Only b has a skin id as well, so that a test can reach it by "menu1" instead of its own
        // id.
        a = &Make("a", "Hotspot"), b = &Make("b", "Hotspot", "menu1"), film = &Make("film", "Video");
        TourState::Reset();
        ProjectTranslation::ResetTranslations();
        listening = EventManager::onAuthorError.Add([this](const std::string& text) { authorErrors += text + "\n"; });
    }
    Thing& Make(const std::string& id, const std::string& type, const std::string& skinId = "") {
        Object& object = Object::Create("thing " + id);
        // Hiding is judged by this child alone: Seen reads whether "Visual" is active, not the
        // object itself.
        Object::Create("Visual", object);
        VRScript::SetElementId(object, id, type, skinId);
        return object.Add<Thing>();
    }
    void Run(std::string_view script, Thing* owner = nullptr, float interval = 0, std::string_view source = "") {
        // Without an owner the script runs for no element, and the source, if given, names it in
        // messages and for kill.
        auto* element = owner ? owner->Get<ElementControl>() : nullptr;
        VRScript::ExecuteCommands(element, script, interval, source);
    }
    static bool Seen(Thing* thing) { return thing->GetObject().Child("Visual")->Active(); }
    static std::string Value(std::string_view name) { return SkinVariables::GetValue(name); }

    void OpenPanorama(std::string_view node, std::string_view target, bool) override {
        opened += fmt::format("{}>{} ", node, target);
    }
    void StartTour(const Address& tour, TourType, bool, std::string_view) override { opened += tour.Text(); }
    void ShowMenu(bool) override { opened += "menu "; }

    // Declared first, so it is built before the other members and destroyed after them.
    FreshDevice device;
    Thing *a = nullptr, *b = nullptr, *film = nullptr;
    std::string opened, authorErrors;
    // Declared last, so it is destroyed before authorErrors, the string that its listener writes
    // to.
    Subscription listening;
};

TEST_F(VRScriptTest, WhatAViewerTypedIsNeverACommand) {
    // Put into '$(*typed)' as plain text, this would close the quote and bracket, leave the tour
    // and click a. Sealed, it has to stay one value through all the commands below.
    const std::string typed = "x'); exit(); click('a";
    SkinVariables::CreateVariable("typed", "text", Seal(typed));
    Run(SkinPlaceholders::FormatSealed("setVariable(copy,=,'$(*typed)'); setTitle(b,'$(*typed)');\n"
                                       "checkVariable(copy,=,'$(*typed)',click(film))"));
    // Setting the variable "vrscript" runs its value as a script, which gives b the title a second
    // time. Here the value passes through "copy", so the copy must be as harmless as the original.
    SkinVariables::SetVariableValue("vrscript", VariableOperation::Set, "setTitle(b,'$(*copy)')");
    EXPECT_EQ(Value("copy"), typed);
    EXPECT_EQ(b->told, fmt::format("title {0}; title {0}; ", typed));
    EXPECT_EQ(film->told, "click; ");
    EXPECT_EQ(a->told + opened, "");

    std::string given;
    // The command keeps what it gets unopened, to show that a new command receives the sealed
    // form.
    LUMOCommands::Add("newCommand", [&](ElementControl*, auto& parameters) { given = parameters[0]; });
    Run(SkinPlaceholders::FormatSealed("newCommand($(*typed))"));
    EXPECT_EQ(given, Seal(typed)) << "a command gets it opened only if it says so";
}

TEST_F(VRScriptTest, WhoTheViewerIsDecidesNothingWithoutConsent) {
    preferences.userName.SetForThisRun("7");
    SkinVariables::CreateVariable("number", "number", "0");
    SkinVariables::CreateVariable("copy", "text", "");
    // The same scripts run without and with consent. Without it the name 7 may neither decide a
    // comparison nor become part of an id or a node's name.
    for (bool consent : {false, true}) {
        preferences.consentDataStorage.SetForThisRun(consent);
        for (std::string script :
             {"checkVariable(lumo_user_name, contains, 7, click(film))",
              "setVariable(copy, =, '$(*lumo_user_name)'); checkVariable(copy, =, 7, click(film))",
              "setVariable(copy, =, 7); checkVariable(copy, =, $(*lumo_user_name), click(film))",
              "setVariable(number, =, $(*lumo_user_name)); checkVariable(number, =, 7, click(film))",
              "click(film$(*lumo_user_name))", "lumo.goto(hall$(*lumo_user_name))"}) {
            film->told = opened = "";
            Run(script);
            // Each script runs twice, with its placeholders as written and already filled in,
            // since both ways have to respect the consent.
            Run(SkinPlaceholders::FormatSealed(script));
            // A jump is carried out only at the end of the step, so "opened" would still be empty
            // without this.
            device.Step();
            // What proves that the name was used differs by script. With it,
            // click(film$(*lumo_user_name)) looks for "film7", which does not exist, so the film
            // is told nothing; without it the film itself is clicked. The comparisons give two
            // clicks, one for each run.
            bool found = script.starts_with("click")  ? film->told.empty()
                         : script.starts_with("lumo") ? opened.ends_with("hall7> ")
                                                      : film->told == "click; click; ";
            EXPECT_EQ(found, consent) << script << film->told << opened;
        }
        SkinVariables::SetVariableValue("copy", VariableOperation::Set, "I am $(*lumo_user_name)");
        // Readers see the name even without consent, but then between the Unicode marks U+2068 and
        // U+2069, which isolate its writing direction. It keeps them through the copy in another
        // variable.
        EXPECT_EQ(SkinPlaceholders::ForReaders("$(*copy)"), consent ? "I am 7" : "I am \u20687\u2069");
    }
}

TEST_F(VRScriptTest, AComparisonWithAVariableTakesItsValueHoweverTheScriptStarts) {
    // Both variables hold 5, so the film is clicked if $(*g) is replaced by its value and b if it
    // is not.
    a->clickScript = "checkVariable(n, =, $(*g), click(film), click(b))";
    for (auto* name : {"n", "g"}) SkinVariables::CreateVariable(name, "number", "5");
    Run(a->clickScript, a);
    Run(SkinPlaceholders::FormatSealed(a->clickScript), a);
    // A repetition runs a's click script once at once, which is the third click; the next would
    // come after 60 seconds.
    Run("startRepeat(a, 60)");
    EXPECT_EQ(film->told, "click; click; click; ");
    EXPECT_EQ(b->told, "");
}

TEST_F(VRScriptTest, CommandsReachTheElementsThatTheyName) {
    // Ids match in any case, "?" stands for one letter of b's skin id "menu1", and "*" reaches all
    // elements. The two characters \n in a title become a line break.
    Run("hide(A); hide('menu?'); settitle(*, 'Two\\nlines')");
    EXPECT_FALSE(Seen(a));
    EXPECT_FALSE(Seen(b));
    EXPECT_TRUE(Seen(film));
    EXPECT_EQ(film->told, "title Two\nlines; ");
    // With empty brackets a command is meant for the owner of the script, here a.
    Run("show(); click(); toggleshow(film)", a);
    EXPECT_TRUE(Seen(a));
    EXPECT_FALSE(Seen(film));
    EXPECT_EQ(a->told, "title Two\nlines; click; ");

    EXPECT_EQ(authorErrors, "");
    Run("hide(nobody)");
    EXPECT_EQ(authorErrors, "[VRScript] No elements found for: nobody\n");
    authorErrors.clear();
    // The message names the owner, or the source if there is no owner, so that an author can find
    // the script.
    Run("hide(nobody)", a);
    Run("kill(nobody)", nullptr, 0, "lumo_n_onstart");
    EXPECT_EQ(authorErrors, "[VRScript] [a] No elements found for: nobody\n"
                            "[VRScript] [lumo_n_onstart] No elements found for: nobody\n");
    Run("hide(vrscript_global)");
    EXPECT_TRUE(device.Logged("can't be hidden"));
    // An unknown command is logged and skipped; the commands around it still reach b.
    Run("show(b); sohw(a); click(b)");
    EXPECT_TRUE(device.Logged("Unknown command: sohw"));
    EXPECT_EQ(b->told, "title Two\nlines; click; ");
}

/// Authors of tours look for commands only in this list.
TEST_F(VRScriptTest, EachCommandStandsInTheListForAuthors) {
    Path project = Path(TestPaths::data).parent_path().parent_path();
    std::string list = LowerAscii(ReadFile(project / "docs/scripts.md").value());
    std::string source = ReadFile(project / "src/scripts/LUMOCommands.cpp").value();
    int found = 0;
    // Takes every quoted word of letters and dots in the source as a possible command name. Those
    // that are no commands are sorted out by executing them and looking for the log's complaint.
    for (auto& word : Pattern(R"re("([a-zA-Z.]+)")re").FindAll(source)) {
        std::string name = LowerAscii(word[1]);
        LUMOCommands::Execute(nullptr, name, {});
        if (device.Logged("Unknown command: " + name)) continue;
        found++;
        EXPECT_TRUE(Pattern("`" + name + "[(`]").Matches(list)) << word[1];
    }
    // Without this the test would also pass if the pattern found no names at all.
    EXPECT_GT(found, 60);
}

TEST_F(VRScriptTest, MediaCommandsReachFilmsAndSoundsOnly) {
    Run("play(film); play(film, 3, x.mp4, 12.5); play(film, abc,, TRUE); seek(film, -5); setvolume(film, 0.5); "
        "play(a)");
    // Missing values arrive as -2 for the count and -1 for the start, and a count that is no
    // number as 0. The volume is squared: 0.5 becomes 0.25. The hotspot a is passed over although
    // its Thing could play.
    EXPECT_EQ(film->told, "play -2  false -1; play 3 x.mp4 false 12.5; play 0  true -1; seek -5; volume 0.25; ");
    EXPECT_EQ(a->told, "");
}

TEST_F(VRScriptTest, VariablesAreMadeChangedAndTested) {
    // The quotes make t a text and n stays a number. So n becomes 5 * 2 = 10, and adding it to t
    // below appends it: "5" and "10" give "510".
    Run("setvariable(n, =, 5); setvariable(t, =, '5'); setvariable(yes, =, TRUE); setvariable(n, *, 2);"
        "setvariable(empty, =, '');"
        "setvariable(yes, !, 0)");
    Run("setvariable(t, +, $(*n))");
    EXPECT_EQ(Value("n") + Value("t") + Value("yes"), "10"
                                                      "510"
                                                      "False");
    // The value of a live variable comes from the function at the time it is asked for.
    SkinVariables::SetLive("lumo_quiz_passed", [] { return "True"; });

    struct Case {
        const char* condition;
        bool holds;
    };
    for (auto& [condition, holds] : {Case{"n, >=, 10", true},
                                     {"n, <, t", false},
                                     {"n, =, n", true},
                                     {"t, CONTAINS, 51", true},
                                     {"t, !=, '510'", false},
                                     {"t, =, ''", false},
                                     {"empty, =, ''", true},
                                     {"yes, =, 1", false},
                                     {"yes, !=, true", true},
                                     {"lumo_quiz_passed, =, true", true},
                                     {"nothing, =, 0", false}}) {
        a->told.clear();
        // Both branches set a title, so a condition that ran neither would be noticed too.
        Run(fmt::format("checkvariable({}, settitle(a, yes), settitle(a, no))", condition));
        EXPECT_EQ(a->told, holds ? "title yes; " : "title no; ") << condition;
    }
    // Takes the function away again, as variables outlive this test.
    SkinVariables::SetLive("lumo_quiz_passed", {});

    a->told.clear();
    // A branch in quotes may hold several commands.
    Run("checkvariable(n, =, n, 'settitle(a, one); settitle(a, two)')");
    EXPECT_EQ(a->told, "title one; title two; ");

    a->told.clear();
    // A comparison that the variable's type does not allow runs neither branch, so a is not
    // clicked. The unknown operator is logged but n still becomes 7, and the call with two
    // parameters leaves it so.
    Run("checkvariable(n, contains, 1, click(a), click(a));\n setvariable(n, ^, 7); setvariable(n, 1)");
    EXPECT_TRUE(device.Logged("Comparison not allowed for number variable n: contains"));
    EXPECT_TRUE(device.Logged("Operator not allowed: ^"));
    EXPECT_TRUE(device.Logged("setVariable requires 3 parameters"));
    EXPECT_EQ(a->told + Value("n"), "7");
}

TEST_F(VRScriptTest, ValuesThatACommandCantUseAreFoundBeforeItRuns) {
    // Naming the key is enough to create the node, which the checks of goto then know. The node
    // order and the language serve the same purpose.
    TourState::open.panoDict["library"];
    SkinPlaceholders::nodeOrder = {"library"};
    ProjectTranslation::tourLanguages["de-DE"] = "Deutsch";
    for (auto [script, mistake] : {std::pair("wait(1,5)", "1.5"),
                                   {"wait('2')", "needs a number, and not \"'2'\""},
                                   {"goto()", "needs a value"},
                                   {"goto(hall)", "no node \"hall\""},
                                   {"goto(libary)", ": is \"library\" meant?"},
                                   {"goto(hall, $fwd)", "no node \"hall\""},
                                   {"startTour(../alpha/)", "needs a tour's XML file"},
                                   {"setLanguage(francais)", "no language \"francais\""},
                                   {"setVolume(Sea, laut)", "not \"laut\""},
                                   {"lumo.show(a, b)", "takes 1 value, and not 2"},
                                   {"checkVariable(n, =, 1, wait(x))", "not \"x\""},
                                   {"checkVariable(n, =>, 1, show(a))", "does not know \"=>\", only = !="},
                                   {"setVariable(n, ++, 1)", "does not know \"++\""},
                                   {"show(a); wait(2; hide(b); setTitle(a, b)", "\"wait\" has an open end"},
                                   {"runScript('show(a); sohw(b)')", "sohw"}}) {
        auto found = LUMOCommands::FindMistakes(script);
        // Exactly one message is expected, so a mistake must not cause others: for the open
        // bracket of "wait(2;" the commands behind it are not reported as well.
        ASSERT_EQ(found.size(), 1u) << script;
        EXPECT_NE(found[0].find(mistake), std::string::npos) << found[0];
    }
    // Values from placeholders can't be judged before the script runs, so they must not be
    // reported.
    for (auto* script :
         {"wait(1.5); wait(\"2\"); goto({library}, 10/2); goto(library, $fwd); goto($(*next)); goto($next, $fwd); "
          "setLanguage(de); setLanguage(deutsch)",
          "setVolume(Sea, $(*volume)); seek(Sea, -3); play(); play(_videopanorama, 1, b.mp4, true)",
          "setTitle(a, 'Hello, you'); checkVariable(n, =, 1, show(a), hide(a)); attentionOff(now)"})
        EXPECT_EQ(Join(LUMOCommands::FindMistakes(script), "\n"), "");
}

TEST_F(VRScriptTest, ScriptsWaitRepeatAndEndWithTheirOwner) {
    // Only wait(2) holds the script up. The quoted '2' is no number for wait, so the third click
    // follows the second in the same step.
    Run("click(a); wait(2); click(a); wait('2'); click(a)", b);
    EXPECT_EQ(a->told, "click; ");
    device.Run(1.9);
    EXPECT_EQ(a->told, "click; ");
    device.Run(0.2);
    EXPECT_EQ(a->told, "click; click; click; ");

    a->told.clear();
    b->clickScript = "click(a)";
    Run("startrepeat(b, 0.2)");
    device.Run(2.5); // at once, then every second, which is the shortest interval
    EXPECT_EQ(a->told, "click; click; click; ");
    Run("stoprepeat(b)");
    device.Run(3);
    EXPECT_EQ(a->told, "click; click; click; ");
    // The repetition can be started again.
    Run("startrepeat(b, 1)");
    // One click at once and one after a second make five in all.
    device.Run(1.5);
    EXPECT_EQ(a->told, "click; click; click; click; click; ");
    // The repetition belongs to b, so it has to end with it although the clicked element a still
    // exists.
    b->GetObject().Destroy();
    device.Run(3);
    EXPECT_EQ(a->told, "click; click; click; click; click; ");
}

TEST_F(VRScriptTest, KillEndsScriptsByTheirOwner) {
    Run("wait(1); click(a)", a);
    Run("wait(1); click(a)", b);
    Run("wait(1); click(a)", nullptr, 0, "lumo_n_onstart");
    Run("wait(1); click(film)");
    // Ends the second script by its owner and the third by its source, in any case of letters. The
    // scripts of a and of no owner go on and give one click each.
    Run("kill(b); kill('LUMO_N_ONSTART')");
    device.Run(2);
    EXPECT_EQ(a->told, "click; ");
    EXPECT_EQ(film->told, "click; ");

    // A script that kills itself still continues to its next wait.
    Run("wait(1); kill(); click(b); wait(1); click(b)", a);
    device.Run(3);
    // The click right after kill() still happens; the one behind the next wait does not.
    EXPECT_EQ(b->told, "click; ");
}

TEST_F(VRScriptTest, ANodesStartScriptsEndWithItAndAllWithTheTour) {
    Run("wait(1); click(a)", nullptr, 0, "lumo_n_onstart");
    SkinVariables::SetVariableValue("vrscript", VariableOperation::Set, "wait(1); click(b)");
    // Ends only the script that was started as lumo_n_onstart. The other one, started through the
    // variable, survives the change of node and clicks b.
    EventManager::onResetPanorama();
    device.Run(2);
    EXPECT_EQ(a->told + b->told, "click; ");

    Run("wait(1); click(b)");
    EventManager::onResetTour();
    device.Run(2);
    EXPECT_EQ(b->told, "click; ");
    // The controls of a, b and the film have left the list with the tour.
    EXPECT_EQ(VRScript::elementControls.size(), 1u);
}

TEST_F(VRScriptTest, JumpsWaitForTheEndOfTheStep) {
    Run("goto('hall', #fwd); goto({yard}, 90); cmd:exit; starttour(tours/a.xml); starttour(tours/a.XML)");
    // The menu opens at once although cmd:exit stands third, because the jumps before it are held
    // back until the step ends.
    EXPECT_EQ(opened, "menu ");
    device.Step();
    // The jumps keep their order. "#fwd" arrives as "$fwd", the braces around yard are dropped,
    // and the tour's path becomes a storage address.
    EXPECT_EQ(opened, "menu hall>$fwd yard>90 storage://tours/a.xml");
    EXPECT_TRUE(device.Logged("StartTour not used with xml file: tours/a.XML"));
}

TEST_F(VRScriptTest, ScriptsThatNeverEndAreStoppedAndSaySo) {
    struct Case {
        const char *script, *message;
    };
    std::string script;
    // Runs the current text of "script" again for the same caller, so a script that holds
    // "again()" starts itself.
    LUMOCommands::Add("again", [&](ElementControl* caller, const auto&) { VRScript::ExecuteCommands(caller, script); });
    // The first two call themselves directly and go ever deeper. The third returns at each wait
    // but starts two more every time, so there the number of running scripts is what grows.
    for (auto& [text, message] : {Case{"again()", "starts itself again and again"},
                                  {"again(); again()", "starts itself again and again"},
                                  {"wait(0.01); again(); again()", "Too many scripts run at the same time"}}) {
        EventManager::onResetPanorama();
        script = text;
        Run(script, a);
        device.Run(1);
        EXPECT_TRUE(device.Logged(message)) << script;
    }
    script.clear();
    // These commands neither wait nor start scripts; their mere number in one step has to be
    // refused.
    for (int i = 0; i < 15'000; i++) script += "mute;";
    Run(script, a);
    EXPECT_TRUE(device.Logged("does too much at once"));
    // About a million separators hold no command at all, so this is refused for its length alone.
    Run(std::string(1 << 20, ';'));
    EXPECT_TRUE(device.Logged("too long"));
    // Nothing is left of the refused scripts, and others run.
    Run("click(a)", a);
    EXPECT_EQ(a->told, "click; ");
}

TEST_F(VRScriptTest, AMistakeThatRepeatsIsShownOnceInANode) {
    struct : Dialogs {
        int shown = 0;
        void ShowError(std::string_view, std::string_view, float, std::function<void()>, std::function<void()>,
                       std::string_view) override {
            shown++;
        }
    } dialogs;
    dialogs.PlugIn();
    // The interval of 1 repeats the faulty script every second, so several mistakes fall into the
    // five seconds but only one dialog may appear.
    Run("sohw(a)", a, 1);
    device.Run(5);
    EXPECT_EQ(dialogs.shown, 1);
    // A new node allows the message once more. The repetition itself goes on, as it is not a
    // node's start script.
    EventManager::onResetPanorama();
    device.Run(5);
    EXPECT_EQ(dialogs.shown, 2);
}

TEST_F(VRScriptTest, FoldersAboveAddCommandsThatMayWait) {
    bool closed = false;
    // What the command returns holds the script up: the click behind it has to wait until the
    // condition is true. The name is found in any case and also with "lumo." before it.
    LUMOCommands::Add("showSomething", [&](ElementControl*, const auto&) { return Until([&] { return closed; }); });
    Run("lumo.showsomething(x); click(a)");
    device.Run(1);
    EXPECT_EQ(a->told, "");
    closed = true;
    device.Step();
    EXPECT_EQ(a->told, "click; ");

    // Run in this way, a script has no wait, which is logged as unknown, while the title still
    // arrives, without the blanks around it.
    LUMOCommands::ExecuteFromString(b->Get<ElementControl>(), "lumo.wait(1); lumo.settitle( x )");
    EXPECT_TRUE(device.Logged("Unknown command: lumo.wait"));
    EXPECT_EQ(b->told, "title x; ");
}

TEST_F(VRScriptTest, AnElementTellsWhetherItIsHidden) {
    auto* element = a->Get<ElementControl>();
    element->SetState(R"({"hidden":true})");
    EXPECT_FALSE(Seen(a));
    EXPECT_EQ(element->GetState(), R"({"hidden":true})");
    // State that can't be read is logged and changes nothing: a is still hidden when RestoreShow
    // ends the override below.
    element->SetState("{");
    EXPECT_TRUE(device.Logged("Exception error"));
    element->OverrideShow();
    EXPECT_TRUE(Seen(a));
    element->RestoreShow();
    EXPECT_FALSE(Seen(a));

    // Images fade through the alpha of a CanvasGroup, which has to be on the "Visual" child.
    auto& group = a->GetObject().Child("Visual")->Add<Canvas>().GetObject().Add<CanvasGroup>();
    Run("showimage(a)");
    // After half a second the fade must be under way, neither at its start nor finished.
    device.Run(0.5);
    EXPECT_GT(group.alpha, 0.1f);
    EXPECT_LT(group.alpha, 0.9f);
    Run("hideimage(a, 0)");
    EXPECT_EQ(group.alpha, 0);
    // show has to bring back the alpha too, or an element faded out by hideimage would be active
    // but invisible.
    Run("show(a)");
    EXPECT_EQ(group.alpha, 1);
}

TEST_F(VRScriptTest, ToggleShowChangesWhatIsSeen) {
    auto& group = a->GetObject().Child("Visual")->Add<Canvas>().GetObject().Add<CanvasGroup>();
    // An element counts as seen only if it is both active and opaque, since hide changes the one
    // and hideimage the other.
    auto seen = [&] { return Seen(a) && group.alpha == 1; };
    for (auto* script : {"show(a)", "hide(a)", "hideimage(a, 0)", "hide(a); showimage(a, 0)"}) {
        Run(script);
        bool before = seen();
        Run("toggleshow(a)");
        EXPECT_NE(seen(), before) << script;
    }
    Run("hide(a)");
    // Shows the element without a script command. The toggle must go by what is on the screen and
    // hide it, not by the last command, which was hide.
    a->GetObject().Child("Visual")->SetActive(true); // as a skin does
    Run("toggleshow(a)");
    EXPECT_FALSE(seen());
}

} // namespace lumora
