/*
 * Measures what a frame of a large panorama film costs in processor time, and whether opening and
 * closing films leaves threads, descriptors or memory behind. For the cost, LargeFilm encodes a
 * film once, and FilmStage decodes it, draws a still panorama, plays it through VideoPlayer and
 * finally converts its colours on the processor; the sum of the first two is the yardstick for the
 * others. The stage's world runs on a manual clock, so game time moves only when Draw advances it,
 * while the cost is read from the processor clock. The second benchmark plays a short film of the
 * sample tour instead.
 */
#include "BenchPlayer.h"
#include "BenchWorld.h"
#include "engine/base/System.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/sound/MediaThread.h"
#include "engine/video/PictureDecoder.h"
#include "media/films/PanoramaScreen.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>

#include <thread>

using namespace lumora;

namespace {

// Both sides are even, as the colour planes have half the width and half the height.
constexpr glm::ivec2 filmSize{3840, 1920};
// Three seconds of film: 90 frames at 30 a second.
constexpr int filmFrames = 90, frameRate = 30;

/// Processor seconds of all threads together.
double ProcessorTime() { return double(std::clock()) / CLOCKS_PER_SEC; }

/// A film in which the island drifts by, with the bit rate of a camera's panorama film.
class LargeFilm {
public:
    // The first call encodes the film, which takes long, so callers ask for the file before they
    // start to measure. The file stays until the program ends.
    static const Path& File() {
        static LargeFilm film;
        return film.file;
    }
    ~LargeFilm() { std::filesystem::remove(file); }

private:
    LargeFilm() {
        const AVCodec* h264 = avcodec_find_encoder_by_name("libx264");
        if (!h264) throw std::runtime_error("this FFmpeg writes no H.264");
        MediaPtr<AVCodecContext> encoder(avcodec_alloc_context3(h264));
        encoder->width = filmSize.x;
        encoder->height = filmSize.y;
        encoder->pix_fmt = AV_PIX_FMT_YUV420P;
        // A frame's time stamp is thus simply its number: frame 45 stands at 1.5 seconds.
        encoder->time_base = {1, frameRate};
        encoder->bit_rate = 30'000'000;
        encoder->thread_count = 0;
        // MP4 keeps the codec's parameter sets in its header, not in the stream. The flag works
        // only if it is set before the encoder opens.
        encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        AVDictionary* options = nullptr;
        av_dict_set(&options, "preset", "veryfast", 0);
        av_log_set_level(AV_LOG_QUIET);
        CheckMedia(avcodec_open2(encoder.get(), h264, &options));

        AVFormatContext* output = nullptr;
        CheckMedia(avformat_alloc_output_context2(&output, nullptr, "mp4", nullptr));
        AVStream* track = avformat_new_stream(output, nullptr);
        // Must follow avcodec_open2, which creates the parameter sets that are copied here.
        avcodec_parameters_from_context(track->codecpar, encoder.get());
        CheckMedia(avio_open(&output->pb, file.c_str(), AVIO_FLAG_WRITE));
        CheckMedia(avformat_write_header(output, nullptr));
        MediaPtr<AVPacket> packet(av_packet_alloc());
        // The one extra round sends null, which makes the encoder hand out the frames it still
        // holds back.
        for (int number = 0; number <= filmFrames; number++) {
            avcodec_send_frame(encoder.get(), number < filmFrames ? Paint(number).get() : nullptr);
            while (avcodec_receive_packet(encoder.get(), packet.get()) >= 0) {
                // Writing the header may have changed the track's time base, so the encoder's
                // stamps are converted to it.
                av_packet_rescale_ts(packet.get(), encoder->time_base, track->time_base);
                // Takes over the packet's data and leaves the packet blank, so the next round can
                // use it again.
                av_interleaved_write_frame(output, packet.get());
            }
        }
        // Writes the index without which the film cannot be played, so it comes before the file is
        // closed.
        av_write_trailer(output);
        avio_closep(&output->pb);
        avformat_free_context(output);
    }

