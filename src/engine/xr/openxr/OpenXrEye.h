#pragma once

#include "engine/xr/Headset.h"
#include "engine/xr/openxr/OpenXrRuntime.h"

namespace lumora {

/// The pictures of one eye, which the runtime lends out in turn.
class OpenXrEye {
public:
    /// The scale is against the size that the runtime advises.
    OpenXrEye(const OpenXrRuntime& runtime, XrSession session, const XrViewConfigurationView& advice, float scale);
    ~OpenXrEye();

    /// Takes the eye's next picture, to be drawn for this view.
    EyePicture Begin(const XrView& view);
    /// Gives the picture back, and tells how it is to be shown.
    XrCompositionLayerProjectionView End();
    /// Makes the runtime draw the rim of the pictures coarser. It must have the extensions for that.
    bool UseFoveation();

private:
    int64_t ChooseFormat() const;

    const OpenXrRuntime& runtime;
    XrSession session;
    OpenXr::Owned<XrSwapchain> chain{nullptr, xrDestroySwapchain};
    std::vector<XrSwapchainImageOpenGLESKHR> images;
    std::shared_ptr<RenderTarget> target;
    XrView drawnFor{};
};

} // namespace lumora
