#pragma once

#include "engine/base/Event.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Image.h"

#include <string>

namespace lumora {

/// Decodes the pictures of a page beside the frame, one at a time. Of those that come meanwhile, the newest counts.
class PagePictures {
public:
    /// A JPEG or PNG file, as Base64.
    void Add(std::string encoded);
    /// Once a frame.
    void Step();
    Event<const Image&> onDecoded;

    /// True once, when a run of pictures has ended. The browser leaves some out when they come fast: maybe the last.
    bool HasSettled();

private:
    std::string waiting;
    std::optional<Pending<JobResult<Image>>> decoding;
    int run = 0;
    double lastArrival = 0;
};

} // namespace lumora
