#pragma once

#include "images/ImageLoaders.h"

namespace lumora {

/// Shows the edition's picture until the user puts a "remotescreen.jpg" into the content folder.
class RemoteScreenLoader : public LoadImage {
public:
    using LoadImage::LoadImage;
    void Start() override;

private:
    /// The user's picture has not failed.
    bool isOwn = true;
};

} // namespace lumora
