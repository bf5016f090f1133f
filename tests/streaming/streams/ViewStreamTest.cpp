/*
 * Lets a headset's view travel through encoder and decoder in one program, and compares the
 * picture that arrives with a scene of known colours. `Streaming` builds the scene, records each
 * chunk and passes it on unless `lose` drops it. Most tests change a setting, wait with `See` for
 * new pictures and check the fields. Others drop everything at first and replay the recorded
 * chunks, altered or incomplete, to test the decoder alone. The decoder also works while the world
 * stands still, so those tests may sleep before they step it.
 */
#include "engine/graphics/Drawable.h"
#include "engine/graphics/Renderer.h"
#include "streaming/streams/GameViewDecoder.h"
#include "streaming/streams/GameViewEncoder.h"
#include "support/TestDisplay.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

#include <thread>

using namespace lumora;

namespace {

using Format = VelaMediaFrameFormat;

/// A headset and a station in one world. Everything that the headset streams arrives, except what `lose` drops.
struct Streaming {
    // The order matters: display, world and renderer have to exist before the camera and the
    // coders are made, and they go last.
    TestDisplay display{640, 352};
    TestWorld world;
    Renderer renderer;
    Camera& camera = AddCamera();
    GameViewEncoder& encoder = Object::Create("Encoder").Add<GameViewEncoder>();
    GameViewDecoder& decoder = Object::Create("Decoder").Add<GameViewDecoder>();
    std::vector<std::string> sent;
    // Gets the number of the chunk, counted from 1, because the chunk is recorded before the
    // question is asked. Dropped chunks are in `sent` as well.
    std::function<bool(int /*number*/)> lose = [](int) { return false; };
    int pictures = 0;

    // Three of the four quarters get a coloured field. The lower right one stays empty and shows
    // the camera's grey.
    Streaming() {
        AddField({-1, 1}, {1, 0, 0, 1});
        AddField({1, 1}, {0, 0.8f, 0.2f, 1});
        AddField({-1, -1}, {0.1f, 0.2f, 1, 1});
        encoder.resolution = {640, 352};
        encoder.settings.quality = 90;
        encoder.onDataByteReadyEvent.Add(decoder, [this](const std::string& chunk) {
            sent.push_back(chunk);
            if (!lose(int(sent.size()))) decoder.ProcessImageData(chunk);
        });
        decoder.onReceivedTextureEvent.Add(decoder, [this](auto&) { pictures++; });
    }

    /// Waits for this many more pictures.
    bool See(int more) {
        // The goal is fixed at the call, so it counts from now on. Pictures that were under way
        // before a setting was changed count too, which is why tests ask for several.
        return world.StepUntil([this, wanted = pictures + more] { return pictures >= wanted; });
    }
    Image Seen() const {
        const TexturePtr& texture = decoder.GetReceivedTexture();
        RenderTarget copy(texture->Width(), texture->Height(), false);
        Material plain("unlit");
        Renderer::Blit(texture, copy, plain);
        return copy.Read();
    }
    // Looks at the middle of each quarter. In a picture of 640 by 352 the place {1, 3} is the
    // pixel {160, 264}, and rows count from the bottom.
    void ExpectTheFields(bool grey = false) const {
        Image seen = Seen();
        glm::ivec2 size(seen.width, seen.height);
        struct Field {
            glm::ivec2 place;
            glm::ivec3 colour;
        };
        for (auto [place, colour] : {Field{{1, 3}, {255, 0, 0}}, Field{{3, 3}, {0, 204, 51}},
                                     Field{{1, 1}, {26, 51, 255}}, Field{{3, 1}, {128, 128, 128}}}) {
            // The brightness that a grey stream keeps of a colour. Red gives 0.299 * 255, which is
            // 76.
            auto light = int(0.299 * colour.r + 0.587 * colour.g + 0.114 * colour.b);
            EXPECT_TRUE(Shows(seen, size * place / 4, grey ? glm::ivec3(light) : colour, 20));
        }
    }

private:
    static Camera& AddCamera() {
        Object& object = Object::Create("Camera");
        object.tag = "MainCamera";
        auto& camera = object.Add<Camera>();
        camera.clearColour = Colour(0.5f, 0.5f, 0.5f, 1);
        return camera;
    }
    // A field of size 20 with its centre 10 from the axis reaches exactly to the axis, so the
    // fields meet in the middle of the view.
    static void AddField(glm::vec2 place, Colour colour) {
        Object& object = Object::Create("Field");
        object.SetPosition({place * 10.0f, 10});
        object.SetLocalScale(20);
        auto& field = object.Add<MeshRenderer>();
        field.mesh = Mesh::Quad();
        field.material = std::make_shared<Material>("colour");
        field.material->Set("_Colour", colour);
    }
};

} // namespace

