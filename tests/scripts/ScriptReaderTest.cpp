/*
 * Checks how ReadScript cuts a script into commands with a name and parameters. Each script is
 * read and written back as one line of text by Read, so that a table can set scripts beside their
 * expected commands. The hard cases are quotes, apostrophes, nested brackets and comments, where a
 * comma or semicolon may or may not separate. A last test feeds in very long runs of the
 * separators themselves.
 */
#include "scripts/ScriptReader.h"

#include "engine/base/Texts.h"

#include <gtest/gtest.h>

namespace lumora {

/// The result looks like "show[a|b] hide[]".
static std::string Read(const std::string& script) {
    std::vector<std::string> commands;
    // Parameters are joined untrimmed and with their quotes, so a blank after "|" in an expected
    // text comes from the script itself.
    for (auto& command : ReadScript(script))
        commands.push_back(command.name + "[" + Join(command.parameters, "|") + "]");
    return Join(commands, " ");
}

TEST(ScriptReaderTest, ReadsCommandsAsAuthorsWriteThem) {
    struct Case {
        const char *script, *commands;
    };
    // Names come out in lower case. Commands within a parameter stay unread text: "show(a, b)"
    // inside checkvariable is one parameter, because its comma stands within inner brackets.
    const Case cases[] = {
        {"show(a); Hide(b);", "show[a] hide[b]"},
        {"settitle(t1, 'a;b'); show(c)", "settitle[t1| 'a;b'] show[c]"},
        {"kill(); show( )", "kill[] show[ ]"},
        {"runscript(settitle(hs1, Hello); show(hs1))", "runscript[settitle(hs1, Hello); show(hs1)]"},
        {"checkvariable(score, >, 5, show(win), show(a, b))", "checkvariable[score| >| 5| show(win)| show(a, b)]"},
        {"show(b); checkvariable(x,=,1,show(a))", "show[b] checkvariable[x|=|1|show(a)]"},
        {"checkvariable(x,=,1,checkvariable(y,=,2,show(a); hide(b)),kill()); show(c)",
         "checkvariable[x|=|1|checkvariable(y,=,2,show(a); hide(b))|kill()] show[c]"},
        // An apostrophe within a word is a letter.
        {"settitle(t1, Don't); show(x)", "settitle[t1| Don't] show[x]"},
        {"settitle(a, L'été); settitle(b, Пам'ять); settitle(c, $(*n)'s cat, x)",
         "settitle[a| L'été] settitle[b| Пам'ять] settitle[c| $(*n)'s cat| x]"},
        {"checkvariable(n,>,3,settitle(a,It's more),settitle(a,It's less))",
         "checkvariable[n|>|3|settitle(a,It's more)|settitle(a,It's less)]"},
        {"settitle(a, 'The keeper's cat, asleep; now'); show(b)",
         "settitle[a| 'The keeper's cat, asleep; now'] show[b]"},
        // Between two of them, so is a comma.
        {"settitle(a, It's late, isn't it?); show(b)", "settitle[a| It's late, isn't it?] show[b]"},
        {"settitle(a, 'Well, it's late; isn't it, Ada?')", "settitle[a| 'Well, it's late; isn't it, Ada?']"},
        // Any other quotes: a single one all that stands before it, up to the end of its line.
        {"show(x);\n settitle(t1, the dogs' bone)", "show[x] settitle[t1, the dogs' bone]"},
        {"settitle(a, Open 'b, c; d' now); show(e)", "settitle[a| Open 'b, c; d' now] show[e]"},
        {"cmd:menu\nlumo.cmd:exit", "lumo.menu[] lumo.lumo.exit[]"},
        {"show(b); settitle(a, $(*n)); click($(ut), 1)", "show[b] settitle[a| $(*n)] click[$(ut)| 1]"},
        // Comments.
        {"show(a) // note; hide(b)\n;hide(c)", "show[a] hide[c]"},
        {"// all\n  // of it", ""},
        {"play(v, 1, https://a.b/c.mp4); settitle(t, 'a // b') // c",
         "play[v| 1| https://a.b/c.mp4] settitle[t| 'a // b']"},
    };
    for (auto& [script, commands] : cases) EXPECT_EQ(Read(script), commands) << script;
}

TEST(ScriptReaderTest, TakesNoLongerForStrangeScripts) {
    // The results don't matter here. If the reader searched the rest of the text anew at each
    // letter, 100,000 of them would take billions of steps and the test would hardly end.
    for (char letter : std::string("(;',)\"/\n")) {
        std::string script(100'000, letter);
        ReadScript(script + "show(a)");
        ReadScript("show(a" + script);
    }
}

} // namespace lumora
