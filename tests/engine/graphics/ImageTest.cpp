#include "engine/graphics/Image.h"

#include <gif_lib.h>
#include <gtest/gtest.h>
#include <jpeglib.h>
#include <webp/encode.h>

#include <random>
#include <thread>

namespace lumora {
namespace {

using Pixel = std::array<int, 4>;

constexpr int width = 64, height = 32;

/// Red and blue in the top half, green and another colour below. The top row comes first, as in files.
std::vector<uint8_t> FourFields(Pixel lowerRight) {
    std::vector<uint8_t> pixels;
    const Pixel fields[] = {{255, 0, 0, 255}, {0, 0, 255, 255}, {0, 255, 0, 255}, lowerRight};
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            for (int value : fields[y / (height / 2) * 2 + x / (width / 2)]) pixels.push_back(uint8_t(value));
    return pixels;
}

std::string Jpeg(const std::vector<uint8_t>& pixels, int width, int height, bool fourInks = false) {
    jpeg_compress_struct info{};
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    uint8_t* buffer = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&info, &buffer, &size);
    info.image_width = width;
    info.image_height = height;
    info.input_components = 4;
    info.in_color_space = fourInks ? JCS_CMYK : JCS_EXT_RGBA;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, 95, true);
    jpeg_start_compress(&info, true);
    for (int y = 0; y < height; y++) {
        auto* row = const_cast<uint8_t*>(&pixels[size_t(y) * width * 4]);
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    std::string file(reinterpret_cast<char*>(buffer), size);
    free(buffer);
    return file;
}

std::string Webp(const std::vector<uint8_t>& pixels) {
    uint8_t* buffer = nullptr;
    size_t size = WebPEncodeLosslessRGBA(pixels.data(), width, height, width * 4, &buffer);
    std::string file(reinterpret_cast<char*>(buffer), size);
    WebPFree(buffer);
    return file;
}

/// The fields with the colours 0 to 3, the last one transparent. The file is interlaced.
std::string Gif() {
    std::string file;
    int error;
    GifFileType* gif = EGifOpen(
        &file,
        [](GifFileType* gif, const GifByteType* bytes, int count) {
            static_cast<std::string*>(gif->UserData)->append(reinterpret_cast<const char*>(bytes), count);
            return count;
        },
        &error);
    GifColorType colours[] = {{255, 0, 0}, {0, 0, 255}, {0, 255, 0}, {255, 255, 255}};
    ColorMapObject* map = GifMakeMapObject(4, colours);
    EGifSetGifVersion(gif, true);
    EGifPutScreenDesc(gif, width, height, 2, 0, map);
    GifByteType control[4];
    GraphicsControlBlock block{.TransparentColor = 3};
    EGifGCBToExtension(&block, control);
    EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, 4, control);
    EGifPutImageDesc(gif, 0, 0, width, height, true, nullptr);
    const int starts[] = {0, 4, 2, 1}, steps[] = {8, 8, 4, 2};
    for (int pass = 0; pass < 4; pass++)
        for (int y = starts[pass]; y < height; y += steps[pass]) {
            GifPixelType line[width];
            for (int x = 0; x < width; x++) line[x] = GifPixelType(y / (height / 2) * 2 + x / (width / 2));
            EGifPutLine(gif, line, width);
        }
    GifFreeMapObject(map);
    EGifCloseFile(gif, &error);
    return file;
}

Image FromRows(const std::vector<uint8_t>& rows) {
    Image image(width, height);
    for (int y = 0; y < height; y++)
        std::copy_n(&rows[size_t(y) * width * 4], width * 4, image.Pixel(0, height - 1 - y));
    return image;
}

void ExpectPixel(const Image& image, int x, int y, Pixel expected, const std::string& what) {
    const uint8_t* pixel = image.Pixel(x, y);
    for (int channel = 0; channel < 4; channel++)
        EXPECT_NEAR(pixel[channel], expected[channel], 4) << what << ", pixel " << x << "," << y << ":" << channel;
}

Failure::Kind ReasonOf(const std::string& file) {
    try {
        DecodeImage(file);
        return Failure::Kind::None;
    } catch (const Failed& error) {
        return error.failure.kind;
    }
}

