#pragma once

#include "engine/base/Files.h"
#include "engine/base/MemoryFile.h"
#include "engine/graphics/Image.h"

#include <memory>
#include <stop_token>

namespace lumora {

struct PdfSheet;

/// A PDF document, for workers. Some documents keep the library busy for ever: so a page is drawn by a separate
/// program, which can be ended.
class PdfDocument {
public:
    explicit PdfDocument(std::string_view bytes)
        : memory(std::make_unique<MemoryFile>(bytes)), file(memory->Number()) {}
    /// A document on the disk, of any size: for each page only the parts are read that it needs. Throws Failed.
    static std::shared_ptr<const PdfDocument> OnDisk(const Path& file);
    PdfDocument(const PdfDocument&) = delete;
    PdfDocument& operator=(const PdfDocument&) = delete;
    ~PdfDocument();

    struct Page {
        Image picture;
        int ofPages;
    };
    /// The page's index counts from 0. The picture is equally sharp whatever the page's size on paper. Throws
    /// std::runtime_error with the reason.
    Page RenderPage(int index, std::stop_token stop = {}) const;
    /// Draws a part of the page `zoom` times as large. The part counts the pixels of the whole page's picture, which is
    /// `height` pixels high, from its lower left.
    Image RenderPart(int index, int height, const Rect& part, float zoom, std::stop_token stop = {}) const;

private:
    explicit PdfDocument(int file) : file(file) {}
    Page Render(const PdfSheet& wanted, const std::stop_token& stop) const;

    /// Null for a document on the disk.
    std::unique_ptr<MemoryFile> memory;
    int file;
};

} // namespace lumora
