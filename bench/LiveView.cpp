/*
 * Runs the live view on one machine and turns its costs into ratios. LiveViewTrial streams the
 * program to itself: the encoder's chunks reach the decoder through the main thread, and a number
 * coded as a grey links each picture shown to the time it was drawn. StationTrial records such
 * chunks first and then replays them into the network manager's events while other threads keep
 * the processor busy. Each trial does its work in its constructor, on the first call of Get(), and
 * the benchmarks at the end only read the collected times.
 */
#include "BenchPlayer.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Drawable.h"
#include "engine/graphics/Renderer.h"
#include "engine/net/UdpSocket.h"
#include "foundation/edition/LumoraConfig.h"
#include "streaming/liveview/EncoderSettingsData.h"
#include "streaming/liveview/LiveViewScene.h"
#include "streaming/station/LivePicture.h"
#include "streaming/station/LiveViewPanel.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/streams/GameViewDecoder.h"
#include "streaming/streams/GameViewEncoder.h"
#include "streaming/transport/VelaNetworkManager.h"

#include <thread>

using namespace lumora;

namespace {

constexpr int frameRate = 60;

/// The whole program streams the first view of the sample tour to a station in the same world: 1280 x 720 in VP8, while
/// the head turns. The grey of a board at the lower left identifies each frame.
struct LiveViewTrial {
    // Seconds for each frame without the encoder, with it, and with the decoder as well at 60
    // frames a second. The last two hold one time for each call of the bare codec.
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

    // Comes first because members are initialised in the order of their declaration, and the next
    // ones already need the main camera and create objects.
    BenchPlayer player;
    Camera& camera = *Camera::Main();
    MeshRenderer& board = AddBoard();
    GameViewEncoder& encoder = Object::Create("Encoder").Add<GameViewEncoder>();
    GameViewDecoder& decoder = Object::Create("Decoder").Add<GameViewDecoder>();
    // When each number was last drawn. A slot is used again after 30 frames, half a second at 60
    // frames a second, so only ages below that can be told apart.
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
        // The chunk really goes out, to the socket's own port, but the decoder gets its copy
        // through PostToMain, so a lost datagram cannot cost a picture. The posted function runs
        // later and therefore captures the chunk by value.
        encoder.onDataByteReadyEvent.Add(decoder, [this](const std::string& chunk) {
            link.Send(chunk, "127.0.0.1", link.Port());
            PostToMain([this, chunk] { decoder.ProcessImageData(chunk); });
        });
        decoder.onReceivedTextureEvent.Add(decoder, [this](const TexturePtr& texture) { seen = Number(texture); });

        // First the headset alone, alternately with and without streaming. Then what a station shows of it.
        decoder.SetEnabled(false);
        // Taking turns second by second spreads outside disturbances over both lists. The loop
        // ends with the encoder on, and the watched run below depends on that.
        for (int round = 0; round < 5; round++)
            for (bool on : {false, true}) {
                encoder.SetEnabled(on);
                Run(1, on ? &streamingFrames : &plainFrames);
            }
        decoder.SetEnabled(true);
        // Without the limit the frames would be so short that the 30 numbers could come round
        // again before a picture arrives, and three frames would be no useful measure for the age.
        Display::SetFrameLimit(frameRate);
        Run(4, &watchedFrames);
        Display::SetFrameLimit(0);
        encoder.SetEnabled(false);
        MeasureCodecs();
    }

    // As a child of the camera, the board stays at one spot of the picture while the head turns.
    // Blending without a depth test in the GUI layer keeps the scene from covering it.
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

    // Both subscriptions last until this method returns. In each frame the first changes the
    // number before drawing, and the second notes the time afterwards. If a picture has arrived
    // meanwhile, the same moment also counts as its showing, and the exchange empties seen so that
    // a picture is counted once.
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
        // The board's position on the screen is turned into a fraction of the screen and then into
        // a pixel of the texture, so the two may differ in size. Adding half a step before
        // dividing rounds to the nearest number: 14 is drawn as 14 * 8 + 8 = 120, and values from
        // 116 to 123 all give 14 again. The clamp keeps the result a valid index into drawn.
        glm::vec2 size(texture->Width(), texture->Height());
        RenderTarget copy(texture->Width(), texture->Height(), false);
        Material plain("unlit");
        Renderer::Blit(texture, copy, plain);
        glm::ivec2 pixel = glm::vec2(camera.WorldToScreen(board.GetObject().Position())) / camera.PixelSize() * size;
        return std::clamp((*copy.Read().Pixel(pixel.x, pixel.y) - 8 + step / 2) / step, 0, numbers - 1);
    }

    // Times the codec alone on 60 pictures of the turning view, with the size, rate and quality of
    // the stream. LiveViewAge subtracts nothing but uses these times as part of its allowance.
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
            // The converted picture may come only after some frames. Waiting here keeps the
            // conversion out of both times.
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
            // A picture left in the list would end the next wait at once, and the old picture
            // would be encoded again.
            pictures.clear();
            World::Get().Step(); // gives the picture back
        }
    }
};

/// A station on a busy machine, in its own tour and then with a headset's picture over it: 1280 x 720 in VP8, 30 times
/// a second.
struct StationTrial {
    std::vector<double> aloneFrames, watchingFrames;

    static const StationTrial& Get() {
        static StationTrial trial;
        return trial;
    }

private:
    static constexpr int headsetRate = 30;
    const std::string address = "127.0.0.1";
    /// The chunks of each frame.
    using Film = std::vector<std::vector<std::string>>;

