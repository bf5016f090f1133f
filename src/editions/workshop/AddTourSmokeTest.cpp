/*
 * Tests the Add Tour panel inside the running player by operating its tabs and field and then
 * comparing status texts, panel state and log lines with what is expected. RunTest waits for the
 * menu, opens the panel, points it at an address where nobody answers and runs the groups of
 * checks in turn. Log lines are collected in heard, and a check notes the list's size beforehand
 * to count just the lines that follow. A Restoring object encloses the groups and undoes their
 * changes on whichever way the block is left.
 */
#include "editions/workshop/AddTourSmokeTest.h"

#include "editions/workshop/KeptValues.h"
#include "engine/base/KeyValueStore.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/StateManager.h"
#include "library/MainMenu.h"
#include "services/diagnostics/ProbeText.h"

namespace lumora {

namespace {

/// An address where no server listens.
constexpr const char *deadService = "http://127.0.0.1:9/easyurl-smoke",
                     *missingTour = "http://127.0.0.1:9/lumo-smoke-test/does-not-exist.xml",
                     *smokeKeyword = "smoketest-keyword", *serviceKey = "EasyUrlPath", *addressBeginning = "https://";

std::string Words(const char* term) { return LanguageTools::GetTranslation(term); }

} // namespace

/// Restores everything that a run has changed, even if it ends early. The panel is then closed or on the tab for
/// typing.
struct AddTourSmokeTest::Restoring {
    // Copies the service's address, so it has to be constructed before the test replaces that
    // address.
    Restoring(EasyUrl& given, bool closes) : panel(given), path(given.easyUrlPath), closes(closes) {}
    Restoring(const Restoring&) = delete;
    ~Restoring() {
        // Comes before the early return, so that the stored value is released from the test even
        // if the panel is gone. It also precedes EnableTourInput, which can read that value.
        kept.reset();
        if (!panel || !MainMenu::Instance()) return;
        panel->easyUrlPath = path;
        // A lookup still running would keep the tabs locked and could write into the field later.
        if (panel->executeRoutine.Running()) panel->CancelOrClear();
        panel->EnableTourInput();
        panel->tourInputField->SetText(addressBeginning, false);
        // Equal ends select nothing and just put the caret behind the text.
        size_t end = panel->tourInputField->Text().size();
        panel->tourInputField->SetSelection(end, end);
        if (closes) MainMenu::The().LeavePanel();
    }
    Ref<EasyUrl> panel;
    std::string path;
    bool closes;
    std::optional<KeptValues> kept{std::vector<std::string>{serviceKey}};
};

Routine AddTourSmokeTest::RunTest() {
    constexpr double longestStart = 30;
    // If the time runs out, the test goes on, and the conditions below decide whether it can run.
    co_await Until([] { return StateManager::appState != AppState::Splash; }, longestStart);
    if (StateManager::appState == AppState::Tour) {
        Log::Info("{}", ResultLine("yellow", "SKIP", "A tour is open; run it in the menu."));
        co_return Skip();
    }
    panel = EasyUrl::Instance();
    if (!StateManager::IsMenu() || !panel || !MainMenu::Instance() || !panel->tourInputField) {
        Check(false, "EasyUrl.Singleton / MainMenu.Singleton / tourInputField not available",
              "run after the menu has settled.");
        co_return Summarise("aborted");
    }
    Note("======== Add Tour smoke test start ========");
    {
        // Declared before the subscription and therefore destroyed after it: listening ends first,
        // then the panel is restored. The block closes before the last notes, so what they say
        // about the panel is already true.
        Restoring restoring(*panel, beganByItself);
        heard.clear();
        Subscription listening = Log::ListenOnMain([this](const LogLine& line) { heard.push_back(line); });
        MainMenu::The().AddTour();
        co_await NextFrame();
        bool isOpen = MainMenu::currentInput == "AddTour";
        Check(isOpen, "Add Tour panel open (MainMenu.currentInput == \"AddTour\")",
              fmt::format("MainMenu.currentInput is '{}' after AddTour(); HandleInput would no-op. Aborting.",
                          MainMenu::currentInput));
        if (!isOpen) co_return Summarise("aborted");
        // From here on, a lookup goes to the dead address and not to the real service.
        panel->easyUrlPath = deadService;
        co_await TestRoutes();
        // Needs the dead address, so it has to run before TestMissingService, which empties it.
        TestKeywords();
        TestMissingService();
        co_await TestCaret();
    }
    Note("The service's address and the tab for typing are restored; the Add Tour panel is {}.",
         beganByItself ? "closed" : "left open");
    Summarise("done");
}

// Addresses.

Routine AddTourSmokeTest::TestRoutes() {
    panel->SwitchType("easy");
    // Hands the panel an answer as the service would send it, so that the route is tested without
    // a lookup.
    panel->onGetData(fmt::format("<r><easyurl><url address='{}' pass=''/></easyurl></r>", missingTour));
    std::string text = panel->tourInputField->Text();
    Check(text == missingTour && panel->currentInputType == "easy",
          "Route A setup: field holds the resolved URL while the mode is still \"easy\"",
          fmt::format("text='{}', mode='{}'", text, panel->currentInputType));
    // If the answer has already started a check of the address, that has to end before the next
    // Go.
    co_await AwaitPageRequest();
    co_await TestRoute("Route A: second Go with a URL on the PANOKEY tab", missingTour);

    panel->SwitchType("easy");
    panel->tourInputField->SetText(missingTour);
    // Leaving the tab stores its text under "easy", and coming back puts it into the field again.
    // Both halves are checked separately, so that a failure shows which one is missing.
    panel->SwitchType("type");
    bool latched = panel->tourInputs["easy"].lastText == missingTour;
    panel->SwitchType("easy");
    bool prefilled = panel->tourInputField->Text() == missingTour;
    Check(latched && prefilled,
          "Route B: URL latched under tourInputs[\"easy\"] and pre-fills the PANOKEY tab (expected without H1)",
          fmt::format("latched={}, prefilled={}", YesOrNo(latched), YesOrNo(prefilled)));
    co_await TestRoute("Route B: Go on the pre-filled PANOKEY tab", missingTour);

    panel->SwitchType("easy");
    // The two leading spaces check that an address is still recognised as one when blanks precede
    // it.
    co_await TestRoute("Route C: typed URL on the PANOKEY tab", fmt::format("  {}", missingTour));
}

// The texts are taken by value, so that they stay valid while the routine is suspended.
Routine AddTourSmokeTest::TestRoute(std::string name, std::string text) {
    panel->tourInputField->SetText(text);
    size_t mark = heard.size();
    panel->ExecuteInput();
    long errors = CountErrors(mark, "Should be handled by ExecuteInput");
    // Read straight after Go, without a wait, because the status changes once the connection has
    // been refused.
    Check(Status() == Words("MainMenu/Connecting") && errors == 0,
          name + " routes to MainMenu.HandleInput, no LogError",
          fmt::format("status='{}', 'Should be handled' errors={}", Status(), errors));
    co_await AwaitPageRequest();
}

/// Waits until the menu has checked an address, because the tabs can't be used until then.
Routine AddTourSmokeTest::AwaitPageRequest() {
    // Running out of time is noted but doesn't count as a failure, since the routes are judged
    // before this wait.
    co_await Until([this] { return panel->typeButton->Interactable(); }, pageRequestTimeoutSeconds);
    if (panel->typeButton->Interactable())
        Note("PageRequest finished: status='{}'", Status());
    else
        Note("NOTE: PageRequest on {} still in flight after {}s; status='{}'", missingTour, pageRequestTimeoutSeconds,
             Status());
}

// Keywords.

void AddTourSmokeTest::TestKeywords() {
    panel->SwitchType("easy");
    panel->ExecuteInput(smokeKeyword);
    // No frame passes between the call and this line, so the refused connection can't have ended
    // the lookup yet.
    bool running = panel->executeRoutine.Running();
    Check(Status() == LanguageTools::GetTranslation("MainMenu/Retrieving", {}, {smokeKeyword}) && running &&
              panel->keyword == smokeKeyword,
          "Keyword lookup: status reads 'Retrieving URL for keyword' with the keyword, and the lookup has started",
          fmt::format("status='{}', executeRoutine={}, keyword='{}'", Status(), YesOrNo(running), panel->keyword));
    panel->CancelOrClear();
    running = panel->executeRoutine.Running();
    bool usable = panel->typeButton->Interactable();
    Check(!running && usable, "Keyword lookup: CancelOrClear stops the lookup, and the tabs can be used again",
          fmt::format("executeRoutine={}, typeButton.interactable={}", YesOrNo(running), YesOrNo(usable)));

    panel->SwitchType("easy");
    panel->tourInputField->SetText("");
    size_t mark = heard.size();
    panel->ExecuteInput();
    Check(Status() == Words("MainMenu/NoKeyword") && CountErrors(mark, "[EasyUrl") == 0,
          "Empty keyword: 'Please enter a keyword', no EasyUrl error", fmt::format("status='{}'", Status()));

    panel->SwitchType("easy");
    // The beginning has 8 characters, which makes 608 in all and exceeds the limit of 512.
    panel->ExecuteInput(addressBeginning + std::string(600, 'a'));
    Check(Status() == Words("MainMenu/TooLong"), "Over-length input: 'Maximum length of URL (512) exceeded'",
          fmt::format("status='{}'", Status()));
}

void AddTourSmokeTest::TestMissingService() {
    panel->easyUrlPath.clear();
    panel->SwitchType("easy");
    size_t mark = heard.size();
    panel->ExecuteInput(smokeKeyword);
    // Exactly one line is expected: none would leave the log silent, and two would mean that the
    // input was handled twice.
    bool told = CountLines(mark, LogType::Log, "No PANOKEY endpoint available yet") == 1;
    bool failed = CountErrors(mark, "[EasyUrl") > 0;
    Check(Status() == Words("MainMenu/NoLookup") && told && !failed,
          "Empty endpoint: the status says so, the log has an ordinary line, and nothing is looked up",
          fmt::format("status='{}', log={}, errors={}", Status(), YesOrNo(told), YesOrNo(failed)));

    // The panel's address is still empty from above. With the key removed, EnableTourInput has to
    // leave it empty; once the key is written, the same call has to load it.
    KeyValueStore::Get().Remove(serviceKey);
    panel->EnableTourInput();
    bool stillEmptyWithoutKey = panel->easyUrlPath.empty();
    KeyValueStore::Get().SetText(serviceKey, deadService);
    panel->EnableTourInput();
    bool pickedUp = panel->easyUrlPath == deadService;
    Check(stillEmptyWithoutKey && pickedUp,
          "First-launch reload: EnableTourInput loads an EasyUrlPath written after Start",
          fmt::format("stillEmptyWithoutKey={}, pickedUp={}", YesOrNo(stillEmptyWithoutKey), YesOrNo(pickedUp)));
}

// The caret.

/// Types one letter per frame, so that the caret is placed and drawn for each.
Routine AddTourSmokeTest::TestCaret() {
    panel->SwitchType("type");
    // Starts from what the field already holds, because the letters are added to that text.
    std::string expected = panel->tourInputField->Text();
    size_t mark = heard.size();
    for (int i = 0; i < caretTypedChars; i++) {
        // Runs through the alphabet again and again: 0 gives a, 25 gives z, and 26 gives a once
        // more.
        expected += char('a' + i % 26);
        panel->tourInputField->Insert(expected.substr(expected.size() - 1));
        co_await NextFrame();
    }
    co_await Frames(caretSettleFrames);
    const InputField& field = *panel->tourInputField;
    // Without the focus the caret says nothing about the field, so the result is a skip and not a
    // failure.
    if (!field.Active()) {
        Log::Info("{}", ResultLine("yellow", "SKIP", "Caret: the input field did not keep the focus."));
        co_return Skip();
    }
    // Exceptions have a log type of their own and are therefore added to the errors.
    long errors = CountErrors(mark, "InputField") + CountLines(mark, LogType::Exception, "InputField");
    Check(errors == 0 && field.Text() == expected && field.Caret() == expected.size(),
          "Caret: it follows what is typed, without an error of the field",
          fmt::format("errors={}, caret={}, text='{}'", errors, field.Caret(), field.Text()));
}

// Results.

void AddTourSmokeTest::Check(bool ok, std::string_view what, const std::string& detail) {
    // The detail is written for a failure only; a pass logs just what was checked.
    if (ok) {
        Log::Info("{}", ResultLine("green", "PASS", fmt::format("{}.", what)));
        return Pass();
    }
    std::string failure = fmt::format("{} - {}", what, detail);
    Log::Error("{}", ResultLine("red", "FAIL", failure));
    Fail(std::move(failure));
}

void AddTourSmokeTest::Summarise(std::string_view status) const {
    const Findings& all = Found();
    Note("========================================");
    // Skipped checks aren't part of the total: 9 passed, 1 failed and 1 skipped read "9/10 passed,
    // 1 skipped", in red.
    Note("<color={}>Results: {}/{} passed{}</color> ({})", all.failed ? "red" : "green", all.passed,
         all.passed + all.failed, all.skipped ? fmt::format(", {} skipped", all.skipped) : "", status);
    Note("========================================");
}

// Counts from the index since to the end. If nothing was logged after the mark, the range is empty
// and the result is 0.
long AddTourSmokeTest::CountLines(size_t since, LogType type, std::string_view part) const {
    return std::count_if(heard.begin() + long(since), heard.end(), [&](const LogLine& line) {
        return line.type == type && line.text.find(part) != line.text.npos;
    });
}

} // namespace lumora
