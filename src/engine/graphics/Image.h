#pragma once

#include "engine/base/Files.h"
#include "engine/base/Maths.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// A picture in memory: red, green, blue, opacity, a byte each, colours multiplied by the opacity. Bottom row first.
struct Image {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;

    Image() = default;
    Image(int width, int height) : width(width), height(height), pixels(size_t(width) * height * 4) {}
    bool Empty() const { return pixels.empty(); }
    uint8_t* Pixel(int x, int y) { return &pixels[(size_t(y) * width + x) * 4]; }
    const uint8_t* Pixel(int x, int y) const { return &pixels[(size_t(y) * width + x) * 4]; }
};

/// Reads a JPEG, PNG or WebP, or the first picture of a GIF, by its content. Throws std::runtime_error with the reason.
/// A picture wider or higher than `largestSide` comes out smaller, and so does a huge one with hardly anything in its
/// file; one that claims more than its file can hold is refused. Any thread.
Image DecodeImage(std::string_view data, int largestSide = 8192);
/// The size of a picture, from the first bytes of its file; throws like DecodeImage.
glm::ivec2 ReadImageSize(std::string_view data);
/// Half as wide and high, but at least a pixel.
Image HalfOf(const Image& image);
/// The picture and its smaller copies, each half as large as the one before, down to a single pixel. Any thread.
std::vector<Image> LevelsOf(Image image);
std::string EncodePng(const Image& image);

} // namespace lumora