TEST(ViewStream, ShowsWhatTheHeadsetHasDrawn) {
    Streaming streaming;
    ViewSettings& settings = streaming.encoder.settings;
    struct Case {
        Format format;
        VelaMediaVPXVersion version = VelaMediaVPXVersion::VP8;
        VelaChromaSubsampling subsampling = VelaChromaSubsampling::Subsampling420;
        VelaZipProcessMode packed = VelaZipProcessMode::None;
    };
    using enum VelaChromaSubsampling;
    for (auto [format, version, subsampling, packed] :
         {Case{Format::VelaVPX}, Case{Format::VelaVPX, VelaMediaVPXVersion::VP9},
          Case{Format::VelaVPX, VelaMediaVPXVersion::VP9, Subsampling444},
          Case{Format::VelaVPX, VelaMediaVPXVersion::VP8, Subsampling444, VelaZipProcessMode::HighPerformance},
          Case{Format::VelaVPX, VelaMediaVPXVersion::VP8, Gray}, Case{Format::VelaAV1},
          Case{Format::VelaMJPEG, {}, Subsampling444},
          Case{Format::VelaMJPEG, {}, Gray, VelaZipProcessMode::HighPerformance}}) {
        SCOPED_TRACE(fmt::format("format {}, version {}, subsampling {}", int(format), int(version), int(subsampling)));
        settings.outputFormat = format;
        settings.vpxVersion = version;
        settings.chromaSubsampling = subsampling;
        settings.gZipMode = packed;
        settings.ignoreSimilarTexture = false;
        // Turning both off and on again makes them begin anew with the format just set.
        for (bool on : {false, true}) {
            streaming.encoder.SetEnabled(on);
            streaming.decoder.SetEnabled(on);
        }
        // Cleared after the restart, so that the first chunk looked at below belongs to this case.
        // Its byte 13 carries the format.
        streaming.sent.clear();
        ASSERT_TRUE(streaming.See(3));
        streaming.ExpectTheFields(subsampling == Gray);
        EXPECT_EQ(uint8_t(streaming.sent[0][13]), uint8_t(format));
    }
}

TEST(ViewStream, GivesPlainPixels) {
    Streaming streaming;
    streaming.encoder.settings.outputFormat = Format::RGBA;
    std::string pixels;
    streaming.encoder.onRawFrameReadyEvent.Add(streaming.encoder, [&](auto& frame, Format format) {
        if (format == Format::RGBA) pixels = frame;
    });
    ASSERT_TRUE(streaming.world.StepUntil([&] { return !pixels.empty(); }));
    ASSERT_EQ(pixels.size(), size_t(640 * 352 * 4));
    // Row 88 and column 160, with four bytes for a pixel. The raw frame begins with the top row,
    // so this lies in the red field.
    EXPECT_EQ(pixels.substr((88 * 640 + 160) * 4, 4), std::string("\xff\0\0\xff", 4));
    // Plain pixels go to the raw event only. The listener for chunks is there, but gets nothing.
    EXPECT_TRUE(streaming.sent.empty());

    // Brightness and two colour differences, with one or two bytes for each value.
    std::string planes;
    streaming.encoder.settings.outputFormat = Format::YUV;
    streaming.encoder.onRawFrameReadyEvent.Add(streaming.encoder, [&](auto& frame, Format format) {
        if (format == Format::YUV) planes = frame;
    });
    // The colour planes have half the width and half the height, so row 88 and column 160 become
    // row 44 and column 80.
    constexpr size_t pixelCount = 640 * 352, redPixel = 88 * 640 + 160, redColour = 44 * 320 + 80;
    using enum VelaChromaSubsampling;
    for (auto [subsampling, bytes] : {std::pair(Subsampling420, 1), {Subsampling42016, 2}}) {
        streaming.encoder.settings.chromaSubsampling = subsampling;
        // The size tells the two layouts apart: 337920 bytes with one byte for a value and 675840
        // with two. A frame from before the change is therefore not taken for the new one.
        ASSERT_TRUE(streaming.world.StepUntil([&] { return planes.size() == pixelCount * 3 / 2 * bytes; }));
        // Takes the last byte of a value. With two bytes that is the higher one, so both layouts
        // can be compared with the same numbers.
        auto value = [&, bytes = size_t(bytes)](size_t at) { return int(uint8_t(planes[(at + 1) * bytes - 1])); };
        EXPECT_NEAR(value(redPixel), 76, 1);
        EXPECT_NEAR(value(pixelCount + redColour), 85, 1);
        // The second colour plane follows the brightness and the first colour plane, which has a
        // quarter of its size. It therefore begins at 5/4 of the pixel count.
        EXPECT_NEAR(value(pixelCount * 5 / 4 + redColour), 255, 1);
    }
}

