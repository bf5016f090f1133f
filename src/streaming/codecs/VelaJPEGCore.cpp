/*
 * Turns planar pictures into JPEG and back with TurboJPEG, without a detour through RGB. Textures
 * take another path: they are drawn into a target, read back and given to the engine's own writer.
 * The size query uses no library and just steps through the segments of the data.
 */
#include "streaming/codecs/VelaJPEGCore.h"

#include "engine/graphics/JpegWriter.h"
#include "engine/graphics/Renderer.h"
#include "streaming/codecs/VideoCodec.h"

#include <turbojpeg.h>

namespace lumora {

namespace {

struct CloseTurbo {
    void operator()(void* handle) const { tjDestroy(handle); }
};
using Turbo = std::unique_ptr<void, CloseTurbo>;

int SamplingOf(VelaChromaSubsampling subsampling) {
    return subsampling == VelaChromaSubsampling::Gray             ? TJSAMP_GRAY
           : subsampling == VelaChromaSubsampling::Subsampling420 ? TJSAMP_420
                                                                  : TJSAMP_444;
}

// Highest byte first: 0x04 0x38 is 1080. The casts keep bytes from 0x80 on from becoming negative.
int TwoBytes(std::string_view data, size_t at) { return uint8_t(data[at]) << 8 | uint8_t(data[at + 1]); }

} // namespace

std::string VelaJPEGCore::Encode(const VelaFrameData& picture, int quality, VelaMediaCompressionMode mode) {
    Turbo turbo(tjInitCompress());
    const unsigned char* rows[3]{};
    int strides[3]{};
    for (size_t i = 0; i < picture.planes.size(); i++) {
        rows[i] = picture.planes[i].bytes;
        strides[i] = picture.planes[i].stride;
    }
    // Null tells the library to allocate the output itself, which is why tjFree must release it.
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    glm::ivec2 shape = picture.Size();
    int failed = tjCompressFromYUVPlanes(turbo.get(), rows, shape.x, strides, shape.y,
                                         SamplingOf(picture.Subsampling()), &bytes, &size, std::clamp(quality, 1, 100),
                                         mode == VelaMediaCompressionMode::OptimizeForSize ? TJFLAG_PROGRESSIVE : 0);
    // Copied and freed before the failure is reported, so that the exception does not leak the
    // buffer.
    std::string jpeg(reinterpret_cast<const char*>(bytes), failed ? 0 : size);
    tjFree(bytes);
    if (failed) throw std::runtime_error(tjGetErrorStr2(turbo.get()));
    return jpeg;
}

std::optional<VelaFrameData> VelaJPEGCore::Decode(std::string_view jpeg) {
    Turbo turbo(tjInitDecompress());
    auto* data = reinterpret_cast<const unsigned char*>(jpeg.data());
    int width = 0, height = 0, sampling = 0, colours = 0;
    // Size and colour space are checked before any memory is reserved for the pixels.
    if (tjDecompressHeader3(turbo.get(), data, jpeg.size(), &width, &height, &sampling, &colours) < 0 ||
        std::max(width, height) > VideoDecoder::largestSide || (colours != TJCS_YCbCr && colours != TJCS_GRAY))
        return {};

    std::vector<VelaFrameData::Plane> planes;
    std::array<size_t, 3> begins{};
    size_t bytes = 0;
    for (int i = 0; i < (sampling == TJSAMP_GRAY ? 1 : 3); i++) {
        // The library rounds up to whole sampling blocks: 5 by 3 in 4:2:0 gives a brightness plane
        // of 6 by 4 and colour planes of 3 by 2, 36 bytes together.
        int across = tjPlaneWidth(i, width, sampling), down = tjPlaneHeight(i, height, sampling);
        begins[i] = bytes;
        planes.push_back({nullptr, across, down, across});
        bytes += size_t(across) * down;
    }
    auto pixels = std::make_shared<std::vector<uint8_t>>(bytes);
    unsigned char* rows[3]{};
    // The addresses can be set only now, since the block is allocated after all sizes are summed.
    for (size_t i = 0; i < planes.size(); i++) planes[i].bytes = rows[i] = pixels->data() + begins[i];
    // Strides of zero mean the plane widths, which match the strides stored in `planes`.
    int strides[3]{};
    // Stopping on warnings makes a damaged picture fail instead of coming out partly filled; the
    // other flag bounds the scans of progressive data.
    bool damaged = tjDecompressToYUVPlanes(turbo.get(), data, jpeg.size(), rows, width, strides, height,
                                           TJFLAG_LIMITSCANS | TJFLAG_STOPONWARNING) < 0;
    if (damaged) return {};
    return VelaFrameData(std::move(planes), std::move(pixels));
}

std::string VelaJPEGCore::VelaEncodeToJPEG(const TexturePtr& texture, int quality) {
    if (!texture || !texture->Handle()) throw std::runtime_error("Texture must be readable.");
    RenderTarget copy(texture->Width(), texture->Height(), false);
    Material plain("unlit");
    Renderer::Blit(texture, copy, plain);
    return EncodeJpeg(copy.Read(), quality);
}

std::optional<glm::ivec2> VelaJPEGCore::TryGetJPEGSize(std::string_view jpeg) {
    if (!jpeg.starts_with("\xff\xd8")) return {};
    // The margin keeps the bytes up to `at + 8`, the end of the width, inside the data.
    for (size_t at = 2; at + 9 < jpeg.size();) {
        if (uint8_t(jpeg[at]) != 0xff) {
            at++;
            continue;
        }
        // Matches the markers 0xc0 and 0xc2, baseline and progressive. The height stands before
        // the width: 04 38 07 80 is 1920 by 1080.
        if ((uint8_t(jpeg[at + 1]) | 2) == 0xc2) return glm::ivec2(TwoBytes(jpeg, at + 7), TwoBytes(jpeg, at + 5));
        // The length includes its own two bytes but not the marker, so 16 moves on by 18. A value
        // below 2 is damage.
        int length = TwoBytes(jpeg, at + 2);
        if (length < 2 || at + 2 + length > jpeg.size()) return {};
        at += 2 + length;
    }
    return {};
}

} // namespace lumora
