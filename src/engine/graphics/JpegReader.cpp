#include "engine/graphics/ImageReaders.h"

#include <cstdio>
#include <jerror.h>
#include <jpeglib.h>

namespace lumora {

namespace {

/// How the camera was held, by the number that it wrote into the file: 1 is upright.
int ReadOrientation(std::string_view exif) {
    constexpr std::string_view start("Exif\0\0", 6);
    if (!exif.starts_with(start)) return 1;
    exif.remove_prefix(start.size());
    bool littleEndian = exif.starts_with("II");
    auto read = [&](size_t at, size_t bytes) {
        size_t value = 0;
        for (size_t i = 0; i < bytes && at + bytes <= exif.size(); i++)
            value = value << 8 | uint8_t(exif[littleEndian ? at + bytes - 1 - i : at + i]);
        return value;
    };
    size_t directory = read(4, 4);
    for (size_t i = 0, count = read(directory, 2); i < count; i++)
        if (size_t entry = directory + 2 + i * 12; read(entry, 2) == 0x112) {
            size_t orientation = read(entry + 8, 2);
            return orientation >= 1 && orientation <= 8 ? int(orientation) : 1;
        }
    return 1;
}

bool LiesOnItsSide(int orientation) { return orientation >= 5; }

Image Upright(Image image, int orientation) {
    if (orientation == 1) return image;
    bool swap = LiesOnItsSide(orientation);
    bool fromRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
    bool fromBelow = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
    Image turned(swap ? image.height : image.width, swap ? image.width : image.height);
    for (int y = 0; y < turned.height; y++) // counted from the top, as the numbers are meant
        for (int x = 0; x < turned.width; x++) {
            int column = swap ? y : x, row = swap ? x : y;
            if (fromRight) column = image.width - 1 - column;
            if (fromBelow) row = image.height - 1 - row;
            std::copy_n(image.Pixel(column, image.height - 1 - row), 4, turned.Pixel(x, turned.height - 1 - y));
        }
    return turned;
}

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
        // Small faults are tolerated; a picture that ends too early is not.
        errors.emit_message = [](j_common_ptr common, int level) {
            auto& reader = *static_cast<JpegReader*>(common->client_data);
            if (level >= 0) return;
            if (common->err->msg_code == JWRN_JPEG_EOF) reader.ended = true;
            if (common->err->msg_code == JWRN_HIT_MARKER && reader.ended)
                reader.calls.Fail("the JPEG picture is cut off");
        };
        jpeg_create_decompress(&info);
        // A progressive picture is held in memory whole, and each of its scans goes over all of it.
        info.mem->max_memory_to_use = 256 << 20;
        progress.progress_monitor = [](j_common_ptr common) {
            auto& reader = *static_cast<JpegReader*>(common->client_data);
            if (reader.info.input_scan_number > reader.MostScans())
                reader.calls.Fail("the JPEG picture has too many scans");
        };
        info.progress = &progress;
    }
    explicit JpegReader(std::string_view data) : JpegReader() {
        calls.Run([&] {
            jpeg_mem_src(&info, reinterpret_cast<const uint8_t*>(data.data()), data.size());
            jpeg_save_markers(&info, JPEG_APP0 + 1, 0xffff);
            jpeg_read_header(&info, true);
        });
        for (auto* marker = info.marker_list; marker && orientation == 1; marker = marker->next)
            orientation = ReadOrientation({reinterpret_cast<const char*>(marker->data), marker->data_length});
    }
    ~JpegReader() { jpeg_destroy_decompress(&info); }

    glm::ivec2 Size() const {
        glm::ivec2 size(info.image_width, info.image_height);
        return LiesOnItsSide(orientation) ? glm::ivec2(size.y, size.x) : size;
    }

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
        return Upright(rows.Take(), orientation);
    }

private:
    /// The library can shrink a picture while it decodes, in steps of an eighth, which saves time.
    void ChooseScale(int largestSide) {
        info.scale_denom = 8;
        for (info.scale_num = 8; info.scale_num > 1; info.scale_num--) {
            jpeg_calc_output_dimensions(&info);
            if (std::max(info.output_width, info.output_height) <= unsigned(largestSide)) return;
        }
    }
    /// Each scan takes time for the whole picture, so a large one may have fewer. Usual ones have up to 18.
    int MostScans() const {
        constexpr double mostPixels = 800e6;
        return int(std::clamp(mostPixels / info.image_width / info.image_height, 20.0, 100.0));
    }
    /// Pictures for printers store the light that each ink lets through: this turns them into red, green and blue.
    void InksToLight(uint8_t* row) const {
        for (unsigned x = 0; x < info.output_width; x++, row += 4) {
            for (int ink = 0; ink < 3; ink++) row[ink] = uint8_t(row[ink] * row[3] / 255);
            row[3] = 255;
        }
    }

    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    jpeg_progress_mgr progress{};
    JumpingCalls calls;
    bool ended = false;
    int orientation = 1;
};

} // namespace

Image ReadJpeg(std::string_view data, int largestSide) { return JpegReader(data).Read(largestSide); }
glm::ivec2 ReadJpegSize(std::string_view data) { return JpegReader(data).Size(); }

} // namespace lumora
