#pragma once

#include "engine/ui/Selectable.h"

namespace lumora {

/// The bar below a document: back, the page's number, forward, close. Its clicks are repeated on the other devices of a
/// guided session.
class PdfControlBar : public Component {
public:
    /// The size in units of the canvas.
    static constexpr glm::vec2 size{288, 72};
    /// Makes a "PageBar" in the middle of the parent.
    static PdfControlBar& Build(Rectangle& parent);

    /// Call this when a page is shown, or has failed and the one before stays. Pages count from 0. The bar does not
    /// change its number before.
    void LoadedPage(int page, int pages);
    /// The page that was asked for last.
    int WantedPage() const { return wantedPage; }
    /// Before the document has come, this decides on its first page.
    void AskFor(int page);
    void NextPage();
    void PreviousPage();
    /// What the buttons do, here and on the other devices: "NextPage", "PreviousPage", "Close".
    void Click(std::string_view method);

    Event<int> onPageWanted;
    Event<> onClose;

private:
    Ref<Selectable> pageNextButton, pagePreviousButton;
    Ref<Label> pageCounter;
    void UpdateArrows();
    /// The next click goes on from there, while that page is still being drawn.
    int wantedPage = 0;
    int totalPages = 0;
};

} // namespace lumora
