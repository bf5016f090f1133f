#pragma once

#include "engine/graphics/Image.h"

#include <memory>
#include <mutex>
#include <string>

namespace poppler {
class document;
}

namespace lumora {

/// One document, for workers. What can't be read or drawn throws.
class PdfDocument {
public:
    explicit PdfDocument(std::string file);
    ~PdfDocument();
    int PageCount() const { return pageCount; }
    /// Counted from 0. Equally sharp whatever its size on paper.
    Image RenderPage(int index);

private:
    std::string bytes;
    std::unique_ptr<poppler::document> document;
    int pageCount = 0;
    std::mutex rendering;
};

} // namespace lumora