TEST(Image, EveryKindOfFileShowsTheSamePicture) {
    Pixel solid{255, 255, 255, 255}, faint{255, 255, 255, 128}, none{0, 0, 0, 0};
    struct {
        const char* kind;
        std::string file;
        Pixel lowerRight;
    } files[] = {
        {"JPEG", Jpeg(FourFields(solid), width, height), solid},
        {"WebP", Webp(FourFields(faint)), {128, 128, 128, 128}},
        {"GIF", Gif(), none},
        {"PNG", EncodePng(FromRows(FourFields({128, 128, 128, 128}))), {128, 128, 128, 128}},
    };
    for (auto& [kind, file, lowerRight] : files) {
        EXPECT_EQ(ReadImageSize(file), glm::ivec2(width, height)) << kind;
        Image image = DecodeImage(file);
        ASSERT_EQ(glm::ivec2(image.width, image.height), glm::ivec2(width, height)) << kind;
        // The picture's bottom row is first.
        ExpectPixel(image, 5, height - 4, {255, 0, 0, 255}, kind);
        ExpectPixel(image, width - 5, height - 4, {0, 0, 255, 255}, kind);
        ExpectPixel(image, 5, 3, {0, 255, 0, 255}, kind);
        ExpectPixel(image, width - 5, 3, lowerRight, kind);

        Image small = DecodeImage(file, width / 4);
        ASSERT_LE(std::max(small.width, small.height), width / 4) << kind;
        ExpectPixel(small, 1, small.height - 2, {255, 0, 0, 255}, kind);
        ExpectPixel(small, small.width - 2, 1, lowerRight, kind);

        EXPECT_EQ(ReasonOf(file.substr(0, file.size() / 2)), Failure::Kind::Damaged) << "half a " << kind;
    }
}

TEST(Image, PrintersPicturesHaveTheirColours) {
    // CMYK is stored inverted, so 255 stands for no ink. Full magenta and yellow without cyan give red.
    std::vector<uint8_t> red;
    for (int i = 0; i < width * height; i++) red.insert(red.end(), {255, 0, 0, 255});
    ExpectPixel(DecodeImage(Jpeg(red, width, height, true)), 9, 9, {255, 0, 0, 255}, "CMYK");
}

TEST(Image, PhotographsStandUpright) {
    // The camera was turned, so the top of the scene is at the right edge. Upright, the picture has green and red above
    // white and blue.
    std::string exif("\xff\xe1\0\x22"
                     "Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0",
                     36);
    std::string file = Jpeg(FourFields({255, 255, 255, 255}), width, height).insert(2, exif);
    EXPECT_EQ(ReadImageSize(file), glm::ivec2(height, width));
    Image image = DecodeImage(file);
    ASSERT_EQ(glm::ivec2(image.width, image.height), glm::ivec2(height, width));
    ExpectPixel(image, 5, width - 6, {0, 255, 0, 255}, "upper left");
    ExpectPixel(image, height - 6, width - 6, {255, 0, 0, 255}, "upper right");
    ExpectPixel(image, 5, 5, {255, 255, 255, 255}, "lower left");
    ExpectPixel(image, height - 6, 5, {0, 0, 255, 255}, "lower right");
}

TEST(Image, AVeryWideJpegComesOutSmaller) {
    std::string file = Jpeg(std::vector<uint8_t>(20000 * 40 * 4, 200), 20000, 40);
    EXPECT_EQ(ReadImageSize(file), glm::ivec2(20000, 40));
    Image image = DecodeImage(file);
    EXPECT_EQ(glm::ivec2(image.width, image.height), glm::ivec2(7500, 15));
    Image tiny = DecodeImage(file, 100);
    EXPECT_EQ(glm::ivec2(tiny.width, tiny.height), glm::ivec2(100, 1));
    ExpectPixel(tiny, 99, 0, {200, 200, 200, 255}, "shrunk");
}

TEST(Image, WhatIsNoPictureSaysSo) {
    EXPECT_EQ(ReasonOf(""), Failure::Kind::Damaged);
    EXPECT_EQ(ReasonOf("<html>Not found</html>"), Failure::Kind::UnknownKind);
    for (std::string start : {"\xff\xd8\xff", "\x89PNG\r\n\x1a\n", "RIFF0000WEBP", "GIF89a"}) {
        EXPECT_EQ(ReasonOf(start), Failure::Kind::Damaged);
        EXPECT_NE(ReasonOf(start + std::string(500, 'x')), Failure::Kind::None);
        EXPECT_THROW(ReadImageSize(start), std::runtime_error);
    }
}

TEST(Image, DamagedFilesDoNoHarm) {
    auto pixels = FourFields({128, 128, 128, 128});
    std::mt19937 random(7);
    for (const std::string& file : {Jpeg(pixels, width, height), Webp(pixels), Gif(), EncodePng(FromRows(pixels))})
        for (int round = 0; round < 200; round++) {
            std::string damaged = file;
            for (int i = 0; i < 3; i++) damaged[12 + random() % (file.size() - 12)] = char(random());
            try {
                Image image = DecodeImage(damaged, 64);
                EXPECT_LE(std::max(image.width, image.height), 64);
            } catch (const std::runtime_error&) {
            }
        }
}

TEST(Image, ManyThreadsDecodeAtOnce) {
    std::string files[] = {Jpeg(FourFields({9, 9, 9, 255}), width, height), Webp(FourFields({9, 9, 9, 255})), Gif()};
    std::vector<std::jthread> threads;
    std::atomic<int> wrong = 0;
    for (int i = 0; i < 6; i++)
        threads.emplace_back([&, i] {
            for (int round = 0; round < 20; round++) {
                Image image = DecodeImage(files[i % 3]);
                if (image.Pixel(5, 3)[1] < 250) wrong++;
            }
        });
    threads.clear();
    EXPECT_EQ(wrong, 0);
}

} // namespace
} // namespace lumora
