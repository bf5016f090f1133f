#include "skin/types/SkinElementPdf.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/ScrollBar.h"
#include "engine/ui/ScrollView.h"
#include "media/films/PdfControlBar.h"
#include "media/overlays/OverlayDocument.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "ui/look/Look.h"
#include "ui/widgets/ScrollHelpers.h"

namespace lumora {

void SkinElementPdf::InitElement() {
    Rectangle& frame = Element().AddGraphic("Document");
    frame.GetObject().Add<Clip>();
    view = frame.GetObject().Add<ScrollView>();
    frame.GetObject().Add<ScrollWatcher>();
    view->SetContent(Rectangle::Create("Scrolled", frame).Pin({0, 1}, {0, 0}, frame.Size()));
    AddBar(frame);
    ShowDocument();
}

/// The bar lies over the pages' edge, since the frame clips what is outside. Pages are mostly white, and the skin
/// behind them may be dark: so its colours differ from both.
void SkinElementPdf::AddBar(Rectangle& frame) {
    ScrollBar& bar = Look::AddScrollBar(frame);
    bar.Get<Rectangle>()->SetPivot({1, 0.5f}).SetPosition({-4, 0});
    bar.Get<Plate>()->SetTint({glm::vec3(Look::edge), 0.25f});
    bar.Head()->Get<Plate>()->SetTint(Look::edge);
    view->AddBar(bar);
    bar.GetObject().Add<ScrollBarGaze>();
}

void SkinElementPdf::UpdateSize(float, float) { FitPages(); }

bool SkinElementPdf::SetValue(const std::string& address, const std::string& kind) {
    if (!kind.empty() && kind != "0") return true;
    url = address;
    OnDisable();
    if (ActiveAndEnabled()) ShowDocument();
    return true;
}

std::string SkinElementPdf::GetState() const { return document ? document->GetState() : ""; }

void SkinElementPdf::SetState(std::string_view json) {
    if (document) document->SetState(json);
}

void SkinElementPdf::OnDisable() {
    if (document) document->GetObject().Destroy();
}

void SkinElementPdf::ShowDocument() {
    if (document || !view || url.empty()) return;
    view->SetNormalised({0, 1});
    Record options;
    options.Set("url", url);
    options.Set("x_url", SkinGlobals::ResolveTourUrl(url).Text());
    document = MediaOverlay::CreateWithin("Pages", std::move(options), *view->Content());
    // As in a browser, clicks beside a page are not for the skin: there they might close the document.
    document->GetObject().Add<Plate>().SetTint(Colour(0));
    document->Plane().onResized.Add(*this, [this] { FitPages(); });
    OverlayDocument::AddTo(*document);
    auto& bar = *document->GetObject().GetBelow<PdfControlBar>(true);
    bar.onPageWanted.Add(*this, [this](int) { view->SetNormalised({0, 1}); });
    bar.GetObject().FindBelow("Close")->SetActive(false); // the skin has a button of its own for this
    FitPages();
}

/// The overlay fits a page into the room that it has, so that room gets the page's shape.
void SkinElementPdf::FitPages() {
    if (!document || !view) return;
    constexpr float barRoom = PdfControlBar::size.y + 16, widestPage = 800;
    glm::vec2 room = view->Get<Rectangle>()->Size(), page = document->Plane().Size();
    if (page.x > 0) room.y = std::max(room.y, std::min(room.x, widestPage) * page.y / page.x + barRoom);
    if (glm::distance(view->Content()->Size(), room) > 0.5f) view->Content()->SetSizeOffset(room);
}

} // namespace lumora
