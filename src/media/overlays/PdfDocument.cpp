#include "media/overlays/PdfDocument.h"

#include "engine/base/HelperProgram.h"
#include "engine/base/Workers.h"
#include "media/overlays/PdfSheet.h"

#include <cstring>
#include <thread>

namespace lumora {

static void WaitForDrawer(HelperProgram& drawer, const std::stop_token& stop) {
    // Other jobs should not wait for a page that keeps the program busy.
    Workers::Pause pause;
    int signal = 0;
    while (!drawer.HasEnded(signal)) {
        if (stop.stop_requested()) throw std::runtime_error("it is no longer wanted");
        std::this_thread::sleep_for(std::chrono::milliseconds(4));
    }
    if (signal) throw std::runtime_error("The page is damaged, or too much work to draw");
}

PdfDocument::Page PdfDocument::RenderPage(int index, std::stop_token stop) const {
    PdfSheet sheet{.page = index};
    MemoryFile answer(std::string_view(reinterpret_cast<const char*>(&sheet), sizeof sheet));
    HelperProgram drawer;
    drawer.Start("lumora-draw-page", file.Number(), answer.Number());
    WaitForDrawer(drawer, stop);

    constexpr size_t mostPixels = size_t(PdfSheet::longestSide) * PdfSheet::longestSide;
    std::string drawn = answer.Content(sizeof sheet + 4 * mostPixels);
    if (drawn.size() >= sizeof sheet) std::memcpy(&sheet, drawn.data(), sizeof sheet);
    if (sheet.pageCount < 1) throw std::runtime_error("Failed to open PDF document");
    auto fits = [](int side) { return side > 0 && side <= PdfSheet::longestSide; };
    size_t bytes = fits(sheet.width) && fits(sheet.height) ? 4 * size_t(sheet.width) * size_t(sheet.height) : 0;
    if (bytes == 0 || drawn.size() < sizeof sheet + bytes) throw std::runtime_error("The page can't be drawn");
    Page page{Image(sheet.width, sheet.height), sheet.pageCount};
    std::memcpy(page.picture.pixels.data(), drawn.data() + sizeof sheet, bytes);
    return page;
}

} // namespace lumora
