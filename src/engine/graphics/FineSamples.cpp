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

glm::ivec2 FineSamples::Add(unsigned picture, glm::ivec2 first, glm::ivec2 partSize) {
    glm::ivec2 place(0);
    // Between two parts one or two columns stay free: without a graphics card, things that are cut at the left edge of
    // a part still reach half a pixel beyond it. An even place, as shaders compare pixels in pairs.
    if (HasParts()) place.x = ((parts.back().place.x + parts.back().size.x) / 2 + 1) * 2;
    glm::ivec2 end = place + partSize;
    if (!samples.Name() || glm::any(glm::greaterThan(end, size))) {
        Finish();
        // The next frame then has room for all of them.
        Grow(end);
        place = {0, 0};
    }
    parts.push_back({picture, first, place, partSize});
    return place;
}

void FineSamples::Grow(glm::ivec2 wanted) {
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
}

unsigned FineSamples::Mix(glm::ivec2 end) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, samples.Name());
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, mixed->Handle());
    glDisable(GL_SCISSOR_TEST);
    glBlitFramebuffer(0, 0, end.x, end.y, 0, 0, end.x, end.y, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glEnable(GL_SCISSOR_TEST);
    return mixed->Handle();
}

void FineSamples::Finish() {
    if (!HasParts()) return;
    glm::ivec2 end(0);
    for (const Part& part : parts) end = glm::max(end, part.place + part.size);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, Mix(end));
    glDisable(GL_SCISSOR_TEST);
    for (const auto& [picture, first, place, partSize] : std::exchange(parts, {})) {
        glm::ivec2 from = place + partSize, to = first + partSize;
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, picture);
        glBlitFramebuffer(place.x, place.y, from.x, from.y, first.x, first.y, to.x, to.y, GL_COLOR_BUFFER_BIT,
                          GL_NEAREST);
    }
    glEnable(GL_SCISSOR_TEST);
}

} // namespace lumora
