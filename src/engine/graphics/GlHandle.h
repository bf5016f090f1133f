#pragma once

#include <utility>

namespace lumora {

/// Owns one object on the graphics card. The object is deleted with this handle, or earlier when its display closes.
class GlHandle {
public:
    enum class Kind { Texture, Buffer, VertexArray, Framebuffer, Renderbuffer, Program };

    GlHandle() = default;
    /// Makes an object; stays empty while no display is open.
    explicit GlHandle(Kind kind);
    GlHandle(GlHandle&& other) noexcept { *this = std::move(other); }
    GlHandle& operator=(GlHandle&& other) noexcept {
        std::swap(kind, other.kind);
        std::swap(name, other.name);
        std::swap(session, other.session);
        return *this;
    }
    ~GlHandle();

    /// OpenGL's own name for the object; 0 when there is none any more.
    unsigned Name() const;

private:
    Kind kind = Kind::Texture;
    unsigned name = 0;
    int session = 0;
};

} // namespace lumora
