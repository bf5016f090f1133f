#pragma once

#include "engine/base/MemoryFile.h"
#include "engine/graphics/Image.h"

#include <stop_token>

namespace lumora {

/// A PDF document, for workers. Some documents keep the library busy for ever: so a page is drawn by a separate
/// program, which can be ended.
class PdfDocument {
public:
    explicit PdfDocument(std::string_view bytes) : file(bytes) {}

    struct Page {
        Image picture;
        int ofPages;
    };
    /// The page's index counts from 0. The picture is equally sharp whatever the page's size on paper. Throws
    /// std::runtime_error with the reason.
    Page RenderPage(int index, std::stop_token stop = {}) const;

private:
    MemoryFile file;
};

} // namespace lumora