    MediaPtr<AVFrame> Paint(int number) const {
        MediaPtr<AVFrame> frame(av_frame_alloc());
        frame->format = AV_PIX_FMT_YUV420P;
        frame->width = filmSize.x;
        frame->height = filmSize.y;
        frame->pts = number;
        // Needs the format and the size set above to know how much to allocate.
        CheckMedia(av_frame_get_buffer(frame.get(), 0));
        // Green serves as brightness, and the colour planes hold half the difference of blue or
        // red from green, around 128. The difference is at most 255 either way, so the result
        // stays within 1 to 255. Exact colours do not matter here, only detail and movement. In
        // frame 32, row 0 has moved by 32 * 100 / 64 = 50 pixels and row 400 by 100.
        for (int plane = 0; plane < 3; plane++)
            for (int step = plane ? 2 : 1, y = 0; y < filmSize.y; y += step)
                for (int x = 0; x < filmSize.x; x += step) {
                    // Each row moves at its own speed, so that no frame is just a shifted copy of the last one.
                    const uint8_t* pixel =
                        island.Pixel((x + number * (100 + y / 4) / 64) % island.width, y % island.height);
                    // Rows start linesize apart, which can be more than the plane's width because
                    // of padding.
                    frame->data[plane][y / step * frame->linesize[plane] + x / step] =
                        plane ? uint8_t(128 + (pixel[plane == 1 ? 2 : 0] - pixel[1]) / 2) : pixel[1];
                }
        return frame;
    }

    Path file = std::filesystem::temp_directory_path() / fmt::format("lumora-bench-{}.mp4", getpid());
    Image island = DecodeImage(ReadFile(Folders::Assets() / "tours/lighthouse-point/preview.jpg").value());
};

/// A view of 1280 by 720. Measures what one frame costs in each way of showing a panorama film.
class FilmStage {
public:
    FilmStage() {
        Display::Open({.offscreen = true, .width = 1280, .height = 720});
        auto& camera = Object::Create("Camera").Add<Camera>();
        camera.fieldOfView = 70;
        // Leaves out what is meant for the right eye alone, so that one plain view is drawn.
        camera.mask = ~LayerBit(Layer::RightEye);
    }

    // Returns the processor seconds for each film frame, including whatever `use` does with it.
    // Without `use` it is the cost of bare decoding.
    static double Decoding(const std::function<void(const AVFrame&)>& use = {}) {
        MediaInput input({Address::OfProgram(LargeFilm::File().string())}, {});
        PictureDecoder decoder(input, *input.Choose(MediaInput::Track::Picture));
        double start = ProcessorTime();
        for (bool more = true; more;) {
            MediaPtr<AVPacket> packet = input.Read();
            // At the end of the film the null packet is still sent, and the loop below then
            // collects the last frames before `more` ends it.
            more = packet != nullptr;
            decoder.Send(packet.get());
            while (auto frame = decoder.Receive())
                if (use) use(*frame->owner);
        }
        return (ProcessorTime() - start) / filmFrames;
    }

    double Still() {
        Object& cube = Surround(Texture::Create(Image(filmSize.x, filmSize.y)), FilmLayout::Projection::Cube);
        // Starts after Surround has drawn once, so that the first frame's preparations do not
        // count.
        double start = ProcessorTime();
        for (int i = 0; i < filmFrames; i++) Draw();
        cube.Destroy();
        return (ProcessorTime() - start) / filmFrames;
    }

    /// The way in which the player does it.
    double ConvertingInTheShader() {
        Object& object = Object::Create("Film");
        auto& player = object.Add<VideoPlayer>();
        player.Open({Address::OfProgram(LargeFilm::File().string())}, true);
        // Waits until the picture shown is at most 2 ms older than `time`. No picture yet counts
        // as -1, so standUntil(0) waits for the first one. A player that closes ends the wait, and
        // sleeping costs no processor time.
        auto standUntil = [&](double time) {
            while (player.IsOpen() && player.ShownTime().value_or(-1) < time - 0.002) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                // Updates only the player: nothing is drawn and no time passes.
                Time::BeginFrame();
                player.Update();
            }
        };
        standUntil(0);
        object.Add<PanoramaScreen>().Show(player, {}, 400);
        Draw(0);
        double start = ProcessorTime();
        for (int i = 1; i < filmFrames; i++) {
            Draw();
            // Lets the picture lag one frame behind: at 0.5 seconds, one from about 0.465 on is
            // enough. Without the wait the manual clock could run ahead of the decoder, and the
            // frames would not carry their share of decoding.
            standUntil(player.CurrentTime() - 1.0 / frameRate);
        }
        object.Destroy();
        // The first picture was shown before the measurement, which leaves 89 frames.
        return (ProcessorTime() - start) / (filmFrames - 1);
    }

