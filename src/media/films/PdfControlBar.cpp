#include "media/films/PdfControlBar.h"

#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"
#include "media/films/FilmBar.h"

namespace lumora {

[[maybe_unused]] static const bool pageBarMethods[] = {
    MethodTable::Add<PdfControlBar>("NextPage", [](PdfControlBar& bar, std::string_view) { bar.NextPage(); }),
    MethodTable::Add<PdfControlBar>("PreviousPage", [](PdfControlBar& bar, std::string_view) { bar.PreviousPage(); }),
    MethodTable::Add<PdfControlBar>("Close", [](PdfControlBar& bar, std::string_view) { bar.onClose(); })};

PdfControlBar& PdfControlBar::Build(Rectangle& parent) {
    Rectangle& place = AddMediaBar("PageBar", parent, size);
    auto& bar = place.GetObject().Add<PdfControlBar>();
    auto addButton = [&](const char* method, const char* words, const char* icon) -> Selectable& {
        VRButton& button = *Look::AddIconButton(method, place, words, icon).button;
        button.onClick.Add(bar, [&bar, method] {
            GuidedSession::Get().SendClick("PdfControlBar", bar.GetObject(), bar.Type().name, method);
            MethodTable::Call(bar.GetObject(), bar.Type().name, method);
        });
        return button;
    };
    bar.pagePreviousButton = addButton("PreviousPage", "TourMenu/Previous", Look::Icon::back);
    bar.pageCounter = Look::AddText("Page", place, {}, Look::OneLine(Look::name), Look::white, AlignX::Centre);
    Look::TakeRest(bar.pageCounter->Place());
    bar.pageNextButton = addButton("NextPage", "TourMenu/Next", Look::Icon::forward);
    addButton("Close", "Dialog/Close", Look::Icon::close);
    bar.LoadedPage(0, 0);
    return bar;
}

void PdfControlBar::LoadedPage(int page, int pages) {
    currentPage = page;
    totalPages = pages;
    pageCounter->SetText(pages > 0 ? fmt::format("{}/{}", page + 1, pages) : "");
    // The arrows are disabled and not hidden, so that the close button never moves under a pointer that turns pages.
    pageNextButton->SetInteractable(page + 1 < pages);
    pagePreviousButton->SetInteractable(page > 0);
}

void PdfControlBar::NextPage() {
    if (currentPage + 1 < totalPages) onPageWanted(currentPage + 1);
}

void PdfControlBar::PreviousPage() {
    if (currentPage > 0) onPageWanted(currentPage - 1);
}

} // namespace lumora
