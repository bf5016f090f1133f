#pragma once

#include "media/overlays/MediaOverlay.h"

namespace lumora {

class PdfControlBar;
class PdfDocument;

/// The document of an overlay. A page stays visible until the next one is drawn.
class OverlayDocument : public Component {
public:
    static OverlayDocument& AddTo(MediaOverlay& overlay);
    void Update() override;
    /// From 0.
    int Page() const;
    void ShowPage(int index);

private:
    Routine LoadDocument();
    Routine PdfLoadPage(int index);
    void Fail(const Failure& reason);

    std::shared_ptr<const PdfDocument> pdfDocument;
    Ref<Picture> page;
    Ref<PdfControlBar> bar;
    /// The page that is seen, from 0, and how many there are.
    int shownPage = 0, pages = 0;
    RoutineHandle loading, drawing;
};

} // namespace lumora
