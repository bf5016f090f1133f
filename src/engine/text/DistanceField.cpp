#include "engine/text/DistanceField.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cmath>

namespace lumora {

namespace {

/// Squared distances to the nearest zero along one line (Felzenszwalb and Huttenlocher).
class DistanceLine {
public:
    explicit DistanceLine(int longest) : values(longest), borders(longest + 1), roots(longest) {}

    void Run(float* field, int count, int stride) {
        for (int i = 0; i < count; i++) values[i] = field[i * stride];
        int last = 0;
        roots[0] = 0;
        borders[0] = -far;
        borders[1] = far;
        for (int i = 1; i < count; i++) {
            float border;
            do {
                int root = roots[last];
                border = (values[i] - values[root] + float(i * i - root * root)) / float(i - root) / 2;
            } while (border <= borders[last] && --last >= 0);
            last++;
            roots[last] = i;
            borders[last] = border;
            borders[last + 1] = far;
        }
        for (int i = 0, part = 0; i < count; i++) {
            while (borders[part + 1] < float(i)) part++;
            int root = roots[part];
            field[i * stride] = values[root] + float((i - root) * (i - root));
        }
    }

private:
    static constexpr float far = 1e20f;
    std::vector<float> values, borders;
    std::vector<int> roots;
};

} // namespace

GlyphBitmap DistanceField(const FT_GlyphSlot slot, int spread) {
    const FT_Bitmap& source = slot->bitmap;
    int width = int(source.width) + 2 * spread, height = int(source.rows) + 2 * spread;
    constexpr float far = 1e10f;
    std::vector<float> outside(size_t(width) * height, far), inside(size_t(width) * height, 0);
    for (int y = 0; y < int(source.rows); y++)
        for (int x = 0; x < int(source.width); x++) {
            float cover = source.buffer[y * source.pitch + x] / 255.f;
            if (cover == 0) continue;
            size_t i = size_t(y + spread) * width + x + spread;
            float edge = 0.5f - cover;
            outside[i] = cover == 1 || edge < 0 ? 0 : edge * edge;
            inside[i] = cover == 1 ? far : edge < 0 ? edge * edge : 0;
        }
    DistanceLine line(std::max(width, height));
    for (auto* field : {&outside, &inside}) {
        for (int x = 0; x < width; x++) line.Run(field->data() + x, height, width);
        for (int y = 0; y < height; y++) line.Run(field->data() + size_t(y) * width, width, 1);
    }
    GlyphBitmap field{width, height, slot->bitmap_left - spread, slot->bitmap_top + spread, {}};
    field.pixels.resize(outside.size());
    for (size_t i = 0; i < outside.size(); i++) {
        float distance = std::sqrt(inside[i]) - std::sqrt(outside[i]);
        field.pixels[i] = uint8_t(std::clamp(128 + distance * 127 / float(spread), 0.f, 255.f));
    }
    return field;
}

GlyphBitmap Halved(const GlyphBitmap& source, int channels) {
    int padLeft = source.left & 1, padTop = source.top & 1;
    GlyphBitmap half{(source.width + padLeft + 1) / 2,
                     (source.height + padTop + 1) / 2,
                     (source.left - padLeft) / 2,
                     (source.top + padTop) / 2,
                     {}};
    half.pixels.resize(size_t(half.width) * half.height * channels);
    auto at = [&](int x, int y, int channel) -> int {
        x -= padLeft;
        y -= padTop;
        if (x < 0 || y < 0 || x >= source.width || y >= source.height) return 0;
        return source.pixels[(size_t(y) * source.width + x) * channels + channel];
    };
    for (int y = 0; y < half.height; y++)
        for (int x = 0; x < half.width; x++)
            for (int c = 0; c < channels; c++)
                half.pixels[(size_t(y) * half.width + x) * channels + c] =
                    uint8_t((at(2 * x, 2 * y, c) + at(2 * x + 1, 2 * y, c) + at(2 * x, 2 * y + 1, c) +
                             at(2 * x + 1, 2 * y + 1, c) + 2) /
                            4);
    return half;
}

} // namespace lumora
