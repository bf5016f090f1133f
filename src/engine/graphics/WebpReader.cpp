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
        throw std::runtime_error("the WebP picture is damaged or cut off");
    return features;
}

Image ReadStill(std::string_view data, const WebPBitstreamFeatures& features, int largestSide) {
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
    config.output.u.RGBA = {image.pixels.data(), image.width * 4, image.pixels.size()};
    VP8StatusCode status = WebPDecode(Bytes(data), data.size(), &config);
    if (status == VP8_STATUS_SUSPENDED || status == VP8_STATUS_NOT_ENOUGH_DATA)
        throw std::runtime_error("the WebP picture is cut off");
    if (status != VP8_STATUS_OK) throw std::runtime_error("the WebP picture is damaged");
    return image;
}

Image ReadFirstFrame(std::string_view data, int largestSide) {
    WebPData file{Bytes(data), data.size()};
    WebPAnimDecoderOptions options;
    WebPAnimDecoderOptionsInit(&options);
    options.color_mode = MODE_rgbA;
    std::unique_ptr<WebPAnimDecoder, decltype(&WebPAnimDecoderDelete)> decoder(WebPAnimDecoderNew(&file, &options),
                                                                               WebPAnimDecoderDelete);
    WebPAnimInfo info;
    uint8_t* pixels = nullptr;
    int time = 0;
    if (!decoder || !WebPAnimDecoderGetInfo(decoder.get(), &info) ||
        !WebPAnimDecoderGetNext(decoder.get(), &pixels, &time))
        throw std::runtime_error("the animated WebP picture is damaged or cut off");

    RowWriter rows(int(info.canvas_width), int(info.canvas_height), largestSide);
    for (size_t y = 0; y < info.canvas_height; y++) {
        std::memcpy(rows.Next(), pixels + y * info.canvas_width * 4, size_t(info.canvas_width) * 4);
        rows.Done(true);
    }
    return rows.Take();
}

} // namespace

Image ReadWebp(std::string_view data, int largestSide) {
    WebPBitstreamFeatures features = ReadFeatures(data);
    return features.has_animation ? ReadFirstFrame(data, largestSide) : ReadStill(data, features, largestSide);
}

glm::ivec2 ReadWebpSize(std::string_view data) {
    WebPBitstreamFeatures features = ReadFeatures(data);
    return {features.width, features.height};
}

} // namespace lumora
