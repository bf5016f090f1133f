/*
 * Decodes a PNG picture from memory with libpng and passes its rows to a RowWriter, which makes
 * the Image. Read first has libpng turn each kind of pixel into four bytes, then takes plain
 * pictures row by row and interlaced ones through a buffer of the whole picture. Calls that parse
 * data run inside `calls`, where the error callback reports failures.
 */
#include "engine/graphics/ImageReaders.h"

#include <png.h>

#include <cstring>

namespace lumora {

namespace {

class PngReader {
public:
    explicit PngReader(std::string_view data) : rest(data) {
        // The callbacks are plain C functions and can't capture, so they get the reader back from
        // the pointer given here. Warnings are dropped.
        png = png_create_read_struct(
            PNG_LIBPNG_VER_STRING, this,
            [](png_structp png, const char* text) { Self(png_get_error_ptr(png)).calls.Fail(text); },
            [](png_structp, const char*) {});
        info = png_create_info_struct(png);
        png_set_read_fn(png, this, [](png_structp png, uint8_t* to, size_t size) {
            std::string_view& rest = Self(png_get_io_ptr(png)).rest;
            // png_error doesn't return, so the copy below never reads past the end.
            if (rest.size() < size) png_error(png, "the PNG picture is cut off");
            std::memcpy(to, rest.data(), size);
            rest.remove_prefix(size);
        });
    }
    ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }

    Image Read(int largestSide) {
        int passes = 1;
        calls.Run([&] {
            png_read_info(png, info);
            png_set_expand(png);
            png_set_scale_16(png);
            png_set_gray_to_rgb(png);
            // Pictures without alpha get an opaque 255 after blue. Together with the expansions
            // above, a row is then width * 4 bytes, on which ReadInterlaced relies.
            png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
            passes = png_set_interlace_handling(png);
            // Must follow the transformations and come before the first row, as it puts them into
            // effect.
            png_read_update_info(png, info);
        });
        int width = int(png_get_image_width(png, info)), height = int(png_get_image_height(png, info));
        RowWriter rows(width, height, largestSide);
        if (passes > 1) {
            ReadInterlaced(rows, width, height, passes);
            return rows.Take();
        }
        for (int y = 0; y < height; y++) {
            uint8_t* row = rows.Next();
            calls.Run([&] { png_read_row(png, row, nullptr); });
            rows.Done(false);
        }
        return rows.Take();
    }

private:
    static PngReader& Self(void* pointer) { return *static_cast<PngReader*>(pointer); }

    /// The rows of an interlaced picture come several times, each time finer: the whole picture must be in memory.
    void ReadInterlaced(RowWriter& rows, int width, int height, int passes) {
        size_t rowSize = size_t(width) * 4;
        // The limit is 134,217,728 bytes: 8192 by 4096 pixels just fit, and one more row is too
        // much.
        if (rowSize * height > size_t(1) << 27) throw Failed(Failure::Kind::TooLarge, "an interlaced PNG picture");
        std::vector<uint8_t> whole(rowSize * height);
        // Each pass must get the same rows again, since libpng adds its pixels to those the
        // earlier passes left there.
        for (int pass = 0; pass < passes; pass++)
            for (int y = 0; y < height; y++) calls.Run([&] { png_read_row(png, &whole[rowSize * y], nullptr); });
        for (int y = 0; y < height; y++) {
            std::memcpy(rows.Next(), &whole[rowSize * y], rowSize);
            rows.Done(false);
        }
    }

    // What libpng hasn't read yet. It is a view, so the caller's data must outlive the reader.
    std::string_view rest;
    png_structp png = nullptr;
    png_infop info = nullptr;
    JumpingCalls calls;
};

} // namespace

Image ReadPng(std::string_view data, int largestSide) { return PngReader(data).Read(largestSide); }

} // namespace lumora
