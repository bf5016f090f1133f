/*
 * Draws recorded looks as a layer of heat over a grey view of the place. HeatOf and BrightnessOf
 * each make a grid, and DrawHeatmap reads both at the same place from 0 to 1, so their sizes may
 * differ. Grids count rows from the top, images from the bottom, hence the flipped rows on reading
 * and writing.
 */
#include "learning/heatmaps/HeatmapPicture.h"

#include "ui/look/Look.h"

namespace lumora {

namespace {

/// Values for all directions, the top row first.
struct Grid {
    int width, height;
    std::vector<float> values = std::vector<float>(size_t(width * height));

    // Columns may lie up to one width left of the grid and wrap round, as both edges meet behind
    // the viewer; rows must be valid.
    float& At(int column, int row) { return values[size_t(row * width + (column + width) % width)]; }
    /// The value between the cells; `place` goes from 0 to 1.
    float Between(glm::vec2 place) {
        // Values sit in the middle of cells: x = 0 gives -0.5, halfway between columns -1 and 0,
        // so the last and first columns mix without a seam.
        glm::vec2 exact = place * glm::vec2(width, height) - 0.5f, part = glm::fract(exact);
        glm::ivec2 first = glm::floor(exact);
        auto inRow = [&](int row) {
            row = std::clamp(row, 0, height - 1);
            return glm::mix(At(first.x, row), At(first.x + 1, row), part.x);
        };
        return glm::mix(inRow(first.y), inRow(first.y + 1), part.y);
    }
};

/// The heights of a bell curve from its middle on.
std::vector<float> Bell(float cells, int mostReach) {
    std::vector<float> heights;
    // For 5 cells, which are 2.5 degrees, the curve ends at 17, as 3.5 * 5 = 17.5; its height
    // there is about 0.003.
    for (int away = 0; away <= std::min(3.5f * cells, float(mostReach)); away++)
        heights.push_back(std::exp(-float(away * away) / (2 * cells * cells)));
    return heights;
}

Grid HeatOf(const HeatmapData& data, float spread) {
    constexpr int width = HeatmapData::width, height = HeatmapData::height;
    Grid upright{width, height}, heat{width, height};
    float cells = spread * width / 360;
    std::vector<float> bell = Bell(cells, height);
    // Spreading up and down first and along the rows afterwards takes far fewer steps than
    // spreading over an area at once.
    for (auto [cell, count] : data.cells)
        for (int away = 1 - int(bell.size()); away < int(bell.size()); away++)
            if (int row = cell / width + away; row >= 0 && row < height)
                upright.At(cell % width, row) += float(count) * bell[size_t(std::abs(away))];
    for (int row = 0; row < height; row++) {
        // Towards the poles, a degree covers more and more of a row.
        bell = Bell(cells / std::sin(glm::pi<float>() * (row + 0.5f) / height), width / 2 - 1);
        for (int column = 0; column < width; column++)
            if (float here = upright.At(column, row); here > 0)
                for (int away = 1 - int(bell.size()); away < int(bell.size()); away++)
                    heat.At(column + away, row) += here * bell[size_t(std::abs(away))];
    }
    return heat;
}

Grid BrightnessOf(const Image& picture) {
    if (picture.Empty()) return {1, 1, {0.2f}};
    Grid grey{picture.width, picture.height};
    for (int row = 0; row < grey.height; row++)
        for (int column = 0; column < grey.width; column++) {
            const uint8_t* pixel = picture.Pixel(column, grey.height - 1 - row);
            grey.At(column, row) = (0.3f * pixel[0] + 0.59f * pixel[1] + 0.11f * pixel[2]) / 255;
        }
    return grey;
}

// Expects heat from 0 to 1. Up to 0.02 the ground stays bare; from 0.45 on, the colour covers 78
// percent of it.
glm::vec3 Painted(float brightness, float heat) {
    glm::vec3 ground = glm::mix(glm::vec3(Look::deep), glm::vec3(Look::mist), brightness * 0.85f);
    glm::vec3 colour = glm::mix(glm::vec3(Look::sun), glm::vec3(Look::clay), glm::smoothstep(0.5f, 0.85f, heat));
    // The place itself still shows through.
    return glm::mix(ground, colour * (0.8f + 0.2f * brightness), 0.78f * glm::smoothstep(0.02f, 0.45f, heat));
}

} // namespace

Image DrawHeatmap(const HeatmapData& data, const Image& backdrop, float spread) {
    Grid heat = HeatOf(data, spread), ground = BrightnessOf(backdrop);
    // The lower limit avoids 0 / 0 below when nothing was recorded.
    float most = std::max(std::ranges::max(heat.values), 1e-6f);
    Image picture(2 * HeatmapData::width, 2 * HeatmapData::height);
    for (int row = 0; row < picture.height; row++)
        for (int column = 0; column < picture.width; column++) {
            glm::vec2 place = (glm::vec2(column, row) + 0.5f) / glm::vec2(picture.width, picture.height);
            // The root is used, since the view in which everybody starts would otherwise leave the rest cold.
            glm::vec3 colour = Painted(ground.Between(place), std::sqrt(heat.Between(place) / most));
            glm::u8vec4 bytes(colour * 255.0f + 0.5f, 255);
            std::copy_n(&bytes.x, 4, picture.Pixel(column, picture.height - 1 - row));
        }
    return picture;
}

} // namespace lumora
