#pragma once

#include "engine/ui/Graphic.h"
#include "images/AnimImageService.h"

namespace lumora {

/// Shows a picture of any kind in its rectangle. An SVG is drawn anew, on a worker, for the size at which it is seen.
class ImageView : public Picture {
public:
    /// A failure empties it. While it is empty it draws nothing.
    void Show(const ImageResult& image);
};

} // namespace lumora
