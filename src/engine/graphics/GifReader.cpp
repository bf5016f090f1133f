#include "engine/graphics/ImageReaders.h"

#include <gif_lib.h>

#include <cstring>

namespace lumora {

namespace {

/// A file that is cut off, or has junk at its end, plays the frames that are whole.
class GifFrames : public FrameReader {
public:
    explicit GifFrames(std::string_view data) : data(data) {
        Restart();
        SetSize({gif->SWidth, gif->SHeight});
        while (FindPicture() && SkipPicture()) frameCount++;
        if (frameCount == 0) throw Failed(Failure::Kind::Damaged, "a GIF picture");
        Restart();
    }

    void Restart() override {
        rest = data;
        auto read = [](GifFileType* file, GifByteType* to, int wanted) {
            std::string_view& rest = static_cast<GifFrames*>(file->UserData)->rest;
            size_t count = std::min(rest.size(), size_t(wanted));
            std::memcpy(to, rest.data(), count);
            rest.remove_prefix(count);
            return int(count);
        };
        gif.reset(DGifOpen(this, read, nullptr));
        if (!gif) throw Failed(Failure::Kind::Damaged, "a GIF picture");
        canvas = {};
    }

    std::optional<Frame> Next() override {
        constexpr int restoreAsSomeWriteIt = 4;
        if (!FindPicture()) return {};
        if (canvas.Empty()) canvas = Image(size.x, size.y);
        Frame frame{canvas, PlainDelay(10 * control.DelayTime)};
        if (!DrawPicture(frame.image)) return {};
        if (control.DisposalMode != DISPOSE_PREVIOUS && control.DisposalMode != restoreAsSomeWriteIt)
            canvas = frame.image;
        if (control.DisposalMode == DISPOSE_BACKGROUND) ClearPicture();
        return frame;
    }

private:
    /// Reads on to the next picture, and the settings that stand before it.
    bool FindPicture() {
        control = {.TransparentColor = NO_TRANSPARENT_COLOR};
        for (GifRecordType type; DGifGetRecordType(gif.get(), &type) == GIF_OK && type != TERMINATE_RECORD_TYPE;) {
            if (type == IMAGE_DESC_RECORD_TYPE) return DGifGetImageHeader(gif.get()) == GIF_OK && LiesOnCanvas();
            if (!ReadExtension()) break;
        }
        return false;
    }

    bool LiesOnCanvas() const {
        const GifImageDesc& place = gif->Image;
        return place.Width > 0 && place.Height > 0 && place.Left + place.Width <= size.x &&
               place.Top + place.Height <= size.y;
    }

    bool ReadExtension() {
        int code;
        GifByteType* block;
        if (DGifGetExtension(gif.get(), &code, &block) != GIF_OK) return false;
        if (block && code == GRAPHICS_EXT_FUNC_CODE) DGifExtensionToGCB(block[0], block + 1, &control);
        std::string_view name = block ? std::string_view(reinterpret_cast<char*>(block + 1), block[0]) : "";
        bool loops = code == APPLICATION_EXT_FUNC_CODE && (name == "NETSCAPE2.0" || name == "ANIMEXTS1.0");
        while (block) {
            if (DGifGetExtensionNext(gif.get(), &block) != GIF_OK) return false;
            if (loops && block && block[0] > 2 && block[1] == 1 && !std::exchange(loopsKnown, true))
                loopCount = block[2] | block[3] << 8;
        }
        return true;
    }

    bool SkipPicture() {
        int codeSize;
        GifByteType* block;
        if (DGifGetCode(gif.get(), &codeSize, &block) != GIF_OK) return false;
        while (block)
            if (DGifGetCodeNext(gif.get(), &block) != GIF_OK) return false;
        return true;
    }

    bool DrawPicture(Image& image) {
        const GifImageDesc& place = gif->Image;
        const ColorMapObject* colours = place.ColorMap ? place.ColorMap : gif->SColorMap;
        if (!colours) return false;
        std::vector<GifPixelType> line(place.Width);
        // Interlaced ones send every 8th row, then those between, ever finer.
        static constexpr int starts[] = {0, 4, 2, 1}, steps[] = {8, 8, 4, 2};
        for (int pass = 0; pass < (place.Interlace ? 4 : 1); pass++)
            for (int y = place.Interlace ? starts[pass] : 0; y < place.Height; y += place.Interlace ? steps[pass] : 1) {
                if (DGifGetLine(gif.get(), line.data(), place.Width) != GIF_OK) return false;
                DrawLine(image.Pixel(place.Left, size.y - 1 - place.Top - y), line, *colours);
            }
        return true;
    }

    void DrawLine(uint8_t* pixel, const std::vector<GifPixelType>& line, const ColorMapObject& colours) const {
        for (int index : line) {
            if (index != control.TransparentColor && index < colours.ColorCount) {
                const GifColorType& colour = colours.Colors[index];
                pixel[0] = colour.Red, pixel[1] = colour.Green, pixel[2] = colour.Blue, pixel[3] = 255;
            }
            pixel += 4;
        }
    }

    void ClearPicture() {
        const GifImageDesc& place = gif->Image;
        for (int y = 0; y < place.Height; y++)
            std::memset(canvas.Pixel(place.Left, size.y - 1 - place.Top - y), 0, size_t(place.Width) * 4);
    }

    struct Close {
        void operator()(GifFileType* file) const { DGifCloseFile(file, nullptr); }
    };
    std::string_view data, rest;
    std::unique_ptr<GifFileType, Close> gif;
    GraphicsControlBlock control{};
    /// Whether a loop count was read: the first one in the file counts.
    bool loopsKnown = false;
    /// The canvas onto which the next frame is drawn.
    Image canvas;
};

} // namespace

std::unique_ptr<FrameReader> OpenGif(std::string_view data) { return std::make_unique<GifFrames>(data); }

} // namespace lumora
