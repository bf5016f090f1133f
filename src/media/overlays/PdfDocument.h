#pragma once

#include "engine/base/MemoryFile.h"
#include "engine/graphics/Image.h"

#include <stop_token>

namespace lumora {

/// One document, for workers. Some keep whoever draws them busy for ever, so each page is drawn by a program of its
/// own, which can be ended.
class PdfDocument {
public:
    explicit PdfDocument(std::string_view bytes) : file(bytes) {}

    struct Page {
        Image picture;
        int ofPages;
    };
    /// Counted from 0. Equally sharp whatever its size on paper. Throws std::runtime_error with the reason.
    Page RenderPage(int index, std::stop_token stop = {}) const;

private:
    MemoryFile file;
};

} // namespace lumora
