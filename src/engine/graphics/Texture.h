#pragma once

#include "engine/graphics/GlHandle.h"
#include "engine/graphics/Image.h"

#include <memory>

namespace lumora {

/// A picture on the graphics card; freed with its last owner. Clamped at its edges. Without a display it has its size
/// and nothing else.
class Texture {
public:
    enum class Filter { Nearest, Bilinear, Mipmapped };
    /// The last two are compressed, in blocks of 4 by 4 pixels: without opacity, and with it.
    enum class Format { Colour, OneChannel, BC1, BC3 };
    /// Whether the open display takes the compressed formats.
    static bool TakesCompressed();
    static size_t BytesOf(Format format, int width, int height);

    static std::shared_ptr<Texture> Create(const Image& image, Filter filter = Filter::Bilinear);
    /// Empty, to be filled piece by piece or drawn into.
    static std::shared_ptr<Texture> Create(int width, int height, Format format = Format::Colour,
                                           Filter filter = Filter::Bilinear);
    ~Texture();

    /// Replaces a part; rows from the bottom, as many bytes a pixel as the format has channels.
    void Update(int x, int y, int width, int height, const uint8_t* pixels);
    /// Whole rows of one of its smaller copies, or of the picture itself at level 0: for whoever has made the copies
    /// beside the frame.
    void UpdateRows(int level, int y, int rows, const Image& image);
    /// The same from bytes in its own format; compressed rows come in fours.
    void UpdateRows(int level, int y, int rows, const void* data);
    /// Instead of being clamped.
    void Repeat();
    int Width() const { return width; }
    int Height() const { return height; }
    unsigned Handle() const { return handle.Name(); }
    /// Gives it to a sampler of the program in use.
    void Bind(int unit) const;
    /// Bytes of all textures together.
    static size_t TotalBytes();

private:
    Texture(int width, int height, Format format, Filter filter);
    int width, height;
    Format format;
    Filter filter;
    size_t bytes = 0;
    GlHandle handle;
    mutable bool mipmapsStale = false;
};
using TexturePtr = std::shared_ptr<Texture>;

/// A texture that cameras draw into.
class RenderTarget {
public:
    RenderTarget(int width, int height, bool withDepth = true, Texture::Format format = Texture::Format::Colour);
    /// Without a picture of its own: it draws into those that it is lent, such as a headset's.
    explicit RenderTarget(glm::ivec2 size, bool withDepth = true);
    /// OpenGL's name of a texture of its size; 0 gives it back.
    void Borrow(unsigned texture);

    glm::ivec2 Size() const { return size; }
    /// Null where it only borrows.
    const TexturePtr& Picture() const { return picture; }
    unsigned Handle() const { return handle.Name(); }
    /// Waits until it is drawn: for pictures to keep, not for every frame.
    Image Read() const;

private:
    glm::ivec2 size;
    TexturePtr picture;
    GlHandle handle, depth;
};

} // namespace lumora
