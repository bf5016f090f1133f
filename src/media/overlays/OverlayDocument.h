#pragma once

#include "media/overlays/MediaOverlay.h"

namespace lumora {

class PdfControlBar;
class PdfDocument;

/// The document of an overlay. A page stays visible until the next one is drawn.
class OverlayDocument : public Component {
public:
    static OverlayDocument& AddTo(MediaOverlay& overlay);
    /// Which page is open, as JSON.
    std::string GetState() const;
    void SetState(std::string_view json);
    void Update() override;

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
