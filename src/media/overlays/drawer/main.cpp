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
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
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

std::unique_ptr<poppler::document> OpenInput() {
    struct stat about {};
    if (fstat(STDIN_FILENO, &about) != 0 || about.st_size <= 0 || about.st_size > INT32_MAX) return nullptr;
    void* bytes = mmap(nullptr, size_t(about.st_size), PROT_READ, MAP_PRIVATE, STDIN_FILENO, 0);
    if (bytes == MAP_FAILED) return nullptr;
    std::unique_ptr<poppler::document> document(
        poppler::document::load_from_raw_data(static_cast<const char*>(bytes), int(about.st_size)));
    return document && !document->is_locked() ? std::move(document) : nullptr;
}

poppler::image Draw(const poppler::document& document, int index) {
    constexpr double pointsPerInch = 72;
    std::unique_ptr<poppler::page> page(document.create_page(index));
    double side = page ? std::max(page->page_rect().width(), page->page_rect().height()) : 0;
    if (side < 1) return {};
    poppler::page_renderer renderer;
    renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
    renderer.set_image_format(poppler::image::format_rgb24);
    // The library may round the size up.
    double resolution = pointsPerInch * (PdfSheet::longestSide - 1) / side;
    return renderer.render_page(page.get(), resolution, resolution);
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
    sheet.pageCount = document->pages();
    poppler::image drawn = Draw(*document, sheet.page);
    if (drawn.is_valid()) {
        std::vector<char> pixels = PixelsOf(drawn);
        sheet.width = drawn.width();
        sheet.height = drawn.height();
        WriteAt(sizeof sheet, pixels.data(), pixels.size());
    }
    WriteAt(0, reinterpret_cast<const char*>(&sheet), sizeof sheet);
    _exit(0);
}