/// A headset has a camera for each eye, and one for the mirror in the window.
TEST(ViewStream, SendsEitherEyeOrBoth) {
    Streaming streaming;
    Object& head = Object::Create("Head");
    std::vector<Camera*> eyes;
    // Each eye stands right in front of one field, the left one before red and the right one
    // before green, so the colour tells whose picture was sent.
    for (float x : {-10.0f, 10.0f}) {
        auto& eye = Object::Create("Eye", head).Add<Camera>();
        eye.GetObject().SetPosition({x, 10, 0});
        eye.target = std::make_shared<RenderTarget>(640, 352);
        eyes.push_back(&eye);
    }
    streaming.camera.depth = 1;
    streaming.camera.mirrors = eyes[0];
    constexpr glm::ivec3 red{255, 0, 0}, green{0, 204, 51};
    using enum VelaMediaViewTargetIndex;
    // A single eye fills the whole picture, so both halves have its colour. With both eyes, each
    // has its own half.
    for (auto [sent, left, right] : {std::tuple(Left, red, red), {Right, green, green}, {Stereo, red, green}}) {
        streaming.encoder.viewTargetIndex = sent;
        ASSERT_TRUE(streaming.See(4));
        Image seen = streaming.Seen();
        EXPECT_TRUE(Shows(seen, {seen.width / 4, seen.height / 2}, left, 20)) << int(sent);
        EXPECT_TRUE(Shows(seen, {seen.width * 3 / 4, seen.height / 2}, right, 20)) << int(sent);
    }
}

TEST(ViewStream, FollowsItsCaptureModes) {
    Streaming streaming;
    for (auto mode : {VelaMediaCaptureMode::FullScreen, VelaMediaCaptureMode::RenderCam}) {
        streaming.encoder.captureMode = mode;
        streaming.encoder.renderCam = streaming.camera;
        ASSERT_TRUE(streaming.See(4));
        streaming.ExpectTheFields();
    }
    streaming.encoder.panoramaMode = true;
    ASSERT_TRUE(streaming.See(4));
    // The fields begin 10 metres away. Behind the camera there is nothing.
    Image around = streaming.Seen();
    // The width covers a full turn, so 1/32 beside the middle is 11.25 degrees to the left, and
    // 1/16 above the middle is as much upwards. At a distance of 10 metres both are about 2
    // metres, well inside the red field.
    EXPECT_TRUE(Shows(around, {around.width * 15 / 32, around.height * 9 / 16}, {255, 0, 0}, 12));
    EXPECT_TRUE(Shows(around, {around.width * 17 / 32, around.height * 9 / 16}, {0, 204, 51}, 12));
    EXPECT_TRUE(Shows(around, {around.width / 32, around.height * 9 / 16}, {128, 128, 128}, 12));
}

TEST(ViewStream, TakesNothingWhileNobodyWatches) {
    Streaming streaming;
    ASSERT_TRUE(streaming.See(1));
    streaming.encoder.onDataByteReadyEvent.RemoveAll();
    streaming.world.Run(0.2);
    TexturePtr before = streaming.encoder.GetStreamTexture();
    // Another size would need another texture, so the unchanged pointer below shows that no
    // picture was taken.
    streaming.encoder.resolution = {320, 176};
    streaming.world.Run(1);
    EXPECT_EQ(streaming.encoder.GetStreamTexture(), before);
}

TEST(ViewStream, IsWholeAgainAfterLosses) {
    Streaming streaming;
    streaming.encoder.settings.maxKeyframeInterval = 5;
    ASSERT_TRUE(streaming.See(1));
    streaming.lose = [](int number) { return number % 3 == 0; };
    streaming.world.Run(1);
    streaming.lose = [](int) { return false; };
    // Eight pictures are more than the interval of five, so a key frame is among those sent after
    // the losses.
    ASSERT_TRUE(streaming.See(8));
    streaming.ExpectTheFields();
}

