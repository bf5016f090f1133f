/*
 * Turns the shared results of the self-tests into a short verdict and a list of rows. Events from
 * SelfTest just set a flag, and LateUpdate rebuilds the list from the results when it is set. The
 * line for the terminal is printed directly when a test ends.
 */
#include "editions/workshop/SelfTestPanel.h"

#include <algorithm>

namespace lumora {

namespace {

// Zero counts are left out, except for the passed ones: "3 passed, 1 failed".
std::string CountOf(const SelfTest::Findings& findings) {
    std::string text = fmt::format("{} passed", findings.passed);
    if (findings.failed) text += fmt::format(", {} failed", findings.failed);
    if (findings.skipped) text += fmt::format(", {} skipped", findings.skipped);
    return text;
}

struct Verdict {
    std::string words;
    const char* icon;
};

Verdict JudgeAll() {
    auto& all = SelfTest::Results();
    auto failed = std::ranges::count_if(all, [](auto& findings) { return findings.failed > 0; });
    auto over = std::ranges::count_if(all, &SelfTest::Findings::over);
    // A failure comes before progress: with 5 tests, 2 over and 1 of them failed, the words are "1
    // of 5 self-tests failed", not "2 of 5 self-tests done".
    if (failed) return {fmt::format("{} of {} self-tests failed", failed, all.size()), Look::Icon::failed};
    if (size_t(over) < all.size())
        return {fmt::format("{} of {} self-tests done", over, all.size()), Look::Icon::command};
    return {fmt::format("All {} self-tests passed", all.size()), Look::Icon::tick};
}

} // namespace

void SelfTestPanel::Start() {
    panel = BenchPanel::Create("SelfTestPanel", BenchPanel::Corner::Left);
    SelfTest::onResult.Add(*this, [this] { changed = true; });
    SelfTest::onOver.Add(
        *this, [](const SelfTest::Findings& findings) { fmt::print("{}: {}\n", findings.test, CountOf(findings)); });
}

void SelfTestPanel::LateUpdate() {
    // Many checks in one frame cause one rebuild. The flag starts as true, so the first frame
    // fills the panel.
    if (!std::exchange(changed, false)) return;
    Verdict verdict = JudgeAll();
    panel->SetWords(verdict.words, verdict.icon);
    panel->rows->GetObject().DestroyChildren();
    for (auto& findings : SelfTest::Results()) AddRow(findings);
    // The assignment also passes true to Open. It stays set, so later runs don't open the list
    // again.
    if (!wereOver && SelfTest::AllOver()) panel->Open(wereOver = true);
}

void SelfTestPanel::AddRow(const SelfTest::Findings& findings) {
    constexpr float between = 4, icon = 20;
    LineLayout& line = Look::AddRow(findings.test, *panel->rows);
    line.alignment.y = 0.5f;
    line.padding = {0, between, 0, between};
    Rectangle& row = *line.Get<Rectangle>();
    // A failed check shows at once, even while the test still runs; the tick has to wait until it
    // is over.
    if (findings.failed)
        Look::AddIcon("State", row, Look::Icon::failed, icon, Look::clay);
    else
        Look::AddIcon("State", row, findings.over ? Look::Icon::tick : "", icon, Look::leaf);
    Look::TakeRest(Look::AddText("Name", row, findings.test, Look::OneLine(Look::name)).Place());
    Look::AddText("Count", row, CountOf(findings), Look::OneLine(Look::small), Look::mist, AlignX::Right);
    for (auto& failure : findings.failures) {
        LineLayout& text = Look::AddColumn("Failure", *panel->rows, 0);
        // The first padding value is 20 + 12 = 32, more than the icon's width, which sets the
        // failures off from the rows of the tests.
        text.padding = {icon + 12, between, 0, 0};
        Look::AddText("Text", *text.Get<Rectangle>(), failure, Look::Plain(Look::text));
    }
}

} // namespace lumora
