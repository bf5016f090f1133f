#include "engine/graphics/Texture.h"

#include <GLES3/gl3.h>

#include <bit>

namespace lumora {

static size_t totalBytes = 0;

/// On a unit of its own: a texture that is made while a material is bound must not take another one's place.
static void BindForChange(unsigned handle) {
    glActiveTexture(GL_TEXTURE15);
    glBindTexture(GL_TEXTURE_2D, handle);
}

std::shared_ptr<Texture> Texture::Create(const Image& image, Filter filter) {
    auto texture = Create(image.width, image.height, Format::Colour, filter);
    if (!image.Empty()) texture->Update(0, 0, image.width, image.height, image.pixels.data());
    return texture;
}

std::shared_ptr<Texture> Texture::Create(int width, int height, Format format, Filter filter) {
    return std::shared_ptr<Texture>(new Texture(width, height, format, filter));
}

Texture::Texture(int width, int height, Format format, Filter filter)
    : width(width), height(height), format(format), filter(filter), handle(GlHandle::Kind::Texture) {
    if (!handle.Name() || width <= 0 || height <= 0) return;
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    if (std::max(width, height) > largest)
        throw std::runtime_error(
            fmt::format("a picture of {} x {} pixels is too large for this graphics card", width, height));

    bool mipmapped = filter == Filter::Mipmapped;
    BindForChange(handle.Name());
    glTexStorage2D(GL_TEXTURE_2D, mipmapped ? std::bit_width(unsigned(std::max(width, height))) : 1,
                   format == Format::Colour ? GL_RGBA8 : GL_R8, width, height);
    GLint near = filter == Filter::Nearest ? GL_NEAREST : GL_LINEAR;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, mipmapped ? GL_LINEAR_MIPMAP_LINEAR : near);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, near);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    bytes = size_t(width) * height * (format == Format::Colour ? 4 : 1);
    if (mipmapped) bytes += bytes / 3;
    totalBytes += bytes;
}

Texture::~Texture() { totalBytes -= bytes; }

void Texture::Update(int x, int y, int partWidth, int partHeight, const uint8_t* pixels) {
    if (!Handle()) return;
    BindForChange(Handle());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, partWidth, partHeight, format == Format::Colour ? GL_RGBA : GL_RED,
                    GL_UNSIGNED_BYTE, pixels);
    mipmapsStale = filter == Filter::Mipmapped;
}

void Texture::UpdateRows(int level, int y, int rows, const Image& image) {
    if (!Handle()) return;
    BindForChange(Handle());
    glTexSubImage2D(GL_TEXTURE_2D, level, 0, y, image.width, rows, GL_RGBA, GL_UNSIGNED_BYTE, image.Pixel(0, y));
}

void Texture::Bind(int unit) const {
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, Handle());
    if (std::exchange(mipmapsStale, false)) glGenerateMipmap(GL_TEXTURE_2D);
}

size_t Texture::TotalBytes() { return totalBytes; }

RenderTarget::RenderTarget(int width, int height, bool withDepth, Texture::Format format)
    : picture(Texture::Create(width, height, format)), handle(GlHandle::Kind::Framebuffer) {
    if (!Handle()) return;
    glBindFramebuffer(GL_FRAMEBUFFER, Handle());
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture->Handle(), 0);
    if (!withDepth) return;
    depth = GlHandle(GlHandle::Kind::Renderbuffer);
    glBindRenderbuffer(GL_RENDERBUFFER, depth.Name());
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth.Name());
}

Image RenderTarget::Read() const {
    Image image(picture->Width(), picture->Height());
    if (!Handle()) return image;
    glBindFramebuffer(GL_FRAMEBUFFER, Handle());
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(0, 0, image.width, image.height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    return image;
}

} // namespace lumora
