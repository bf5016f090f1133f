#include "BenchPlayer.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Drawable.h"
#include "engine/graphics/Renderer.h"
#include "engine/net/UdpSocket.h"
#include "streaming/streams/GameViewDecoder.h"
#include "streaming/streams/GameViewEncoder.h"

using namespace lumora;

namespace {

constexpr int frameRate = 60;

/// The whole program streams the first view of the sample tour to a station in the same world: 1280 x 720 in VP8, while
/// the head turns. The grey of a board at the lower left identifies each frame.
struct LiveViewTrial {
    std::vector<double> plainFrames, streamingFrames, watchedFrames, encoding, decoding;
    /// Seconds from drawing a frame in the headset to drawing it at the station, in order.
    std::vector<double> ages;

    static const LiveViewTrial& Get() {
        static LiveViewTrial trial;
        return trial;
    }

private:
    /// How many different numbers the board can show, and the step between their greys.
    static constexpr int numbers = 30, step = 8;

    BenchPlayer player;
    Camera& camera = *Camera::Main();
    MeshRenderer& board = AddBoard();
    GameViewEncoder& encoder = Object::Create("Encoder").Add<GameViewEncoder>();
    GameViewDecoder& decoder = Object::Create("Decoder").Add<GameViewDecoder>();
    std::array<double, numbers> drawn{};
    int number = 0;
    /// The number of the frame that the station shows now.
    std::optional<int> seen;
    UdpSocket link;

    LiveViewTrial() {
        Display::Resize(1280, 720);
        link.Open();
        encoder.settings.quality = 70;
        encoder.settings.streamFPS = 30;
        encoder.onDataByteReadyEvent.Add(decoder, [this](const std::string& chunk) {
            link.Send(chunk, "127.0.0.1", link.Port());
            PostToMain([this, chunk] { decoder.ProcessImageData(chunk); });
        });
        decoder.onReceivedTextureEvent.Add(decoder, [this](const TexturePtr& texture) { seen = Number(texture); });

        // First the headset alone, alternately with and without streaming. Then what a station shows of it.
        decoder.SetEnabled(false);
        for (int round = 0; round < 5; round++)
            for (bool on : {false, true}) {
                encoder.SetEnabled(on);
                Run(1, on ? &streamingFrames : &plainFrames);
            }
        decoder.SetEnabled(true);
        Display::SetFrameLimit(frameRate);
        Run(4, &watchedFrames);
        Display::SetFrameLimit(0);
        encoder.SetEnabled(false);
        MeasureCodecs();
    }

    MeshRenderer& AddBoard() {
        Object& object = Object::Create("Board", camera.GetObject());
        object.SetLocalPosition({-0.5f, -0.25f, 0.5f});
        object.SetLocalScale(0.1f);
        auto& drawnBoard = object.Add<MeshRenderer>();
        drawnBoard.mesh = Mesh::Quad();
        drawnBoard.material = std::make_shared<Material>("colour");
        drawnBoard.material->blend = Material::Blend::Transparent;
        drawnBoard.material->testDepth = false;
        drawnBoard.sortingLayer = SortingLayer::GUI;
        return drawnBoard;
    }

    void Run(double seconds, std::vector<double>* frames) {
        Subscription turn = World::Get().At(Stage::Update, [this] {
            number = (number + 1) % numbers;
            board.material->Set("_Colour", glm::vec4(glm::vec3(float(number * step + 8) / 255), 1));
            camera.GetObject().SetLocalRotation(Euler(0, float(5 * std::sin(Time::Now())), 0));
        });
        Subscription shown = World::Get().At(Stage::EndOfFrame, [this] {
            double now = drawn[size_t(number)] = Time::Real();
            if (seen) ages.push_back(now - drawn[size_t(*std::exchange(seen, std::nullopt))]);
        });
        std::vector<double> made = FramesUntil([end = Time::Real() + seconds] { return Time::Real() > end; });
        if (frames) frames->insert(frames->end(), made.begin(), made.end());
    }

    /// The number that the board shows.
    int Number(const TexturePtr& texture) const {
        glm::vec2 size(texture->Width(), texture->Height());
        RenderTarget copy(texture->Width(), texture->Height(), false);
        Material plain("unlit");
        Renderer::Blit(texture, copy, plain);
        glm::ivec2 pixel = glm::vec2(camera.WorldToScreen(board.GetObject().Position())) / camera.PixelSize() * size;
        return std::clamp((*copy.Read().Pixel(pixel.x, pixel.y) - 8 + step / 2) / step, 0, numbers - 1);
    }

    void MeasureCodecs() {
        VideoEncoderSettings settings{.kind = LiveViewCodec::VP8,
                                      .size = {1280, 720},
                                      .framesPerSecond = 30,
                                      .bitrate =
                                          VelaMediaCore::GetVPXBitrate(1280, 720, 30, 0.7f, VelaMediaVPXVersion::VP8)};
        VideoEncoder bareEncoder(settings);
        VideoDecoder bareDecoder(LiveViewCodec::VP8, 2, false);
        VelaYUVEncoder converter;
        std::vector<VelaFrameData> pictures;
        for (int i = 0; i < 60; i++) {
            camera.GetObject().SetLocalRotation(Euler(0, float(i) / 6, 0));
            converter.Encode(encoder.GetStreamTexture(), settings.size, settings.subsampling, {}, false,
                             [&](VelaFrameData picture) { pictures.push_back(std::move(picture)); });
            FramesUntil([&] {
                converter.Update();
                return !pictures.empty();
            });
            double start = Time::Real();
            std::string frame = bareEncoder.Encode(pictures[0]);
            encoding.push_back(Time::Real() - start);
            start = Time::Real();
            bareDecoder.Decode(frame);
            decoding.push_back(Time::Real() - start);
            pictures.clear();
            World::Get().Step(); // gives the picture back
        }
    }
};

double Mean(const std::vector<double>& values) {
    return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
}

void LiveViewMainThread(benchmark::State& state) {
    Judge<LiveViewTrial>(state, 1.3, [](auto& trial) { return Mean(trial.streamingFrames) / Mean(trial.plainFrames); });
}
BENCHMARK(LiveViewMainThread)->Iterations(1);

/// The delay of the live view, compared with encoding, decoding and three frames.
void LiveViewAge(benchmark::State& state) {
    Judge<LiveViewTrial>(state, 1, [](auto& trial) {
        return Median(trial.ages) / (Median(trial.encoding) + Median(trial.decoding) + 3 * Median(trial.watchedFrames));
    });
}
BENCHMARK(LiveViewAge)->Iterations(1);

} // namespace
