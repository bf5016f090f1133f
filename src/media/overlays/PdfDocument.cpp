#include "media/overlays/PdfDocument.h"

#include <poppler-document.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>

namespace lumora {

PdfDocument::PdfDocument(std::string file) : bytes(std::move(file)) {
    static std::once_flag quiet;
    std::call_once(quiet, [] { poppler::set_debug_error_function([](const std::string&, void*) {}, nullptr); });
    document.reset(poppler::document::load_from_raw_data(bytes.data(), int(bytes.size())));
    if (!document || document->is_locked() || (pageCount = document->pages()) < 1)
        throw std::runtime_error("Failed to open PDF document");
}

PdfDocument::~PdfDocument() = default;

Image PdfDocument::RenderPage(int index) {
    constexpr double longestSide = 1600, pointsPerInch = 72;
    std::scoped_lock alone(rendering);
    std::unique_ptr<poppler::page> page(document->create_page(index));
    double side = page ? std::max(page->page_rect().width(), page->page_rect().height()) : 0;
    poppler::page_renderer renderer;
    renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
    renderer.set_image_format(poppler::image::format_rgb24);
    double resolution = pointsPerInch * longestSide / side;
    poppler::image drawn = side >= 1 ? renderer.render_page(page.get(), resolution, resolution) : poppler::image();
    if (!drawn.is_valid()) throw std::runtime_error("The page can't be drawn");

    Image picture(drawn.width(), drawn.height());
    auto to = picture.pixels.begin();
    for (int y = drawn.height() - 1; y >= 0; y--) {
        const char* from = drawn.const_data() + size_t(y) * size_t(drawn.bytes_per_row());
        for (int x = 0; x < drawn.width(); x++, from += 3) {
            to = std::copy_n(from, 3, to);
            *to++ = 255;
        }
    }
    return picture;
}

} // namespace lumora
