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

private:
    Routine LoadDocument();
    Routine PdfLoadPage(int index);
    void Fail(const std::string& reason);

    std::shared_ptr<const PdfDocument> pdfDocument;
    Ref<Picture> page;
    Ref<PdfControlBar> bar;
    RoutineHandle loading, drawing;
};

} // namespace lumora
