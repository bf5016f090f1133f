/*
 * Builds a button in a lower corner and the list above it, on a canvas of their own. Create runs
 * Build before it hands the panel out, as SetWords and Open need the parts made there. Whoever
 * owns the panel fills `rows` when `onOpened` is raised.
 */
#include "editions/workshop/BenchPanel.h"

#include "engine/scene/World.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/ScrollingColumn.h"

namespace lumora {

BenchPanel& BenchPanel::Create(std::string name, Corner corner) {
    auto& made = PanelCanvas::Create(std::move(name), Look::ScreenOrder::Menu + 2).GetObject().Add<BenchPanel>();
    made.Build(corner);
    return made;
}

void BenchPanel::Build(Corner corner) {
    static constexpr float highest = 412; // cuts the last row, to show that there are more
    constexpr float width = 760, margin = 24, aboveButton = 88;
    // Right gives the anchor {1, 0} and an offset of -24, Left gives {0, 0} and 24.
    const glm::vec2 anchor{corner == Corner::Right, 0};
    const float inside = corner == Corner::Right ? -margin : margin;

    button = Look::AddButton("Open", *Get<Rectangle>(), " ", Look::Icon::command);
    button.place->Pin(anchor, {inside, margin}, button.place->Size());
    button.button->onToggle.Add(*this, [this] {
        Open(!IsOpen());
        if (IsOpen()) onOpened();
    });

    Rectangle& column = Look::AddPanelColumn("Panel", *Get<Rectangle>(), width);
    column.Pin(anchor, {inside, aboveButton}, {width, 0});
    heading = Look::AddText("Heading", column, " ", Look::heading);
    rows = AddScrollingColumn("View", column);
    // The view is as high as its rows up to the limit: 300 stays 300, 900 becomes 412.
    rows->onResized.Add(*this, [this] {
        rows->GetObject().Parent()->Get<LayoutElement>()->preferred.y = std::min(rows->Size().y, highest);
        rows->MarkDirty();
    });
    panel = column.GetObject();
    Open(false);
}

void BenchPanel::Open(bool on) {
    // With `on` false this closes the lists of the other panels too.
    for (auto* each : World::Get().All<BenchPanel>()) each->panel->SetActive(on && each == this);
}

void BenchPanel::SetWords(std::string_view words, const char* icon) {
    Look::SetWords(*button.label, words);
    Look::SetWords(*heading, words);
    button.icon->SetText(icon);
}

} // namespace lumora
