/*
 * Recognises a picture by its first bytes, has the reader for that kind decode it, and makes
 * smaller copies or PNG files from pictures in memory. DecodeImage asks ReadImageSize first, so
 * the limits are checked before a reader decodes any pixels. A reader that works row by row, as
 * the JPEG one does, fills a RowWriter: Next and Done in turn for each row from the top, then
 * Take. Colours stay multiplied by the opacity throughout, so HalfOf can average them directly,
 * and EncodePng has to divide them again.
 */
#include "engine/graphics/Image.h"

#include "engine/graphics/ImageReaders.h"

#include <fmt/format.h>
#include <png.h>

#include <cstring>
#include <stdexcept>

namespace lumora {

namespace {

enum class Kind { Unknown, Jpeg, Png, Webp, Gif };

Kind KindOf(std::string_view data) {
    if (data.starts_with("\xff\xd8\xff")) return Kind::Jpeg;
    if (data.starts_with("\x89PNG\r\n\x1a\n")) return Kind::Png;
    // Bytes 4 to 7 hold a length that differs from file to file, so only the words around them are
    // compared.
    if (data.starts_with("RIFF") && data.substr(0, 12).ends_with("WEBP")) return Kind::Webp;
    if (data.starts_with("GIF87a") || data.starts_with("GIF89a")) return Kind::Gif;
    return Kind::Unknown;
}

[[noreturn]] void NoPicture(std::string_view data) {
    if (data.empty()) throw Failed(Failure::Kind::Damaged, "the file is empty");
    throw Failed(Failure::Kind::UnknownKind, "no JPEG, PNG, WebP or GIF picture");
}

// The caller must make sure that four bytes lie at `at`. The casts keep bytes from 0x80 up from
// becoming negative where char is signed.
int BigEndian(std::string_view data, size_t at) {
    return uint8_t(data[at]) << 24 | uint8_t(data[at + 1]) << 16 | uint8_t(data[at + 2]) << 8 | uint8_t(data[at + 3]);
}
int LittleEndian16(std::string_view data, size_t at) { return uint8_t(data[at]) | uint8_t(data[at + 1]) << 8; }

} // namespace

Image DecodeImage(std::string_view data, int largestSide) {
    constexpr double alwaysPixels = 4096 * 4096, mostPixels = 16384 * 16384, mostPerByte = 256;
    constexpr double plainSide = 2048, fullPerByte = 32;
    glm::dvec2 size = ReadImageSize(data);
    // Counted in double, as the product of two large sides would overflow an int.
    double pixels = size.x * size.y, bytes = double(data.size());
    // A file of 100,000 bytes may claim up to 16,777,216 + 25,600,000 = 42,377,216 pixels.
    if (pixels > std::min(mostPixels, alwaysPixels + mostPerByte * bytes))
        throw Failed(Failure::Kind::TooLarge, fmt::format("a picture of {} x {} pixels", size.x, size.y));
    // The same file gets the smaller limit above 4,194,304 + 3,200,000 = 7,394,304 pixels, so 3000
    // x 3000 is already shrunk.
    if (pixels > plainSide * plainSide + fullPerByte * bytes) largestSide = std::min(largestSide, int(plainSide));
    switch (KindOf(data)) {
    case Kind::Jpeg: return ReadJpeg(data, largestSide);
    case Kind::Png: return ReadPng(data, largestSide);
    case Kind::Webp: return ReadWebp(data, largestSide);
    // The reader is a temporary that lives until FirstFrame has returned.
    case Kind::Gif: return FirstFrame(*OpenGif(data), largestSide);
    case Kind::Unknown: break;
    }
    NoPicture(data);
}

glm::ivec2 ReadImageSize(std::string_view data) {
    switch (KindOf(data)) {
    case Kind::Jpeg: return ReadJpegSize(data);
    case Kind::Png:
        if (data.size() < 24) throw Failed(Failure::Kind::Damaged, "a PNG picture");
        return {BigEndian(data, 16), BigEndian(data, 20)};
    case Kind::Webp: return ReadWebpSize(data);
    case Kind::Gif:
        if (data.size() < 10) throw Failed(Failure::Kind::Damaged, "a GIF picture");
        return {LittleEndian16(data, 6), LittleEndian16(data, 8)};
    case Kind::Unknown: break;
    }
    NoPicture(data);
}

// Takes the rounded mean of two by two pixels. An odd last row or column is dropped, so 5 x 3
// becomes 2 x 1; a side of one pixel is read twice instead. The picture must have at least one
// pixel.
Image HalfOf(const Image& image) {
    Image half(std::max(1, image.width / 2), std::max(1, image.height / 2));
    int right = image.width > 1 ? 4 : 0;
    for (int y = 0; y < half.height; y++) {
        const uint8_t *lower = image.Pixel(0, 2 * y), *upper = image.Pixel(0, std::min(2 * y + 1, image.height - 1));
        uint8_t* to = half.Pixel(0, y);
        for (int x = 0; x < half.width; x++, lower += 8, upper += 8, to += 4)
            for (int i = 0; i < 4; i++)
                to[i] = uint8_t((lower[i] + lower[i + right] + upper[i] + upper[i + right] + 2) / 4);
    }
    return half;
}

std::vector<Image> LevelsOf(Image image) {
    std::vector<Image> levels{std::move(image)};
    while (levels.back().width > 1 || levels.back().height > 1) levels.push_back(HalfOf(levels.back()));
    return levels;
}

std::unique_ptr<FrameReader> FrameReader::Open(std::string_view data) {
    Kind kind = KindOf(data);
    auto reader = kind == Kind::Gif ? OpenGif(data) : kind == Kind::Webp ? OpenAnimatedWebp(data) : nullptr;
    // A GIF with a single frame counts as a still picture too, and gives null like a JPEG or PNG.
    return reader && reader->frameCount > 1 ? std::move(reader) : nullptr;
}

// Halves until the picture fits: 5000 pixels with a limit of 2048 become 2500, then 1250. The
// limit must be at least 1, as HalfOf never goes below that.
Image FirstFrame(FrameReader& reader, int largestSide) {
    auto frame = reader.Next();
    if (!frame) throw Failed(Failure::Kind::Damaged, "a picture");
    Image image = std::move(frame->image);
    while (std::max(image.width, image.height) > largestSide) image = HalfOf(image);
    return image;
}

std::string EncodePng(const Image& image) {
    // PNG stores colours that are not multiplied by the opacity.
    std::vector<uint8_t> plain = image.pixels;
    // Half opaque, a stored 64 with opacity 128 becomes (64 * 255 + 64) / 128 = 128. Opacity 0 is
    // left out because it can't be divided by.
    for (size_t i = 0; i < plain.size(); i += 4)
        if (int alpha = plain[i + 3]; alpha && alpha < 255)
            for (int channel = 0; channel < 3; channel++)
                plain[i + channel] = uint8_t(std::min(255, (plain[i + channel] * 255 + alpha / 2) / alpha));

    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = image.width;
    png.height = image.height;
    png.format = PNG_FORMAT_RGBA;
    png.flags = PNG_IMAGE_FLAG_FAST;
    // An upper bound, so one attempt is enough; the call then sets `size` to the length really
    // written.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    std::string file(size, '\0');
    // The negative step turns the rows over.
    if (!png_image_write_to_memory(&png, file.data(), &size, false, plain.data(), -image.width * 4, nullptr))
        throw std::runtime_error(std::string("the PNG picture can't be written: ") + png.message);
    file.resize(size);
    return file;
}

void Multiply(uint8_t* pixels, size_t count) {
    for (uint8_t* end = pixels + count * 4; pixels != end; pixels += 4) {
        uint32_t alpha = pixels[3];
        if (alpha == 255) continue;
        for (int channel = 0; channel < 3; channel++) pixels[channel] = uint8_t((pixels[channel] * alpha + 127) / 255);
    }
}

// The block is the side ratio rounded up: 10000 x 5000 with a limit of 4096 gives blocks of 3 and
// a picture of 3334 x 1667. `largestSide` must be above 0.
RowWriter::RowWriter(int width, int height, int largestSide)
    : width(width), height(height), block(std::max(1, (std::max(width, height) + largestSide - 1) / largestSide)) {
    image = Image((width + block - 1) / block, (height + block - 1) / block);
    if (block > 1) {
        wideRow.resize(size_t(width) * 4);
        sums.resize(size_t(image.width) * 4);
    }
}

// Without shrinking, the caller writes straight into the picture, from its last stored row down to
// the first.
uint8_t* RowWriter::Next() { return block > 1 ? wideRow.data() : image.Pixel(0, height - 1 - row); }

void RowWriter::Done(bool multiplied) {
    // This must come before `row` moves on, while Next still gives the row just written, and
    // before the sums, so that transparent pixels weigh less.
    if (!multiplied) Multiply(Next(), width);
    if (block > 1) AddToBlocks();
    row++;
}

void RowWriter::AddToBlocks() {
    for (int x = 0; x < width; x++)
        for (int channel = 0; channel < 4; channel++) sums[x / block * 4 + channel] += wideRow[x * 4 + channel];
    // With 5 rows and blocks of 3, the means are written after rows 2 and 4, counted from 0.
    if ((row + 1) % block && row + 1 < height) return;

    uint32_t rows = row % block + 1;
    uint8_t* to = image.Pixel(0, image.height - 1 - row / block);
    for (int x = 0; x < image.width; x++) {
        // Blocks at the right and the end may be cut: at width 10 the fourth block of 3 is one
        // pixel wide.
        uint32_t count = rows * std::min(block, width - x * block);
        for (int channel = 0; channel < 4; channel++)
            to[x * 4 + channel] = uint8_t((sums[x * 4 + channel] + count / 2) / count);
    }
    std::fill(sums.begin(), sums.end(), 0);
}

// Call it once, after the last Done: the picture is moved out.
Image RowWriter::Take() { return std::move(image); }

} // namespace lumora
