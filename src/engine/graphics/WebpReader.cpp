/*
 * Decodes WebP pictures with libwebp, into images whose rows start at the bottom and whose colours
 * are multiplied by their opacity. The features in the file's header decide the path: a still
 * picture is decoded in one go, an animation frame by frame through a `FrameReader`. Data that
 * can't be read throws `Failed`.
 */
#include "engine/graphics/ImageReaders.h"

#include <webp/decode.h>
#include <webp/demux.h>

#include <cstring>

namespace lumora {

namespace {

const uint8_t* Bytes(std::string_view data) { return reinterpret_cast<const uint8_t*>(data.data()); }

WebPBitstreamFeatures ReadFeatures(std::string_view data) {
    WebPBitstreamFeatures features;
    if (WebPGetFeatures(Bytes(data), data.size(), &features) != VP8_STATUS_OK)
        throw Failed(Failure::Kind::Damaged, "a WebP picture");
    return features;
}

Image ReadStill(std::string_view data, const WebPBitstreamFeatures& features, int largestSide) {
    // Pictures are never enlarged. With a largest side of 1000, 4000 x 1000 pixels become 1000 x
    // 250, and 4000 x 2 become 1000 x 1, since no side may drop to 0.
    float scale = std::min(1.0f, float(largestSide) / std::max(features.width, features.height));
    Image image(std::max(1, int(features.width * scale)), std::max(1, int(features.height * scale)));

    WebPDecoderConfig config;
    WebPInitDecoderConfig(&config);
    config.options.flip = true;
    config.options.use_scaling = scale < 1;
    config.options.scaled_width = image.width;
    config.options.scaled_height = image.height;
    config.output.colorspace = MODE_rgbA;
    config.output.is_external_memory = true;
    // The decoder writes straight into the image's own memory, so there is no buffer of the
    // library's to free afterwards.
    config.output.u.RGBA = {image.pixels.data(), image.width * 4, image.pixels.size()};
    VP8StatusCode status = WebPDecode(Bytes(data), data.size(), &config);
    if (status == VP8_STATUS_SUSPENDED || status == VP8_STATUS_NOT_ENOUGH_DATA)
        throw Failed(Failure::Kind::Damaged, "a WebP picture that is cut off");
    if (status != VP8_STATUS_OK) throw Failed(Failure::Kind::Damaged, "a WebP picture");
    return image;
}

// The decoder reads from `data` without copying it, so those bytes must outlive this object.
class WebpFrames : public FrameReader {
public:
    explicit WebpFrames(std::string_view data) {
        WebPData file{Bytes(data), data.size()};
        WebPAnimDecoderOptions options;
        WebPAnimDecoderOptionsInit(&options);
        options.color_mode = MODE_rgbA;
        SetSize(ReadWebpSize(data));
        decoder.reset(WebPAnimDecoderNew(&file, &options));
        WebPAnimInfo info;
        if (!decoder || !WebPAnimDecoderGetInfo(decoder.get(), &info))
            throw Failed(Failure::Kind::Damaged, "an animated WebP picture");
        frameCount = int(info.frame_count);
        loopCount = int(info.loop_count);
    }

    std::optional<Frame> Next() override {
        uint8_t* pixels = nullptr;
        // The library gives the time at which a frame ends, in milliseconds. After ends of 100 and
        // 250, the second frame lasts 150.
        int before = end;
        // A frame that can't be decoded ends the animation just as its last frame does.
        if (!WebPAnimDecoderGetNext(decoder.get(), &pixels, &end)) return {};
        Frame frame{Image(size.x, size.y), PlainDelay(end - before)};
        size_t row = size_t(size.x) * 4;
        // The decoder's rows start at the top, and it reuses their memory for the next frame, so
        // they are copied in reverse order.
        for (int y = 0; y < size.y; y++) std::memcpy(frame.image.Pixel(0, size.y - 1 - y), pixels + y * row, row);
        return frame;
    }
    void Restart() override {
        WebPAnimDecoderReset(decoder.get());
        // Otherwise the first frame's delay would be counted from the end of the last one shown,
        // and come out negative.
        end = 0;
    }

private:
    std::unique_ptr<WebPAnimDecoder, decltype(&WebPAnimDecoderDelete)> decoder{nullptr, WebPAnimDecoderDelete};
    int end = 0;
};

} // namespace

Image ReadWebp(std::string_view data, int largestSide) {
    WebPBitstreamFeatures features = ReadFeatures(data);
    return features.has_animation ? FirstFrame(*OpenAnimatedWebp(data), largestSide)
                                  : ReadStill(data, features, largestSide);
}

// Null for a still picture.
std::unique_ptr<FrameReader> OpenAnimatedWebp(std::string_view data) {
    return ReadFeatures(data).has_animation ? std::make_unique<WebpFrames>(data) : nullptr;
}

glm::ivec2 ReadWebpSize(std::string_view data) {
    WebPBitstreamFeatures features = ReadFeatures(data);
    return {features.width, features.height};
}

} // namespace lumora
