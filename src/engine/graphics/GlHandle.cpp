#include "engine/graphics/GlHandle.h"

#include "engine/graphics/Display.h"

#include <GLES3/gl3.h>

namespace lumora {

GlHandle::GlHandle(Kind kind) : kind(kind), session(Display::Session()) {
    if (!session) return;
    switch (kind) {
    case Kind::Texture: return glGenTextures(1, &name);
    case Kind::Buffer: return glGenBuffers(1, &name);
    case Kind::VertexArray: return glGenVertexArrays(1, &name);
    case Kind::Framebuffer: return glGenFramebuffers(1, &name);
    case Kind::Renderbuffer: return glGenRenderbuffers(1, &name);
    case Kind::Program: name = glCreateProgram();
    }
}

GlHandle::~GlHandle() {
    if (!Name()) return;
    switch (kind) {
    case Kind::Texture: return glDeleteTextures(1, &name);
    case Kind::Buffer: return glDeleteBuffers(1, &name);
    case Kind::VertexArray: return glDeleteVertexArrays(1, &name);
    case Kind::Framebuffer: return glDeleteFramebuffers(1, &name);
    case Kind::Renderbuffer: return glDeleteRenderbuffers(1, &name);
    case Kind::Program: glDeleteProgram(name);
    }
}

unsigned GlHandle::Name() const { return session == Display::Session() ? name : 0; }

} // namespace lumora
