/*
 * Asks OpenGL for the limit on each call, and keeps no copy.
 */
#include "engine/graphics/TextureLimit.h"

#include "engine/graphics/Display.h"

#include <GLES3/gl3.h>

namespace lumora {

int LargestTextureSide() {
    GLint largest = 0;
    if (Display::IsOpen()) glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    return largest;
}

} // namespace lumora