TEST(ViewStream, ShowsItsLastWholePictureUntilTheNextKeyFrameWhenOneIsMissing) {
    Streaming streaming;
    streaming.encoder.settings.maxKeyframeInterval = 20;
    streaming.lose = [](int) { return true; };
    // The number of a frame is in bytes 2 and 3, the lower one first. The casts keep bytes above
    // 127 from counting as negative.
    auto idOf = [](const std::string& chunk) { return int(uint8_t(chunk[2])) + 256 * int(uint8_t(chunk[3])); };
    // A frame may consist of several chunks. Once frame 23 has begun, frame 22, the last one
    // needed, is complete.
    ASSERT_TRUE(
        streaming.world.StepUntil([&] { return !streaming.sent.empty() && idOf(streaming.sent.back()) >= 23; }));
    streaming.encoder.SetEnabled(false);
    // Hands over the chunks of the frames `from` to `to`, both included, and tells whether a new
    // picture has appeared.
    auto shows = [&](int from, int to) {
        for (const std::string& chunk : streaming.sent)
            if (idOf(chunk) >= from && idOf(chunk) <= to) streaming.decoder.ProcessImageData(chunk);
        std::this_thread::sleep_for(std::chrono::milliseconds(300)); // the decoder works
        int before = streaming.pictures;
        streaming.world.Run(0.1);
        return streaming.pictures > before;
    };
    EXPECT_TRUE(shows(0, 4));
    // Frame 5 is left out. The frames after it only describe changes, so none may be shown before
    // the key frame 20.
    EXPECT_FALSE(shows(6, 19));
    EXPECT_TRUE(shows(20, 22));
    ChunkReader::Tally frames = streaming.decoder.Frames();
    // The frames 0 to 22 are 23, of which 22 were handed over. Both tallies are one lower, and the
    // difference between them is the missing frame 5.
    EXPECT_EQ(frames.sent, 22);
    EXPECT_EQ(frames.whole, 21);
}

/// A slow program would otherwise have more to show the slower it is.
TEST(ViewStream, ShowsOnlyTheNewestOfSeveralPictures) {
    Streaming streaming;
    streaming.lose = [](int) { return true; };
    ASSERT_TRUE(streaming.world.StepUntil([&] { return streaming.sent.size() > 20; }));
    streaming.encoder.SetEnabled(false);
    for (const std::string& chunk : streaming.sent) streaming.decoder.ProcessImageData(chunk);
    std::this_thread::sleep_for(std::chrono::milliseconds(300)); // the decoder works on, the program does not
    // `before` keeps its value between the calls, so each call compares the count with that of the
    // call before. However many pictures are waiting, the count may grow by one at most.
    ASSERT_TRUE(streaming.world.StepUntil([&, before = 0]() mutable {
        EXPECT_LE(streaming.pictures - std::exchange(before, streaming.pictures), 1);
        return streaming.pictures > 0;
    }));
    streaming.ExpectTheFields();
}

TEST(ViewStream, ChangesItsSizeWhileItRuns) {
    Streaming streaming;
    ASSERT_TRUE(streaming.See(2));
    EXPECT_EQ(streaming.decoder.GetReceivedTexture()->Width(), 640);
    streaming.encoder.resolution = {320, 240};
    // The stream keeps the shape of the view and fits into the wanted size: 320 * 352 / 640 is
    // 176, not 240.
    EXPECT_EQ(streaming.encoder.StreamSize(), glm::ivec2(320, 176));
    // Neither side is restarted here. The decoder has to notice the new size in the stream itself.
    ASSERT_TRUE(streaming.world.StepUntil([&] { return streaming.decoder.GetReceivedTexture()->Width() == 320; }));
    streaming.ExpectTheFields();
}

TEST(ViewStream, TakesAnUnknownFormatForNoOther) {
    Streaming streaming;
    streaming.lose = [](int) { return true; };
    ASSERT_TRUE(streaming.world.StepUntil([&] { return streaming.sent.size() > 20; }));
    // A copy, because the encoder still runs and adds to the list while the chunks are altered and
    // replayed.
    std::vector<std::string> sent = streaming.sent;
    // The true format must be last. `pictures` is never set back, so any picture from a wrong
    // format would make the checks that follow it fail.
    for (int format : {22, 32, 40, 255, int(Format::VelaVPX)}) {
        // The same frames are replayed for each format, so the decoder has to forget what it has
        // already received.
        for (bool on : {false, true}) streaming.decoder.SetEnabled(on);
        for (std::string& chunk : sent) {
            chunk[13] = char(format);
            streaming.decoder.ProcessImageData(chunk);
        }
        streaming.world.Run(0.5);
        EXPECT_EQ(streaming.pictures > 0, format == int(Format::VelaVPX)) << format;
    }
}

TEST(ViewStream, IgnoresNoise) {
    Streaming streaming;
    ASSERT_TRUE(streaming.See(1));
    ChunkWriter writer(ChunkLayout::Video());
    writer.id = 500;
    // Covers 40 format numbers, each once as packed and once as plain data, with bytes that change
    // from one to the next.
    for (int format = 0; format < 40; format++)
        for (int packed : {0, 1}) {
            std::string noise(200, char(format * 7 + packed));
            for (const std::string& chunk : writer.Write(noise, std::string{char(packed), char(format), 0}, true))
                streaming.decoder.ProcessImageData(chunk);
        }
    // The real stream has to go on after the noise, without a restart of the decoder.
    ASSERT_TRUE(streaming.See(3));
    streaming.ExpectTheFields();
}
