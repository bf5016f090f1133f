#include "engine/graphics/ImageReaders.h"

#include <cstdio>
#include <jerror.h>
#include <jpeglib.h>

namespace lumora {

namespace {

class JpegReader {
public:
    JpegReader() {
        info.err = jpeg_std_error(&errors);
        info.client_data = this;
        errors.error_exit = [](j_common_ptr common) {
            char text[JMSG_LENGTH_MAX];
            common->err->format_message(common, text);
            static_cast<JpegReader*>(common->client_data)->calls.Fail(text);
        };
        // Small faults are forgiven; a picture that ends too early is not.
        errors.emit_message = [](j_common_ptr common, int level) {
            auto& reader = *static_cast<JpegReader*>(common->client_data);
            if (level >= 0) return;
            if (common->err->msg_code == JWRN_JPEG_EOF) reader.ended = true;
            if (common->err->msg_code == JWRN_HIT_MARKER && reader.ended)
                reader.calls.Fail("the JPEG picture is cut off");
        };
        jpeg_create_decompress(&info);
    }
    explicit JpegReader(std::string_view data) : JpegReader() {
        calls.Run([&] {
            jpeg_mem_src(&info, reinterpret_cast<const uint8_t*>(data.data()), data.size());
            jpeg_read_header(&info, true);
        });
    }
    ~JpegReader() { jpeg_destroy_decompress(&info); }

    glm::ivec2 Size() const { return {info.image_width, info.image_height}; }

    Image Read(int largestSide) {
        bool fourInks = info.jpeg_color_space == JCS_CMYK || info.jpeg_color_space == JCS_YCCK;
        info.out_color_space = fourInks ? JCS_CMYK : JCS_EXT_RGBA;
        ChooseScale(largestSide);
        calls.Run([&] { jpeg_start_decompress(&info); });
        RowWriter rows(info.output_width, info.output_height, largestSide);
        while (info.output_scanline < info.output_height) {
            uint8_t* row = rows.Next();
            calls.Run([&] { jpeg_read_scanlines(&info, &row, 1); });
            if (fourInks) InksToLight(row);
            rows.Done(true);
        }
        return rows.Take();
    }

private:
    /// The library leaves out what isn't needed already while it decodes, in steps of an eighth.
    void ChooseScale(int largestSide) {
        info.scale_denom = 8;
        for (info.scale_num = 8; info.scale_num > 1; info.scale_num--) {
            jpeg_calc_output_dimensions(&info);
            if (std::max(info.output_width, info.output_height) <= unsigned(largestSide)) return;
        }
    }
    /// Printers' pictures are stored as the light that each ink lets through.
    void InksToLight(uint8_t* row) const {
        for (unsigned x = 0; x < info.output_width; x++, row += 4) {
            for (int ink = 0; ink < 3; ink++) row[ink] = uint8_t(row[ink] * row[3] / 255);
            row[3] = 255;
        }
    }

    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    JumpingCalls calls;
    bool ended = false;
};

} // namespace

Image ReadJpeg(std::string_view data, int largestSide) { return JpegReader(data).Read(largestSide); }
glm::ivec2 ReadJpegSize(std::string_view data) { return JpegReader(data).Size(); }

} // namespace lumora
