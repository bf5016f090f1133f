#pragma once

#include "engine/graphics/Image.h"

namespace lumora {

/// Leaves out the opacity. Throws std::runtime_error with the reason. Any thread.
std::string EncodeJpeg(const Image& image, int quality = 85);

} // namespace lumora
