#include "ui/widgets/ScrollingColumn.h"

#include "engine/ui/KeyRing.h"
#include "engine/ui/ScrollBar.h"
#include "engine/ui/ScrollView.h"
#include "ui/look/Look.h"
#include "ui/widgets/ScrollHelpers.h"

namespace lumora {

Rectangle& AddScrollingColumn(std::string windowName, Rectangle& parent) {
    Rectangle& window = Rectangle::Create(std::move(windowName), parent);
    window.GetObject().Add<LayoutElement>();
    Look::AddPlate(window, 0, Look::none); // so that wheel and fingers reach it between the rows too
    window.GetObject().Add<Clip>().beyond = KeyRing::outside;
    auto& scroll = window.GetObject().Add<ScrollView>();
    LineLayout& rows = Look::AddColumn("List", window, 0);
    rows.fillAcross = true;
    rows.GetObject().Add<FitContent>().height = true;
    Rectangle& column = rows.Get<Rectangle>()->SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetPosition({0, 0});
    scroll.SetContent(column);

    // The bar is in the margin beside the window, which cuts off everything else outside it.
    ScrollBar& bar = Look::AddScrollBar(window);
    for (Graphic* part : bar.GetObject().GetAllBelow<Graphic>(true)) part->SetOutsideClip(true);
    scroll.AddBar(bar);
    bar.GetObject().Add<ScrollBarGaze>();
    return column;
}

void FitScrollingColumn(Rectangle& column, float mostHeight) {
    Rectangle& window = *column.GetObject().Parent()->Get<Rectangle>();
    auto& wish = *window.Get<LayoutElement>();
    float height = std::min(column.Size().y, mostHeight);
    if (wish.preferred.y == height) return;
    wish.preferred.y = wish.smallest.y = height;
    window.MarkDirty();
}

} // namespace lumora
