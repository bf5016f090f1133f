// Draws one page of the PDF document on its standard input for the player that has started this program, writes it to
// the file on its standard output, and ends. A page that crashes the library or keeps it busy costs that page and
// nothing else.
#include "media/overlays/PdfSheet.h"

#include <poppler-document.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>

#include <algorithm>
#include <csignal>
#include <memory>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>
#include <vector>

using namespace lumora;

namespace {

void LimitThisProcess() {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // The player's frames come first.
    setpriority(PRIO_PROCESS, 0, getpriority(PRIO_PROCESS, 0) + 5);
    for (auto [what, most] : {std::pair(RLIMIT_AS, rlim_t(3) << 30), {RLIMIT_CPU, 20}, {RLIMIT_CORE, 0}}) {
        rlimit limit{most, most};
        setrlimit(what, &limit);
    }
}

/// By its name, so that the library reads only what the page needs: the document may be larger than the memory.
std::unique_ptr<poppler::document> OpenInput() {
    return std::unique_ptr<poppler::document>(poppler::document::load_from_file("/proc/self/fd/0"));
}

poppler::image Draw(const poppler::document& document, const PdfSheet& sheet) {
    constexpr double pointsPerInch = 72;
    std::unique_ptr<poppler::page> page(document.create_page(sheet.page));
    double side = page ? std::max(page->page_rect().width(), page->page_rect().height()) : 0;
    if (side < 1) return {};
    poppler::page_renderer renderer;
    renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
    renderer.set_image_format(poppler::image::format_rgb24);
    // The library may round the size up.
    double resolution = sheet.zoom * pointsPerInch * (PdfSheet::longestSide - 1) / side;
    return renderer.render_page(page.get(), resolution, resolution, sheet.left, sheet.top, sheet.partWidth,
                                sheet.partHeight);
}

std::vector<char> PixelsOf(const poppler::image& drawn) {
    std::vector<char> pixels(size_t(drawn.width()) * size_t(drawn.height()) * 4);
    auto to = pixels.begin();
    for (int y = drawn.height(); y-- > 0;) {
        const char* from = drawn.const_data() + size_t(y) * size_t(drawn.bytes_per_row());
        for (int x = 0; x < drawn.width(); x++, from += 3) {
            to = std::copy_n(from, 3, to);
            *to++ = char(255);
        }
    }
    return pixels;
}

void WriteAt(size_t place, const char* bytes, size_t count) {
    for (ssize_t written = 0; count > 0; place += size_t(written), bytes += written, count -= size_t(written))
        if ((written = pwrite(STDOUT_FILENO, bytes, count, off_t(place))) <= 0) _exit(1);
}

} // namespace

int main() {
    LimitThisProcess();
    PdfSheet sheet;
    if (pread(STDOUT_FILENO, &sheet, sizeof sheet, 0) != sizeof sheet) return 1;
    auto document = OpenInput();
    if (!document) return 1;
    sheet.locked = document->is_locked();
    sheet.pageCount = sheet.locked ? 0 : document->pages();
    poppler::image drawn = sheet.locked ? poppler::image() : Draw(*document, sheet);
    if (drawn.is_valid()) {
        std::vector<char> pixels = PixelsOf(drawn);
        sheet.width = drawn.width();
        sheet.height = drawn.height();
        WriteAt(sizeof sheet, pixels.data(), pixels.size());
    }
    WriteAt(0, reinterpret_cast<const char*>(&sheet), sizeof sheet);
    _exit(0);
}