    BenchPlayer player;
    Object& head = Camera::Main()->GetObject();

    // The recording is finished before the busy threads start. There is one of them for each
    // hardware thread, and the volatile counter keeps their loops from being optimised away. Their
    // destructors ask them to stop and join them when the constructor ends, even by the exception
    // below.
    StationTrial() {
        Display::Resize(1280, 720);
        Film film = Record();
        std::vector<std::jthread> others;
        for (unsigned i = 0; i < std::thread::hardware_concurrency(); i++)
            others.emplace_back([](const std::stop_token& stop) {
                for (volatile unsigned turns = 0; !stop.stop_requested();) turns = turns + 1;
            });

        // In turn, since other programs may come and go meanwhile.
        LumoraConfig::Get().viewerMode = ViewerMode::Server;
        BuildLiveView();
        VelaNetworkManager& link = VelaNetworkManager::The();
        auto add = [](std::vector<double>& frames, const std::vector<double>& more) {
            frames.insert(frames.end(), more.begin(), more.end());
        };
        for (int round = 0; round < 5; round++) {
            add(aloneFrames, Turn(1));
            Watch(link);
            size_t arrived = 0;
            // The clock decides how many frames are due, not the station's own speed: after a
            // frame of 0.1 seconds, three arrive at once. Each round starts again at the beginning
            // of the film, because video frames build on earlier ones.
            Subscription arriving = World::Get().At(Stage::Update, [&, start = Time::Real()] {
                for (; double(arrived) < (Time::Real() - start) * headsetRate; arrived++)
                    for (const std::string& chunk : film[arrived % film.size()])
                        link.onReceivedByteDataEvent(chunk, address);
            });
            add(watchingFrames, Turn(1));
            // A station without a picture would have little to do, and its short frames would pass
            // for a good result.
            if (!link.Get<LivePicture>()->Decoder().GetReceivedTexture())
                throw std::runtime_error("the station shows no picture");
            // Ends the watching, so that the next round can measure the station alone again.
            link.GetObject().GetAllBelow<LiveViewPanel>(true).front()->CloseConnection();
        }
    }

    /// The station as it is once a headset has agreed, but with nothing in the network.
    void Watch(VelaNetworkManager& link) const {
        // Calls the steps of a connection by hand, in their order: begin, established, then the
        // confirmed settings as a message. The address is the one that comes with the chunks
        // later.
        auto& connection = *link.Get<VelaConnectionManager>();
        connection.onConnectionBegins();
        connection.onConnectionEstablished(address);
        link.onReceivedStringDataEvent(EncoderSettingsData::Medium().AsSettingsConfirmation().ToJson(), address);
    }

    std::vector<double> Turn(double seconds) {
        Subscription turn = World::Get().At(
            Stage::Update, [this] { head.SetLocalRotation(Euler(0, float(20 * std::sin(Time::Real())), 0)); });
        return FramesUntil([end = Time::Real() + seconds] { return Time::Real() > end; });
    }

    // Collects at least 60 frames, about two seconds, which is more than one turn of watching
    // uses. Chunks of one frame share the two bytes at offset 2, so a change there opens a new
    // entry. An entry gets its first chunk at once, which is why back()[0] exists.
    Film Record() {
        constexpr size_t frames = 60, frameIdAt = 2;
        Film film;
        auto& encoder = Object::Create("Encoder").Add<GameViewEncoder>();
        encoder.settings.quality = 70;
        encoder.settings.streamFPS = headsetRate;
        encoder.onDataByteReadyEvent.Add(encoder, [&film](const std::string& chunk) {
            if (film.empty() || film.back()[0].substr(frameIdAt, 2) != chunk.substr(frameIdAt, 2)) film.emplace_back();
            film.back().push_back(chunk);
        });
        while (film.size() < frames) Turn(0.1);
        // The handler refers to the local film, so the encoder must deliver nothing after the
        // return.
        encoder.GetObject().Destroy();
        return film;
    }
};

// The list must not be empty, or the result is not a number. A mean also shows work that falls on
// a few frames only: an encoder with 30 pictures a second leaves many unlimited frames untouched,
// and a median could miss it.
double Mean(const std::vector<double>& values) {
    return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
}

void LiveViewMainThread(benchmark::State& state) {
    Judge<LiveViewTrial>(state, 1.3, [](auto& trial) { return Mean(trial.streamingFrames) / Mean(trial.plainFrames); });
}
BENCHMARK(LiveViewMainThread)->Iterations(1);

/// The delay of the live view, compared with encoding, decoding and three frames.
void LiveViewAge(benchmark::State& state) {
    // With frames of 16.7 ms, 4 ms for encoding and 2 ms for decoding, a picture may be 56 ms old
    // before the ratio exceeds 1.
    Judge<LiveViewTrial>(state, 1, [](auto& trial) {
        return Median(trial.ages) / (Median(trial.encoding) + Median(trial.decoding) + 3 * Median(trial.watchedFrames));
    });
}
BENCHMARK(LiveViewAge)->Iterations(1);

/// A station that watches keeps at least half of its frames.
void StationThatWatches(benchmark::State& state) {
    Judge<StationTrial>(state, 2, [](auto& trial) { return Mean(trial.watchingFrames) / Mean(trial.aloneFrames); });
}
BENCHMARK(StationThatWatches)->Iterations(1);

} // namespace
