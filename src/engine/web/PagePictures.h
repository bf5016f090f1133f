#pragma once

#include "engine/base/Event.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Image.h"

#include <string>

namespace lumora {

/// Decodes the pictures of a page beside the frame, one at a time. Of the pictures that come meanwhile, only the newest
/// is kept.
class PagePictures {
public:
    /// A JPEG or PNG file, as Base64.
    void Add(std::string encoded);
    /// Call this once a frame.
    void Step();
    Event<const Image&> onDecoded;

    /// Returns true once when a run of pictures has ended. The browser leaves out some when they come fast, perhaps the
    /// last: so the caller should ask for another.
    bool HasSettled();

private:
    std::string waiting;
    std::optional<Pending<JobResult<Image>>> decoding;
    int run = 0;
    double lastArrival = 0;
};

} // namespace lumora
