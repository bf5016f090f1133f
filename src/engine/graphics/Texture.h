#pragma once

#include "engine/graphics/Fingerprint.h"
#include "engine/graphics/GlHandle.h"
#include "engine/graphics/Image.h"

#include <memory>

namespace lumora {

/// A picture on the graphics card; freed with its last owner. It is clamped at its edges. Without a display it has a
/// size and nothing else.
class Texture {
public:
    enum class Filter { Nearest, Bilinear, Mipmapped };
    /// BC1 and BC3 are compressed, in blocks of 4 by 4 pixels: without opacity, and with it. ForEyes is the format of
    /// the pictures that headsets lend.
    enum class Format { Colour, OneChannel, BC1, BC3, ForEyes };
    /// Whether the open display takes the compressed formats.
    static bool TakesCompressed();
    static size_t BytesOf(Format format, int width, int height);

    static std::shared_ptr<Texture> Create(const Image& image, Filter filter = Filter::Bilinear);
    /// A picture that is often drawn smaller, with `LevelsOf` it. Where the graphics card's driver has to make the
    /// smaller copies, it does so while a frame waits.
    static std::shared_ptr<Texture> Create(const std::vector<Image>& levels);
    /// An empty texture, to be filled piece by piece or drawn into.
    static std::shared_ptr<Texture> Create(int width, int height, Format format = Format::Colour,
                                           Filter filter = Filter::Bilinear);
    ~Texture();

    /// Replaces a part. Rows count from the bottom, with as many bytes a pixel as the format has channels.
    void Update(int x, int y, int width, int height, const uint8_t* pixels);
    /// Replaces whole rows of one of the smaller copies, or of the picture itself at level 0: for copies that were made
    /// beside the frame.
    void UpdateRows(int level, int y, int rows, const Image& image);
    /// Replaces rows with bytes in the texture's own format; compressed rows come in fours.
    void UpdateRows(int level, int y, int rows, const void* data);
    /// Repeats the picture beyond its edges, instead of clamping it there.
    void Repeat();
    int Width() const { return width; }
    int Height() const { return height; }
    unsigned Handle() const { return handle.Name(); }
    /// Binds the texture to a unit, for a sampler of the program in use.
    void Bind(int unit) const;
    /// The version changes with the picture, but not when the picture is drawn into within a frame.
    uint64_t Version() const { return version; }
    /// Call this when something was drawn into the texture.
    void Changed() { version = Fingerprint::NewVersion(); }
    /// Bytes of all textures together.
    static size_t TotalBytes();

private:
    Texture(int width, int height, Format format, Filter filter);
    int width, height;
    Format format;
    Filter filter;
    size_t bytes = 0;
    uint64_t version = Fingerprint::NewVersion();
    GlHandle handle;
    mutable bool mipmapsStale = false;
};
using TexturePtr = std::shared_ptr<Texture>;

/// A texture that cameras draw into.
class RenderTarget {
public:
    RenderTarget(int width, int height, bool withDepth = true, Texture::Format format = Texture::Format::Colour);
    /// A target without a picture of its own: it draws into textures that it is lent with `Borrow`, such as a
    /// headset's.
    explicit RenderTarget(glm::ivec2 size, bool withDepth = true);
    /// Draws into this texture from now on, given by OpenGL's name and as large as the target; 0 gives it back.
    void Borrow(unsigned texture);

    glm::ivec2 Size() const { return size; }
    /// Null for a target that only borrows.
    const TexturePtr& Picture() const { return picture; }
    unsigned Handle() const { return handle.Name(); }
    /// Reads the picture, and waits until it is drawn: for pictures to keep, not for every frame.
    Image Read() const;

private:
    glm::ivec2 size;
    TexturePtr picture;
    GlHandle handle, depth;
};

} // namespace lumora
