#include "media/overlays/PdfDocument.h"

#include "engine/base/HelperProgram.h"
#include "engine/base/Workers.h"
#include "media/overlays/PdfSheet.h"

#include <cstring>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

namespace lumora {

static void WaitForDrawer(HelperProgram& drawer, const std::stop_token& stop) {
    // Other jobs should not wait for a page that keeps the program busy.
    Workers::Pause pause;
    int signal = 0;
    while (!drawer.HasEnded(signal)) {
        if (stop.stop_requested()) throw std::runtime_error("it is no longer wanted");
        std::this_thread::sleep_for(std::chrono::milliseconds(4));
    }
    if (signal) throw Failed(Failure::Kind::Damaged, "or too much work to draw");
}

/// Servers answer with a web page where a document is missing.
static bool BeginsAsPdf(int file) {
    std::string start(1024, '\0');
    ssize_t size = pread(file, start.data(), start.size(), 0);
    return size <= 0 || start.find("%PDF") != start.npos;
}

std::shared_ptr<const PdfDocument> PdfDocument::OnDisk(const Path& file) {
    int opened = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (opened < 0) throw Failed(Failure::OfSystem(errno));
    return std::shared_ptr<const PdfDocument>(new PdfDocument(opened));
}

PdfDocument::~PdfDocument() {
    if (!memory) close(file);
}

PdfDocument::Page PdfDocument::RenderPage(int index, std::stop_token stop) const {
    return Render({.page = index}, stop);
}

Image PdfDocument::RenderPart(int index, int height, const Rect& part, float zoom, std::stop_token stop) const {
    glm::ivec2 corner(glm::round(glm::vec2(part.min.x, float(height) - part.Max().y) * zoom));
    glm::ivec2 size(glm::round(part.size * zoom));
    PdfSheet sheet{
        .page = index, .zoom = zoom, .left = corner.x, .top = corner.y, .partWidth = size.x, .partHeight = size.y};
    return Render(sheet, stop).picture;
}

PdfDocument::Page PdfDocument::Render(const PdfSheet& wanted, const std::stop_token& stop) const {
    PdfSheet sheet = wanted;
    MemoryFile answer(std::string_view(reinterpret_cast<const char*>(&sheet), sizeof sheet));
    HelperProgram drawer;
    drawer.Start("lumora-draw-page", file, answer.Number());
    WaitForDrawer(drawer, stop);

    constexpr size_t mostPixels = size_t(PdfSheet::longestSide) * PdfSheet::longestSide;
    std::string drawn = answer.Content(sizeof sheet + 4 * mostPixels);
    if (drawn.size() >= sizeof sheet) std::memcpy(&sheet, drawn.data(), sizeof sheet);
    if (sheet.locked) throw Failed(Failure::Kind::Password);
    if (sheet.pageCount < 1)
        throw Failed(BeginsAsPdf(file) ? Failure::Kind::Damaged : Failure::Kind::UnknownKind,
                     "Failed to open PDF document");
    auto fits = [](int side) { return side > 0 && side <= PdfSheet::longestSide; };
    size_t bytes = fits(sheet.width) && fits(sheet.height) ? 4 * size_t(sheet.width) * size_t(sheet.height) : 0;
    if (bytes == 0 || drawn.size() < sizeof sheet + bytes)
        throw Failed(Failure::Kind::Damaged, "The page can't be drawn");
    Page page{Image(sheet.width, sheet.height), sheet.pageCount};
    std::memcpy(page.picture.pixels.data(), drawn.data() + sizeof sheet, bytes);
    return page;
}

} // namespace lumora
