/*
 * Creates textures through OpenGL ES, fills them, and joins them to framebuffers to be drawn into.
 * A texture's storage gets its size and levels once, in the constructor; later changes work within
 * it and give the texture a new version. `Update` marks the smaller copies as stale, and the next
 * `Bind` makes them anew. A texture without an OpenGL name ignores changes.
 */
#include "engine/graphics/Texture.h"

#include "engine/graphics/Display.h"
#include "engine/graphics/TextureLimit.h"

#include <GLES3/gl3.h>
// gl2ext.h needs the types of gl3.h.
#include <GLES2/gl2ext.h>

#include <bit>

namespace lumora {

// Each texture adds its `bytes` when it gets storage and its destructor takes the same number
// away, so one without storage counts as 0.
static size_t totalBytes = 0;

/// Binds the texture on a unit of its own: a texture that is made while a material is in use must not take the place of
/// that material's textures.
static void BindForChange(unsigned handle) {
    glActiveTexture(GL_TEXTURE15);
    glBindTexture(GL_TEXTURE_2D, handle);
}

// The number of the format is the index into the table, so the order here must follow
// `Texture::Format`.
static GLenum StorageOf(Texture::Format format) {
    constexpr GLenum kinds[] = {GL_RGBA8, GL_R8, GL_COMPRESSED_RGB_S3TC_DXT1_EXT, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT,
                                GL_SRGB8_ALPHA8};
    return kinds[int(format)];
}

bool Texture::TakesCompressed() {
    GLint count = 0;
    if (Display::IsOpen()) glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    for (int i = 0; i < count; i++)
        if (reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, GLuint(i))) ==
            std::string_view("GL_EXT_texture_compression_s3tc"))
            return true;
    return false;
}

// Blocks at the edges count whole: 5 by 5 pixels in BC1 take 2 x 2 blocks of 8 bytes, so 32.
// Smaller copies are not included.
size_t Texture::BytesOf(Format format, int width, int height) {
    if (format == Format::BC1 || format == Format::BC3)
        return size_t((width + 3) / 4) * size_t((height + 3) / 4) * (format == Format::BC1 ? 8 : 16);
    return size_t(width) * size_t(height) * (format == Format::OneChannel ? 1 : 4);
}

std::shared_ptr<Texture> Texture::Create(const Image& image, Filter filter) {
    auto texture = Create(image.width, image.height, Format::Colour, filter);
    if (!image.Empty()) texture->Update(0, 0, image.width, image.height, image.pixels.data());
    return texture;
}

// Needs at least one level, and each must have half the sides of the one before, rounded down but
// at least 1. `UpdateRows` leaves `mipmapsStale` alone, so `Bind` keeps these copies.
std::shared_ptr<Texture> Texture::Create(const std::vector<Image>& levels) {
    auto texture = Create(levels[0].width, levels[0].height, Format::Colour, Filter::Mipmapped);
    for (size_t level = 0; level < levels.size(); level++)
        texture->UpdateRows(int(level), 0, levels[level].height, levels[level]);
    return texture;
}

std::shared_ptr<Texture> Texture::Create(int width, int height, Format format, Filter filter) {
    return std::shared_ptr<Texture>(new Texture(width, height, format, filter));
}

Texture::Texture(int width, int height, Format format, Filter filter)
    : width(width), height(height), format(format), filter(filter), handle(GlHandle::Kind::Texture) {
    // This must come before the check of the limit: without a display the limit is 0, and any size
    // would be too large.
    if (!handle.Name() || width <= 0 || height <= 0) return;
    if (std::max(width, height) > LargestTextureSide())
        throw Failed(Failure::Kind::TooLarge, fmt::format("{} x {} pixels for this graphics card", width, height));

    bool mipmapped = filter == Filter::Mipmapped;
    BindForChange(handle.Name());
    // Halving the longer side down to 1 takes as many levels as it has binary digits: 300 x 20
    // pixels get 9.
    glTexStorage2D(GL_TEXTURE_2D, mipmapped ? std::bit_width(unsigned(std::max(width, height))) : 1, StorageOf(format),
                   width, height);
    GLint near = filter == Filter::Nearest ? GL_NEAREST : GL_LINEAR;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, mipmapped ? GL_LINEAR_MIPMAP_LINEAR : near);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, near);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    bytes = BytesOf(format, width, height);
    // Each smaller copy has about a quarter of the bytes of the one before, and 1/4 + 1/16 + ...
    // comes to a third.
    if (mipmapped) bytes += bytes / 3;
    totalBytes += bytes;
}

