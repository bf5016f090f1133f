#include "engine/graphics/ImageReaders.h"

#include <gif_lib.h>

#include <cstring>

namespace lumora {

namespace {

class GifReader {
public:
    explicit GifReader(std::string_view data) : rest(data) {
        int error = 0;
        gif = DGifOpen(
            this,
            [](GifFileType* gif, GifByteType* to, int size) {
                std::string_view& rest = static_cast<GifReader*>(gif->UserData)->rest;
                size_t count = std::min(rest.size(), size_t(size));
                std::memcpy(to, rest.data(), count);
                rest.remove_prefix(count);
                return int(count);
            },
            &error);
        if (!gif) Damaged(error);
    }
    ~GifReader() { DGifCloseFile(gif, nullptr); }

    Image Read(int largestSide) {
        if (gif->SWidth <= 0 || gif->SHeight <= 0) Damaged(D_GIF_ERR_NO_IMAG_DSCR);
        if (size_t(gif->SWidth) * gif->SHeight > size_t(1) << 26)
            throw std::runtime_error("the GIF picture is too large");
        std::vector<uint8_t> canvas(size_t(gif->SWidth) * gif->SHeight * 4);
        FindPicture();
        DrawPicture(canvas);

        RowWriter rows(gif->SWidth, gif->SHeight, largestSide);
        size_t rowSize = size_t(gif->SWidth) * 4;
        for (int y = 0; y < gif->SHeight; y++) {
            std::memcpy(rows.Next(), &canvas[rowSize * y], rowSize);
            rows.Done(true);
        }
        return rows.Take();
    }

private:
    [[noreturn]] static void Damaged(int error) {
        const char* reason = GifErrorString(error);
        throw std::runtime_error(std::string("the GIF picture is damaged: ") + (reason ? reason : "unknown error"));
    }
    void Check(int result) const {
        if (result == GIF_ERROR) Damaged(gif->Error);
    }

    /// Reads on to the first picture, and which colour is transparent in it.
    void FindPicture() {
        for (;;) {
            GifRecordType type;
            Check(DGifGetRecordType(gif, &type));
            if (type == IMAGE_DESC_RECORD_TYPE) return Check(DGifGetImageDesc(gif));
            if (type == TERMINATE_RECORD_TYPE) Damaged(D_GIF_ERR_NO_IMAG_DSCR);
            if (type != EXTENSION_RECORD_TYPE) continue;
            int code;
            GifByteType* block;
            Check(DGifGetExtension(gif, &code, &block));
            GraphicsControlBlock control;
            if (block && code == GRAPHICS_EXT_FUNC_CODE && DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK)
                transparent = control.TransparentColor;
            while (block) Check(DGifGetExtensionNext(gif, &block));
        }
    }

    void DrawPicture(std::vector<uint8_t>& canvas) {
        const GifImageDesc& place = gif->Image;
        const ColorMapObject* colours = place.ColorMap ? place.ColorMap : gif->SColorMap;
        if (!colours) Damaged(D_GIF_ERR_NO_COLOR_MAP);
        std::vector<GifPixelType> line(place.Width);
        // Interlaced ones send every 8th row, then those between, ever finer.
        static constexpr int starts[] = {0, 4, 2, 1}, steps[] = {8, 8, 4, 2};
        for (int pass = 0; pass < (place.Interlace ? 4 : 1); pass++)
            for (int y = place.Interlace ? starts[pass] : 0; y < place.Height; y += place.Interlace ? steps[pass] : 1) {
                Check(DGifGetLine(gif, line.data(), place.Width));
                DrawLine(canvas, line, place.Left, place.Top + y, *colours);
            }
    }

    void DrawLine(std::vector<uint8_t>& canvas, const std::vector<GifPixelType>& line, int left, int y,
                  const ColorMapObject& colours) const {
        if (y < 0 || y >= gif->SHeight) return;
        for (int i = 0; i < int(line.size()); i++) {
            int x = left + i;
            if (x < 0 || x >= gif->SWidth || line[i] == transparent || line[i] >= colours.ColorCount) continue;
            const GifColorType& colour = colours.Colors[line[i]];
            uint8_t* pixel = &canvas[(size_t(y) * gif->SWidth + x) * 4];
            pixel[0] = colour.Red, pixel[1] = colour.Green, pixel[2] = colour.Blue, pixel[3] = 255;
        }
    }

    std::string_view rest;
    GifFileType* gif = nullptr;
    int transparent = NO_TRANSPARENT_COLOR;
};

} // namespace

Image ReadGif(std::string_view data, int largestSide) { return GifReader(data).Read(largestSide); }

} // namespace lumora