    // Decodes, converts each frame to RGBA, uploads it and draws it. Each upload is 3840 * 1920 *
    // 4 bytes, about 29.5 MB.
    double ConvertingBefore() {
        Image colours(filmSize.x, filmSize.y);
        TexturePtr texture = Texture::Create(colours);
        Object& sphere = Surround(texture, FilmLayout::Projection::Sphere);
        SwsContext* scaler = sws_getContext(filmSize.x, filmSize.y, AV_PIX_FMT_YUV420P, filmSize.x, filmSize.y,
                                            AV_PIX_FMT_RGBA, SWS_FAST_BILINEAR, nullptr, nullptr, nullptr);
        double seconds = Decoding([&](const AVFrame& frame) {
            // RGBA lies in a single plane, so the other three pointers and strides stay zero.
            uint8_t* planes[4] = {colours.pixels.data()};
            int strides[4] = {4 * filmSize.x};
            sws_scale(scaler, frame.data, frame.linesize, 0, filmSize.y, planes, strides);
            texture->Update(0, 0, filmSize.x, filmSize.y, colours.pixels.data());
            Draw();
        });
        sws_freeContext(scaler);
        sphere.Destroy();
        return seconds;
    }

private:
    // Puts the texture on a shape around the camera and draws it once without advancing time. The
    // caller destroys the object returned.
    Object& Surround(TexturePtr texture, FilmLayout::Projection projection) {
        auto& shape = Object::Create("Still").Add<MeshRenderer>();
        shape.GetObject().SetLocalScale(400);
        shape.mesh = FilmLayout{projection}.BuildMesh(filmSize);
        shape.material = std::make_shared<Material>("unlit");
        shape.material->testDepth = shape.material->writeDepth = false;
        shape.material->Set("_Texture", std::move(texture));
        Draw(0);
        return shape.GetObject();
    }
    void Draw(double seconds = 1.0 / frameRate) {
        bench.clock->Advance(seconds);
        Renderer::Forget(); // each frame is drawn, though nothing may have changed
        bench.world->Step();
        // Waits until the drawing is done, so that work which the driver does on the processor
        // falls into the measured span.
        glFinish();
    }

    // Declared before the world and the renderer and therefore destroyed after them: the display
    // closes last.
    struct Closing {
        ~Closing() { Display::Close(); }
    } closing;
    BenchWorld bench;
    Renderer renderer;
};

/// Showing a film frame, compared with bare decoding plus a frame of a still panorama. "before" is the same with
/// colours that the processor computes.
void PanoramaFilmFrame(benchmark::State& state) {
    for (auto _ : state) try {
            FilmStage stage;
            // If decoding takes 10 ms and the still 2 ms, a film frame of 15 ms gives a ratio of
            // 1.25.
            double decoding = stage.Decoding(), still = stage.Still();
            state.counters["decoding ms"] = 1000 * decoding;
            state.counters["still ms"] = 1000 * still;
            state.counters["ratio"] = stage.ConvertingInTheShader() / (decoding + still);
            state.counters["before"] = stage.ConvertingBefore() / (decoding + still);
        } catch (const std::exception& error) {
            state.SkipWithError(error.what());
        }
    state.counters["limit"] = 1.5;
}
BENCHMARK(PanoramaFilmFrame)->Iterations(1);

/// Threads, descriptors and memory after 100 films, compared with after 5. The one that has grown most counts.
void FilmsOpenedAndClosed(benchmark::State& state) {
    FilmStage stage;
    auto& player = Object::Create("Film").Add<VideoPlayer>();
    Path file = Folders::Assets() / "tours/lighthouse-point/media/evening-comes.mp4";
    Address film = Address::OfProgram(file.string());
    // Plays each film up to its first picture and closes it, then returns the numbers of threads
    // and open descriptors and the resident bytes.
    auto heldAfter = [&](int films) {
        for (int i = 0; i < films; i++) {
            player.Open({film}, true);
            while (player.IsOpen() && !player.GetTexture()) World::Get().Step();
            if (!player.IsOpen()) state.SkipWithError("the film does not play");
            player.Close();
            // Threads that are still finishing would otherwise be counted as left behind.
            MediaThread::WaitForAll(10);
        }
        // Each entry of these folders is one thread or one descriptor. The descriptor that the
        // listing itself opens is in both counts.
        auto count = [](const char* folder) { return std::distance(std::filesystem::directory_iterator(folder), {}); };
        System::ReleaseFreedMemory(); // what the next film can use is not lost
        return glm::dvec3(count("/proc/self/task"), count("/proc/self/fd"), ResidentBytes());
    };
    for (auto _ : state) {
        // `few` is complete before the other 95 films start, so the second count stands at 100.
        // The division goes part by part: 12 threads that become 13 give 1.083, which is over the
        // limit.
        glm::dvec3 few = heldAfter(5), grown = heldAfter(95) / few;
        state.counters["ratio"] = std::max({grown.x, grown.y, grown.z});
    }
    state.counters["limit"] = 1.05;
}
// A second iteration would take its count of `few` after 100 films rather than after 5.
BENCHMARK(FilmsOpenedAndClosed)->Iterations(1);

} // namespace
