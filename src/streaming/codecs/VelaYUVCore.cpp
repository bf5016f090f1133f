/*
 * Turns textures into planes of brightness and colour, and back, by drawing with shaders. The
 * encoder draws a texture into a target of its readback, and a callback later gets planes that
 * point into the pixels read. The decoder gives the planes to a film texture and draws them
 * through a colour matrix into a texture that it keeps from picture to picture. Both matrices come
 * from the same three weights, so they must change together.
 */
#include "streaming/codecs/VelaYUVCore.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Renderer.h"
#include "foundation/storage/VelaLogging.h"

namespace lumora {

namespace {

/// The weights of red and blue in the brightness.
constexpr float red = 0.299f, green = 0.587f, blue = 0.114f;

/// The ranges of a byte that brightness and colours use, and their starts.
struct Range {
    // Limited brightness takes 219 steps from 16 up, and colours 224 steps around 128. At full
    // range nothing is scaled or moved.
    explicit Range(bool limited)
        : light(limited ? 219 / 255.0f : 1), dark(limited ? 16 / 255.0f : 0), colour(limited ? 224 / 255.0f : 1) {}
    float light, dark, colour, middle = 128 / 255.0f;
};

// Each row holds the weights of red, green and blue, then an offset. Dividing by twice the rest of
// the weights keeps colours within half a unit of the middle: pure blue gives (1 - 0.114) / (2 *
// 0.886) = 0.5. Any grey gives 0, since the weights add up to 1.
std::vector<glm::vec4> ToPlanes(bool plain) {
    if (plain) return {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
    constexpr float middle = 128 / 255.0f;
    glm::vec3 light(red, green, blue);
    glm::vec3 towardsBlue = (glm::vec3(0, 0, 1) - light) / (2 * (1 - blue));
    glm::vec3 towardsRed = (glm::vec3(1, 0, 0) - light) / (2 * (1 - red));
    return {glm::vec4(light, 0), glm::vec4(towardsBlue, middle), glm::vec4(towardsRed, middle)};
}

// The inverse of the planes' matrix: each row is multiplied with brightness, the blue plane, the
// red plane and 1. Green has no plane of its own, so it is what remains of the brightness after
// red and blue. A limited brightness of 235 gives (235 - 16) / 219 = 1.
std::array<glm::vec4, 3> ToColour(bool limited) {
    Range range(limited);
    glm::vec4 light = glm::vec4(1, 0, 0, -range.dark) / range.light;
    glm::vec4 redOf = light + 2 * (1 - red) / range.colour * glm::vec4(0, 0, 1, -range.middle);
    glm::vec4 blueOf = light + 2 * (1 - blue) / range.colour * glm::vec4(0, 1, 0, -range.middle);
    return {redOf, (light - red * redOf - blue * blueOf) / green, blueOf};
}

/// As the shader "to-planes" lays them out in rows of the picture's width.
VelaFrameData PictureOf(Readback::Pixels pixels, glm::ivec2 size, VelaChromaSubsampling subsampling) {
    std::vector<VelaFrameData::Plane> planes;
    const uint8_t* next = pixels.get();
    for (glm::ivec2 plane : PlaneSizes(size, subsampling)) {
        // The stride is the full width for smaller planes too. At 640 x 360 with halved colours,
        // the second plane starts at byte 230400 and the third 320 bytes later, beside it in the
        // same rows. Planes of full width lie below one another.
        planes.push_back({next, plane.x, plane.y, size.x});
        bool besideNext = planes.size() == 2 && plane.x < size.x;
        next += besideNext ? plane.x : size.x * plane.y;
    }
    // The planes point into these pixels, so the frame must own them.
    return {std::move(planes), std::move(pixels)};
}

} // namespace

void VelaYUVEncoder::Encode(const TexturePtr& texture, glm::ivec2 size, VelaChromaSubsampling subsampling,
                            const Crop& crop, bool plain, std::function<void(VelaFrameData)> take) {
    // A kind that InBytes changes has two bytes for each value.
    int bytes = InBytes(subsampling) == subsampling ? 1 : 2;
    subsampling = InBytes(subsampling);
    int smaller = subsampling == VelaChromaSubsampling::Gray             ? 0
                  : subsampling == VelaChromaSubsampling::Subsampling420 ? 2
                                                                         : 1;
    // Brightness and colours share one target: 360 rows become 540 with halved colours, and 1080
    // with full ones.
    int rows = smaller == 0 ? size.y : smaller == 1 ? size.y * 3 : size.y * 3 / 2;
    // One texel carries four bytes of a row, so 640 bytes need 160 texels. A width that is a
    // multiple of 8 lets half a row fill whole texels, too.
    RenderTarget* target = readback.Next({size.x / 4 * bytes, rows});
    // Without a target the picture is dropped, and `take` is never called.
    if (!target) return;
    material.Set("_Shape", glm::vec4(size, smaller, bytes));
    glm::vec2 mirrored(crop.flipX ? -1 : 1, crop.flipY ? -1 : 1);
    material.Set("_Crop", glm::vec4(crop.scale * mirrored, crop.offset));
    material.Set("_ToPlanes", ToPlanes(plain));
    Renderer::Blit(texture, *target, material);
    readback.Fetch([=, take = std::move(take)](Readback::Pixels pixels) {
        take(PictureOf(std::move(pixels), {size.x * bytes, size.y}, subsampling));
    });
    readback.Update();
}

TexturePtr VelaYUVDecoder::Decode(const VelaFrameData& picture, bool limited) {
    FilmFrame frame{.planes = picture.planes, .toColour = ToColour(limited)};
    // A grey picture gets colour planes of one texel. At 128 the matrix adds no colour, so red,
    // green and blue all equal the brightness.
    static constexpr uint8_t noColour = 128;
    while (frame.planes.size() < 3) frame.planes.push_back({&noColour, 1, 1, 1});

    bool smoothed = deNoise != 0 || sharpen != 0;
    Shown now{picture.Size(), {}, limited, smoothed};
    for (const VelaFrameData::Plane& plane : frame.planes) now.planes.emplace_back(plane.width, plane.height);
    try {
        // Textures and material are made anew only when the sizes, the range or the smoothing
        // change. The range counts because the film texture is made with the colour matrix.
        if (shown != now) {
            material = Material(smoothed ? "live-view+SMOOTHED" : "live-view");
            planes.emplace(frame, FilmTexture::Shape());
            if (!colours || colours->Size() != now.size) colours.emplace(now.size.x, now.size.y, false);
            planes->GivePlanes(material);
            shown = now;
        }
        planes->Show(frame);
    } catch (const std::exception& error) {
        VelaLogging::Error(fmt::format("Failed Decoding YUV... {}", error.what()), "VelaYUVCore");
        // Forgets what was set up, so that the next picture builds it again instead of using a
        // half-made state.
        shown.reset();
        return nullptr;
    }
    material.Set("_Pixel", glm::vec4(1.0f / glm::vec2(now.size), 0, 0));
    material.Set("_Mono", mono ? 1 : 0);
    material.Set("_DeNoise", deNoise);
    material.Set("_Sharpen", sharpen);
    material.Set("_Dither", dither);
    // Starts again at 1000, since a float loses its fine steps as it grows.
    material.Set("_Moment", float(std::fmod(Time::UnscaledNow() * ditherTimeScale, 1000)));
    Renderer::Blit(nullptr, *colours, material);
    return colours->Picture();
}

} // namespace lumora
