#include "editions/workshop/SelfTestPanel.h"

#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/ScrollingColumn.h"

#include <algorithm>

namespace lumora {

namespace {

std::string CountOf(const SelfTest::Findings& findings) {
    std::string text = fmt::format("{} passed", findings.passed);
    if (findings.failed) text += fmt::format(", {} failed", findings.failed);
    if (findings.skipped) text += fmt::format(", {} skipped", findings.skipped);
    return text;
}

/// "2 of 5 self-tests failed"
std::string Verdict() {
    auto& all = SelfTest::Results();
    auto failed = std::ranges::count_if(all, [](auto& findings) { return findings.failed > 0; });
    auto over = std::ranges::count_if(all, &SelfTest::Findings::over);
    if (failed) return fmt::format("{} of {} self-tests failed", failed, all.size());
    if (size_t(over) < all.size()) return fmt::format("{} of {} self-tests done", over, all.size());
    return fmt::format("All {} self-tests passed", all.size());
}

} // namespace

void SelfTestPanel::Start() {
    constexpr float margin = 24;
    Rectangle& canvas = PanelCanvas::Create("SelfTestPanel", Look::ScreenOrder::Menu + 2);
    button = Look::AddButton("Open", canvas, " ", Look::Icon::tick);
    button.place->Pin({0, 0}, {margin, margin}, button.place->Size());
    button.button->onClick.Add(*this, [this] { panel->SetActive(!panel->Active()); });
    BuildList(canvas);
    SelfTest::onResult.Add(*this, [this] { changed = true; });
    SelfTest::onOver.Add(
        *this, [](const SelfTest::Findings& findings) { fmt::print("{}: {}\n", findings.test, CountOf(findings)); });
}

void SelfTestPanel::BuildList(Rectangle& canvas) {
    static constexpr float width = 640, highest = 440;
    constexpr glm::vec2 aboveButton{24, 88};
    Rectangle& column = Look::AddPanelColumn("Panel", canvas, width).Pin({0, 0}, aboveButton, {width, 0});
    heading = Look::AddText("Heading", column, " ", Look::heading);
    rows = AddScrollingColumn("View", column);
    Look::AddPlate(*rows->GetObject().Parent()->Get<Rectangle>(), 0, Look::none); // met by the wheel and by fingers
    rows->onResized.Add(*this, [this] {
        rows->GetObject().Parent()->Get<LayoutElement>()->preferred.y = std::min(rows->Size().y, highest);
        rows->MarkDirty();
    });
    panel = column.GetObject();
    panel->SetActive(false);
}

void SelfTestPanel::LateUpdate() {
    if (!std::exchange(changed, false)) return;
    bool isOver = SelfTest::AllOver();
    if (isOver && !wasOver) panel->SetActive(true);
    wasOver = isOver;
    std::string verdict = Verdict();
    button.label->SetText(verdict);
    button.icon->SetText(verdict.ends_with("failed") ? Look::Icon::failed : Look::Icon::tick);
    heading->SetText(verdict);
    rows->GetObject().DestroyChildren();
    for (auto& findings : SelfTest::Results()) AddRow(findings);
}

void SelfTestPanel::AddRow(const SelfTest::Findings& findings) {
    constexpr float between = 8, icon = 20;
    LineLayout& line = Look::AddRow(findings.test, *rows);
    line.alignment.y = 0.5f;
    line.padding = {0, between, 0, between};
    Rectangle& row = *line.Get<Rectangle>();
    if (findings.failed)
        Look::AddIcon("State", row, Look::Icon::failed, icon, Look::clay);
    else
        Look::AddIcon("State", row, findings.over ? Look::Icon::tick : "", icon, Look::leaf);
    Look::TakeRest(Look::AddText("Name", row, findings.test, Look::OneLine(Look::name)).Place());
    Look::AddText("Count", row, CountOf(findings), Look::OneLine(Look::small), Look::mist, AlignX::Right);
    for (auto& failure : findings.failures) {
        LineLayout& text = Look::AddColumn("Failure", *rows, 0);
        text.padding = {icon + 12, between, 0, 0};
        Look::AddText("Text", *text.Get<Rectangle>(), failure, Look::Plain(Look::text));
    }
}

} // namespace lumora
