#pragma once

#include "engine/ui/Graphic.h"

#include <memory>

namespace lumora {

class PdfDocument;

/// Sits beside the picture of a document's page. What the magnifier shows of it is drawn again, as fine as it is shown
/// there.
class PageDetail : public Component {
public:
    /// Call this when the page is shown. `size` is that of its picture, in pixels.
    void Follow(std::shared_ptr<const PdfDocument> newDocument, int index, glm::ivec2 size);
    void Update() override;

private:
    void Clear();
    /// `part` goes from 0 to 1; `finer` is how many pixels take the place of one.
    Routine Draw(Rect part, float finer);

    std::shared_ptr<const PdfDocument> document;
    int page = 0;
    glm::ivec2 pixels{0};
    Ref<Object> detail;
    Rect shown;
    float shownFiner = 1;
    RoutineHandle drawing;
};

} // namespace lumora
