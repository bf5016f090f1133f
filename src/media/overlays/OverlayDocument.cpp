#include "media/overlays/OverlayDocument.h"

#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "media/films/FilmFiles.h"
#include "media/films/PdfControlBar.h"
#include "media/overlays/PdfDocument.h"

namespace lumora {

OverlayDocument& OverlayDocument::AddTo(MediaOverlay& overlay) {
    auto& document = overlay.GetObject().Add<OverlayDocument>();
    document.page = overlay.AddPicture("Page").GetObject().Add<Picture>().SetRadius(6);
    document.page->GetObject().Add<CanvasGroup>();
    document.page->GetObject().SetActive(false);
    document.bar = PdfControlBar::Build(overlay.BarPlace());
    document.bar->onClose.Add(overlay, [&overlay] { overlay.Close(); });
    document.bar->onPageWanted.Add(document, [&document](int index) {
        document.drawing.Stop();
        // The old page answers at once, and the new one takes its time.
        document.page->Get<CanvasGroup>()->FadeTo(0.4f, 0.1f);
        document.drawing = document.StartRoutine(document.PdfLoadPage(index));
    });
    auto load = [&document] {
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

Routine OverlayDocument::LoadDocument() {
    HttpResponse file = co_await Http::Get(Get<MediaOverlay>()->Address());
    if (!file.error.empty()) co_return Fail(file.error);
    auto opening = Workers::Run(
        [bytes = std::move(file.body)](std::stop_token) { return std::make_shared<const PdfDocument>(bytes); });
    auto opened = co_await std::move(opening);
    if (!opened) co_return Fail(opened.error);
    pdfDocument = *opened;
    drawing.Stop();
    drawing = StartRoutine(PdfLoadPage(0));
}

Routine OverlayDocument::PdfLoadPage(int index) {
    if (!pdfDocument) co_return;
    auto rendering = Workers::Run(
        [document = pdfDocument, index](std::stop_token stop) { return document->RenderPage(index, stop); });
    auto drawn = co_await std::move(rendering);
    page->Get<CanvasGroup>()->FadeTo(1, 0.1f);
    if (!drawn) co_return Fail(drawn.error);
    const Image& picture = drawn->picture;
    page->SetTexture(Texture::Create(picture, Texture::Filter::Mipmapped)).GetObject().SetActive(true);
    bar->LoadedPage(index, drawn->ofPages);
    Get<MediaOverlay>()->Shown({picture.width, picture.height});
}

void OverlayDocument::Fail(const std::string& reason) {
    auto& overlay = *Get<MediaOverlay>();
    std::string name = FilmName(overlay.Address());
    std::string message = LanguageTools::GetTranslation("Hotspot/DocumentFailed", {}, {name, ReasonForUser(reason)});
    // In a damaged document, the page that was shown before stays.
    page->GetObject().Active() ? overlay.Complain(message, reason) : overlay.Fail(message, reason);
}

} // namespace lumora
