/*
 * Types into a field in up to three phases and compares how many errors each one brings. Run
 * focuses the field and leaves the counts in `a`, `b` and `c`, from which Judge makes the verdict
 * and its reason. The fitters are switched off one after the other and stay off until the object
 * is destroyed, so it must outlive Run.
 */
#include "editions/workshop/CaretDiagnosis.h"

#include <fmt/format.h>

namespace lumora {

CaretDiagnosis::CaretDiagnosis(InputField& field, int typedLetters, int framesAfterwards)
    : field(field), typedLetters(typedLetters), framesAfterwards(framesAfterwards) {
    if (Label* text = field.GetLabel()) ofText.part = text->Get<FitContent>();
    ofField.part = field.Get<FitContent>();
    // Noted before a phase changes anything, because the destructor restores from it.
    for (Fitter* fitter : {&ofText, &ofField}) fitter->wasEnabled = fitter->part && fitter->part->Enabled();
}

CaretDiagnosis::~CaretDiagnosis() {
    for (Fitter* fitter : {&ofText, &ofField})
        if (fitter->part) fitter->part->SetEnabled(fitter->wasEnabled);
}

std::string CaretDiagnosis::Fitter::Text() const {
    return part ? fmt::format("present (enabled={})", wasEnabled ? "True" : "False") : "ABSENT";
}

Routine CaretDiagnosis::Run(std::function<long()> errorsSoFar, std::function<void(const std::string&)> write) {
    countErrors = std::move(errorsSoFar);
    note = std::move(write);
    note(fmt::format("Caret A/B: text-object FitContent {}, field FitContent {}", ofText.Text(), ofField.Text()));
    field->Activate();
    co_await Frames(2);
    // Without focus there would be nothing to count, so the verdict stays Skipped and `reason`
    // says why.
    if (!field->Active()) {
        reason = "Caret A/B: the input field did not take focus - the caret is only drawn while focused.";
        co_return;
    }
    co_await TypePhase("A: fitters as authored");
    a = found;
    if (ofText.part) {
        ofText.part->SetEnabled(false);
        co_await TypePhase("B: text-object fitter disabled");
        b = found;
    }
    if (ofField.part) {
        // The text's fitter, if there is one, is still off here, so this phase runs without both.
        ofField.part->SetEnabled(false);
        co_await TypePhase("C: text-object + field fitters disabled");
        c = found;
    }
    Judge();
}

Routine CaretDiagnosis::TypePhase(std::string label) {
    auto write = [this](const std::string& text) {
        field->SetText(text);
        field->SetSelection(text.size(), text.size());
    };
    // Each phase starts from the same text. The frame after it lets errors caused by this reset
    // fall before the count begins.
    write("https://");
    co_await NextFrame();
    long before = countErrors();
    for (int i = 0; i < typedLetters; i++) {
        // The whole text is set again with one more letter and the caret behind it. After z it
        // goes on with a, as 26 % 26 is 0.
        write(field->Text() + char('a' + i % 26));
        co_await NextFrame();
    }
    co_await Frames(framesAfterwards);
    found = countErrors() - before;
    note(fmt::format(
        "Caret phase {}: {} caret rebuild error(s) over {} frames; text rect width now {:.0f} px, focused={}", label,
        found, typedLetters + framesAfterwards, field->GetLabel()->Place().Size().x,
        field->Active() ? "True" : "False"));
}

// Passed means that a cause was found, not that there were no errors. A=5, B=0 blames the text's
// fitter; A=5, B=3, C=0 blames both; A=5, B=3, C=2 fails. With A=0 the verdict stays Skipped.
void CaretDiagnosis::Judge() {
    std::string counts = fmt::format("Caret A/B VERDICT: A={}, B={}", a, b);
    std::string last = c < 0 ? "" : fmt::format(", C={}", c);
    if (a == 0) {
        reason = "Caret A/B: did not reproduce with the fitters as authored (A=0). Nothing to A/B; do not apply the "
                 "scene change on this evidence.";
    } else if (b == 0) {
        verdict = Verdict::Passed;
        reason = counts + last + " - the text's own fitter is the cause: remove it.";
    } else if (b < 0) {
        verdict = Verdict::Failed;
        reason =
            fmt::format("Caret A/B: reproduced (A={}) but there is no text-object fitter to toggle{}: the field itself "
                        "makes them.",
                        a, c < 0 ? "" : fmt::format("; field fitter off gave C={}", c));
    } else if (c == 0) {
        verdict = Verdict::Passed;
        reason = counts + last +
                 " - errors persist with only the text fitter off but stop when the field's fitter is off "
                 "too: remove both.";
    } else {
        verdict = Verdict::Failed;
        reason = fmt::format("{}, C={} - errors persist with both fitters disabled: the field itself makes them.",
                             counts, c);
    }
}

} // namespace lumora