Texture::~Texture() { totalBytes -= bytes; }

void Texture::Update(int x, int y, int partWidth, int partHeight, const uint8_t* pixels) {
    if (!Handle()) return;
    Changed();
    BindForChange(Handle());
    // The rows have no gaps between them. With OpenGL's default alignment of 4, a row of 5
    // one-channel pixels would be read as 8 bytes long.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, partWidth, partHeight, format == Format::Colour ? GL_RGBA : GL_RED,
                    GL_UNSIGNED_BYTE, pixels);
    // The copies wait for `Bind`, so several updates in a row cost one new set.
    mipmapsStale = filter == Filter::Mipmapped;
}

void Texture::UpdateRows(int level, int y, int rows, const Image& image) {
    UpdateRows(level, y, rows, image.Pixel(0, y));
}

void Texture::UpdateRows(int level, int y, int rows, const void* data) {
    if (!Handle()) return;
    Changed();
    BindForChange(Handle());
    // The shorter side runs out first: 20 pixels at level 5 would give 0.
    int levelWidth = std::max(1, width >> level);
    if (format == Format::Colour)
        glTexSubImage2D(GL_TEXTURE_2D, level, 0, y, levelWidth, rows, GL_RGBA, GL_UNSIGNED_BYTE, data);
    else
        glCompressedTexSubImage2D(GL_TEXTURE_2D, level, 0, y, levelWidth, rows, StorageOf(format),
                                  GLsizei(BytesOf(format, levelWidth, rows)), data);
}

void Texture::Repeat() {
    if (!Handle()) return;
    Changed();
    BindForChange(Handle());
    for (GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, axis, GL_REPEAT);
}

void Texture::Bind(int unit) const {
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, Handle());
    // This acts on the texture bound just above, so it can't come earlier.
    if (std::exchange(mipmapsStale, false)) glGenerateMipmap(GL_TEXTURE_2D);
}

size_t Texture::TotalBytes() { return totalBytes; }

RenderTarget::RenderTarget(int width, int height, bool withDepth, Texture::Format format)
    : RenderTarget({width, height}, withDepth) {
    picture = Texture::Create(width, height, format);
    Borrow(picture->Handle());
}

RenderTarget::RenderTarget(glm::ivec2 size, bool withDepth) : size(size), handle(GlHandle::Kind::Framebuffer) {
    if (!Handle() || !withDepth) return;
    glBindFramebuffer(GL_FRAMEBUFFER, Handle());
    depth = GlHandle(GlHandle::Kind::Renderbuffer);
    glBindRenderbuffer(GL_RENDERBUFFER, depth.Name());
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, size.x, size.y);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth.Name());
}

// The target keeps no share in the texture, so the lender must keep it alive while it is drawn
// into.
void RenderTarget::Borrow(unsigned texture) {
    if (!Handle()) return;
    glBindFramebuffer(GL_FRAMEBUFFER, Handle());
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
}

// Without a framebuffer, the image has the target's size but nothing is read into it.
Image RenderTarget::Read() const {
    Image image(size.x, size.y);
    if (!Handle()) return image;
    glBindFramebuffer(GL_FRAMEBUFFER, Handle());
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(0, 0, image.width, image.height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    return image;
}

} // namespace lumora
