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

    /// Takes the next one, to be drawn for this view.
    EyePicture Begin(const XrView& view);
    /// Gives it back, and tells how it is to be shown.
    XrCompositionLayerProjectionView End();
    /// The runtime must have the extensions for it.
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
