/*
 * Turns a picture into the bytes of a texture, with its levels one after another from the largest
 * down. From writes the levels and IsWhole adds up what they need; both count them with
 * LevelCount, so a change to the layout has to be made on both sides.
 */
#include "engine/models/TextureData.h"

#include <stb_dxt.h>

#include <bit>
#include <cstring>

namespace lumora {

namespace {

bool IsOpaque(const Image& image) {
    for (size_t i = 3; i < image.pixels.size(); i += 4)
        if (image.pixels[i] < 255) return false;
    return true;
}

/// Packs the picture in blocks of 4 by 4 pixels. A block that reaches over the edge repeats the last pixels.
void AppendBlocks(const Image& image, bool withOpacity, std::string& bytes, std::stop_token stop) {
    // A stop is noticed between rows of blocks. The rows left out make the bytes too few, which
    // IsWhole finds.
    for (int y = 0; y < image.height && !stop.stop_requested(); y += 4)
        for (int x = 0; x < image.width; x += 4) {
            uint8_t pixels[16][4], block[16];
            for (int i = 0; i < 16; i++)
                std::memcpy(pixels[i],
                            image.Pixel(std::min(x + i % 4, image.width - 1), std::min(y + i / 4, image.height - 1)),
                            4);
            stb_compress_dxt_block(block, pixels[0], withOpacity, STB_DXT_HIGHQUAL);
            // A picture of 10 by 6 pixels has 3 by 2 blocks: 48 bytes without opacity, 96 with it.
            bytes.append(reinterpret_cast<char*>(block), withOpacity ? 16 : 8);
        }
}

} // namespace

TextureData TextureData::From(Image image, bool compress, std::stop_token stop) {
    TextureData data{.width = image.width, .height = image.height};
    if (compress) data.format = IsOpaque(image) ? Texture::Format::BC1 : Texture::Format::BC3;
    // The count comes from the full size kept in `data`, not from `image`, which shrinks with each
    // level.
    for (int level = 0; level < data.LevelCount(); level++) {
        if (level > 0) image = HalfOf(image);
        if (compress)
            AppendBlocks(image, data.format == Texture::Format::BC3, data.bytes, stop);
        else
            data.bytes.append(reinterpret_cast<char*>(image.pixels.data()), image.pixels.size());
    }
    return data;
}

// For 300 by 200 pixels, 300 has 9 binary digits, so there are 9 levels.
int TextureData::LevelCount() const { return hasMipmaps ? int(std::bit_width(unsigned(std::max(width, height)))) : 1; }

bool TextureData::IsWhole() const {
    constexpr int largestSide = 8192;
    if (std::min(width, height) < 1 || std::max(width, height) > largestSide) return false;
    size_t needed = 0;
    for (int level = 0; level < LevelCount(); level++)
        needed += Texture::BytesOf(format, SizeOf(level).x, SizeOf(level).y);
    return bytes.size() == needed;
}

} // namespace lumora
