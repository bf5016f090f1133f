/*
 * Shows the page counter and the buttons below a document and asks its owner for other pages. A
 * press or an arrow key goes through Click to the guided session and to the method of that name,
 * which ends in onPageWanted. The owner answers with LoadedPage, which sets the counter. Between
 * the two, `wantedPage` is already the page asked for, so quick presses add up.
 */
#include "media/films/PdfControlBar.h"

#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"
#include "media/films/FilmBar.h"

namespace lumora {

[[maybe_unused]] static const bool pageBarMethods[] = {
    MethodTable::AddRepeatable<PdfControlBar>("NextPage", [](PdfControlBar& bar, std::string_view) { bar.NextPage(); }),
    MethodTable::AddRepeatable<PdfControlBar>("PreviousPage",
                                              [](PdfControlBar& bar, std::string_view) { bar.PreviousPage(); }),
    MethodTable::AddRepeatable<PdfControlBar>("Close", [](PdfControlBar& bar, std::string_view) { bar.onClose(); })};

namespace {

/// Lets the arrow keys turn pages also while a button of the bar is selected, as it is after a click.
class PageKeys : public Component, public KeyListener {
public:
    explicit PageKeys(PdfControlBar& bar) : bar(bar) {}
    bool OnMove(glm::ivec2 direction) override {
        // The key takes the same way as a press of the button, so the other devices of a session
        // turn the page too.
        if (direction.x != 0) bar.Click(direction.x > 0 ? "NextPage" : "PreviousPage");
        // Moves up and down are not used here and are reported as such.
        return direction.x != 0;
    }
    bool TakesKeys() const override { return false; }

private:
    PdfControlBar& bar;
};

} // namespace

PdfControlBar& PdfControlBar::Build(Rectangle& parent) {
    Rectangle& place = AddMediaBar("PageBar", parent, size);
    auto& bar = place.GetObject().Add<PdfControlBar>();
    auto addButton = [&](const char* method, const char* words, const char* icon) -> Selectable& {
        VRButton& button = *Look::AddIconButton(method, place, words, icon).button;
        // Only the pointer to the name is kept, which is enough because the callers below pass
        // literals.
        button.onClick.Add(bar, [&bar, method] { bar.Click(method); });
        button.GetObject().Add<PageKeys>(bar);
        return button;
    };
    bar.pagePreviousButton = addButton("PreviousPage", "TourMenu/Previous", Look::Icon::back);
    bar.pageCounter = Look::AddText("Page", place, {}, Look::OneLine(Look::name), Look::white, AlignX::Centre);
    Look::TakeRest(bar.pageCounter->Place());
    bar.pageNextButton = addButton("NextPage", "TourMenu/Next", Look::Icon::forward);
    addButton("Close", "Dialog/Close", Look::Icon::close);
    // Puts the bar into its state before loading: no counter and both arrows disabled. Both
    // buttons and the counter must exist by now.
    bar.LoadedPage(0, 0);
    return bar;
}

void PdfControlBar::Click(std::string_view method) {
    if (totalPages == 0 && method != "Close") return; // nobody knows yet whether there is such a page
    GuidedSession::Get().SendClick("PdfControlBar", GetObject(), Type().name, method);
    MethodTable::Call(GetObject(), Type().name, method);
}

// Pages count from 0 here and from 1 on the bar: page 2 of 10 is shown as "3/10". The page given
// replaces the wanted one, even if another was asked for meanwhile.
void PdfControlBar::LoadedPage(int page, int pages) {
    wantedPage = page;
    totalPages = pages;
    pageCounter->SetText(pages > 0 ? fmt::format("{}/{}", page + 1, pages) : "");
    UpdateArrows();
}

void PdfControlBar::UpdateArrows() {
    // The arrows are disabled and not hidden, so that the close button never moves under a pointer that turns pages.
    pageNextButton->SetInteractable(wantedPage + 1 < totalPages);
    pagePreviousButton->SetInteractable(wantedPage > 0);
}

void PdfControlBar::AskFor(int page) {
    // Beyond the first or last page nothing changes. The upper limit can be tested only once the
    // number of pages is known.
    if (page < 0 || (totalPages > 0 && page >= totalPages)) return;
    wantedPage = page;
    // Until then the page is just remembered, and nobody is asked for it.
    if (totalPages == 0) return;
    // The arrows follow the wanted page at once: on the way to the last one, the next arrow is
    // disabled before that page has loaded.
    UpdateArrows();
    onPageWanted(page);
}

void PdfControlBar::NextPage() { AskFor(wantedPage + 1); }
void PdfControlBar::PreviousPage() { AskFor(wantedPage - 1); }

} // namespace lumora
