/*
 * Compresses a picture into a JPEG file in memory, with the library's fatal errors turned into
 * exceptions by JumpingCalls.
 */
#include "engine/graphics/JpegWriter.h"

#include "engine/graphics/ImageReaders.h"

#include <cstdio>
#include <jpeglib.h>

namespace lumora {

namespace {

// Lives outside the call to Run, since longjmp would skip its destructor; so the library's memory
// is freed after a failure too.
struct JpegWriting {
    JpegWriting() {
        info.err = jpeg_std_error(&errors);
        info.client_data = &calls;
        errors.error_exit = [](j_common_ptr common) {
            static_cast<JumpingCalls*>(common->client_data)->Fail("the JPEG picture could not be made");
        };
    }
    ~JpegWriting() {
        jpeg_destroy_compress(&info);
        // jpeg_mem_dest allocates this buffer with malloc and leaves it to its caller.
        free(bytes);
    }

    jpeg_compress_struct info{};
    jpeg_error_mgr errors{};
    JumpingCalls calls;
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
};

} // namespace

std::string EncodeJpeg(const Image& image, int quality) {
    JpegWriting jpeg;
    jpeg.calls.Run([&] {
        jpeg_compress_struct& info = jpeg.info;
        jpeg_create_compress(&info);
        jpeg_mem_dest(&info, &jpeg.bytes, &jpeg.size);
        info.image_width = JDIMENSION(image.width);
        info.image_height = JDIMENSION(image.height);
        info.input_components = 4;
        // The fourth byte is skipped, so transparent pixels keep their multiplied, darker colours.
        info.in_color_space = JCS_EXT_RGBX;
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, quality, TRUE);
        jpeg_start_compress(&info, TRUE);
        // JPEG wants the top row first, which is stored last here.
        for (int y = image.height - 1; y >= 0; y--) {
            auto* row = const_cast<JSAMPLE*>(image.Pixel(0, y));
            jpeg_write_scanlines(&info, &row, 1);
        }
        jpeg_finish_compress(&info);
    });
    return {reinterpret_cast<const char*>(jpeg.bytes), jpeg.size};
}

} // namespace lumora
