#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

/// The bar below a document: back, which page of how many, forward, close. Its clicks are repeated on the other
/// devices of a guided session.
class PdfControlBar : public Component {
public:
    /// In the units of its canvas.
    static constexpr glm::vec2 size{288, 72};
    /// An object "PageBar" in the middle of the parent.
    static PdfControlBar& Build(Rectangle& parent);

    /// Pages count from 0. The bar moves on only when it is told that a page is shown.
    void LoadedPage(int page, int pages);
    void NextPage();
    void PreviousPage();

    Event<int> onPageWanted;
    Event<> onClose;

private:
    Ref<Selectable> pageNextButton, pagePreviousButton;
    Ref<Label> pageCounter;
    int currentPage = 0, totalPages = 0;
};

} // namespace lumora
