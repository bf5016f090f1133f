#include "engine/graphics/GlHandle.h"

#include "engine/graphics/Display.h"

#include <GLES3/gl3.h>

namespace lumora {

GlHandle::GlHandle(Kind kind) : kind(kind), session(Display::Session()) {
    if (!session) return;
    switch (kind) {
    case Kind::Texture: glGenTextures(1, &name); break;
    case Kind::Buffer: glGenBuffers(1, &name); break;
    case Kind::VertexArray: glGenVertexArrays(1, &name); break;
    case Kind::Framebuffer: glGenFramebuffers(1, &name); break;
    case Kind::Renderbuffer: glGenRenderbuffers(1, &name); break;
    case Kind::Program: name = glCreateProgram(); break;
    }
}

GlHandle::~GlHandle() {
    if (!Name()) return;
    switch (kind) {
    case Kind::Texture: glDeleteTextures(1, &name); break;
    case Kind::Buffer: glDeleteBuffers(1, &name); break;
    case Kind::VertexArray: glDeleteVertexArrays(1, &name); break;
    case Kind::Framebuffer: glDeleteFramebuffers(1, &name); break;
    case Kind::Renderbuffer: glDeleteRenderbuffers(1, &name); break;
    case Kind::Program: glDeleteProgram(name); break;
    }
}

unsigned GlHandle::Name() const { return session == Display::Session() ? name : 0; }

} // namespace lumora
