#include "engine/graphics/FineSamples.h"

#include <GLES3/gl3.h>

namespace lumora {

/// Gives the framebuffer in use a new layer with four samples for each pixel.
static GlHandle AddLayer(unsigned attachment, unsigned format, glm::ivec2 size) {
    GlHandle layer(GlHandle::Kind::Renderbuffer);
    glBindRenderbuffer(GL_RENDERBUFFER, layer.Name());
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, 4, format, size.x, size.y);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, layer.Name());
    return layer;
}

unsigned FineSamples::Begin(glm::ivec2 wanted) {
    if (samples.Name() && glm::all(glm::lessThanEqual(wanted, size))) return samples.Name();
    // In steps, since the part that is needed changes a little with each turn of the view. A little more than full
    // ones: some drivers make other programs for sizes that are a power of two, and the frame would wait for those.
    constexpr int step = 128, more = 16;
    wanted = (wanted + step - 1) / step * step + more;
    size = samples.Name() ? glm::max(size, wanted) : wanted;
    samples = GlHandle(GlHandle::Kind::Framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, samples.Name());
    colour = AddLayer(GL_COLOR_ATTACHMENT0, GL_RGBA8, size);
    depth = AddLayer(GL_DEPTH_ATTACHMENT, GL_DEPTH_COMPONENT24, size);
    mixed.emplace(size.x, size.y, false);
    return samples.Name();
}

unsigned FineSamples::Mix(glm::ivec2 part) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, samples.Name());
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, mixed->Handle());
    glDisable(GL_SCISSOR_TEST);
    glBlitFramebuffer(0, 0, part.x, part.y, 0, 0, part.x, part.y, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glEnable(GL_SCISSOR_TEST);
    return mixed->Handle();
}

} // namespace lumora
