/*
 * Shows a PDF in a media overlay, one page at a time. LoadDocument fetches or finds the file and
 * opens it on a worker, then starts PdfLoadPage, which renders a page on a worker and hands it to
 * the picture, the bar and the overlay. The bar holds the page that is wanted, while shownPage and
 * pages tell what was last drawn. Loading and drawing are separate routines, and each is stopped
 * before its successor starts.
 */
#include "media/overlays/OverlayDocument.h"

#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "media/films/PdfControlBar.h"
#include "media/overlays/PageDetail.h"
#include "media/overlays/PdfDocument.h"

namespace lumora {

/// It is kept in memory.
static constexpr size_t largestFromTheWeb = 256 << 20;

OverlayDocument& OverlayDocument::AddTo(MediaOverlay& overlay) {
    auto& document = overlay.GetObject().Add<OverlayDocument>();
    document.page = overlay.AddPicture("Page").GetObject().Add<Picture>().SetRadius(6);
    document.page->GetObject().Add<PageDetail>();
    // Hidden until a page has been drawn; Fail takes a visible page as the sign that there is
    // something to keep.
    document.page->GetObject().SetActive(false);
    document.bar = PdfControlBar::Build(overlay.BarPlace());
    document.bar->onClose.Add(overlay, [&overlay] { overlay.Close(); });
    document.bar->onPageWanted.Add(document, [&document](int index) {
        // Without this, a slow page asked for earlier could replace the newer one.
        document.drawing.Stop();
        document.drawing = document.StartRoutine(document.PdfLoadPage(index));
    });
    auto load = [&document] {
        document.bar->LoadedPage(0, 0);
        document.loading.Stop();
        document.loading = document.StartRoutine(document.LoadDocument());
    };
    overlay.onAddressChanged.Add(document, load);
    load();
    return document;
}

void OverlayDocument::Update() {
    // With a selected button, the bar hears the keys.
    if (Pointers::Get().Selected()) return;
    auto& overlay = *Get<MediaOverlay>();
    if (overlay.Hears(Key::Right)) bar->Click("NextPage");
    if (overlay.Hears(Key::Left)) bar->Click("PreviousPage");
}

int OverlayDocument::Page() const { return bar->WantedPage(); }

void OverlayDocument::ShowPage(int index) {
    // Compared with the wanted page, not the shown one, so asking again for a page still being
    // drawn doesn't start it anew.
    if (index != Page()) bar->AskFor(index);
}

Routine OverlayDocument::LoadDocument() {
    Address address = Get<MediaOverlay>()->Address();
    bool onDisk = address.OnDisk();
    // A file on the disk is only looked for here. Its pages read what they need of it.
    HttpResponse file =
        co_await Http::Send({.address = address, .method = onDisk ? "HEAD" : "GET", .largestBody = largestFromTheWeb});
    if (!file.Ok()) co_return Fail(file.error);
    auto opening = Workers::Run([address, onDisk, bytes = std::move(file.body)](std::stop_token) {
        return onDisk ? PdfDocument::OnDisk(address.File()) : std::make_shared<const PdfDocument>(bytes);
    });
    auto opened = co_await std::move(opening);
    if (!opened) co_return Fail(opened.error);
    pdfDocument = *opened;
    // The count belonged to the former document; zero makes PdfLoadPage find it out again.
    pages = 0;
    drawing.Stop();
    drawing = StartRoutine(PdfLoadPage(bar->WantedPage()));
}

Routine OverlayDocument::PdfLoadPage(int index) {
    // A page asked for too early isn't lost: LoadDocument draws the bar's wanted page once the
    // document is open.
    if (!pdfDocument) co_return;
    // The worker holds its own share of the document, which therefore outlives a change of
    // pdfDocument during the rendering.
    auto rendering = Workers::Run([document = pdfDocument, index, known = pages > 0](std::stop_token stop) {
        // Only a drawn page tells how many there are.
        int last = known || index == 0 ? index : document->RenderPage(0, stop).ofPages - 1;
        // For index 7 in a document of 5 pages with the count unknown, page 0 gives last = 4, and
        // page 4 is drawn.
        int shown = std::min(index, last);
        PdfDocument::Page drawn = document->RenderPage(shown, stop);
        return std::tuple(LevelsOf(std::move(drawn.picture)), shown, drawn.ofPages);
    });
    auto drawn = co_await std::move(rendering);
    if (!drawn) {
        // Takes the bar back to the page that is still on view.
        bar->LoadedPage(shownPage, pages);
        co_return Fail(drawn.error);
    }
    const auto& [levels, shown, ofPages] = *drawn;
    glm::ivec2 size(levels[0].width, levels[0].height);
    shownPage = shown;
    pages = ofPages;
    page->SetTexture(Texture::Create(levels)).GetObject().SetActive(true);
    page->Get<PageDetail>()->Follow(pdfDocument, shown, size);
    // Another device may have turned pages before this one knew how many there are.
    int wanted = bar->WantedPage();
    bar->LoadedPage(shownPage, pages);
    Get<MediaOverlay>()->Shown(size);
    // Compared with index, not with shown: a request for page 7 that ended at page 4 would
    // otherwise be repeated without end. It comes last because a new request stops this routine.
    if (wanted != index) bar->AskFor(wanted);
}

void OverlayDocument::Fail(const Failure& reason) {
    auto& overlay = *Get<MediaOverlay>();
    std::string name = FileNameForUser(overlay.Address().Text());
    std::string message = LanguageTools::GetTranslation("Hotspot/DocumentFailed", {}, {name, ReasonForUser(reason)});
    // In a damaged document, the page that was shown before stays.
    page->GetObject().Active() ? overlay.Complain(message, reason) : overlay.Fail(message, reason);
}

} // namespace lumora
