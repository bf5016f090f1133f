/*
 * Lends one eye's swapchain pictures to a render target. Begin takes the next picture, points the
 * target at it and remembers the view; End gives the picture back and describes it for the frame's
 * projection layer. The two must alternate, with the drawing between them. The picture size is
 * fixed at construction, so another scale needs a new eye.
 */
#include "engine/xr/openxr/OpenXrEye.h"

#include <GLES2/gl2ext.h>

#include <algorithm>
#include <stdexcept>

namespace lumora {

OpenXrEye::OpenXrEye(const OpenXrRuntime& runtime, XrSession session, const XrViewConfigurationView& advice,
                     float scale)
    : runtime(runtime), session(session) {
    glm::vec2 advised(advice.recommendedImageRectWidth, advice.recommendedImageRectHeight);
    glm::vec2 largest(advice.maxImageRectWidth, advice.maxImageRectHeight);
    // Advice of 1000 by 1100 at scale 1.5 gives 1500 by 1650, cut to the runtime's maximum on each
    // axis. The lower bound keeps a tiny scale from asking for an empty picture.
    glm::uvec2 size = glm::clamp(glm::round(advised * scale), glm::vec2(1), largest);

    // Foveation has to be announced when the swapchain is made; UseFoveation can then set its
    // level later. The structure is chained only where the extension is enabled.
    XrSwapchainCreateInfoFoveationFB foveation{XR_TYPE_SWAPCHAIN_CREATE_INFO_FOVEATION_FB};
    XrSwapchainCreateInfo info{.type = XR_TYPE_SWAPCHAIN_CREATE_INFO,
                               .next = runtime.Has(XR_FB_FOVEATION_EXTENSION_NAME) ? &foveation : nullptr,
                               .usageFlags = XR_SWAPCHAIN_USAGE_COLOR_ATTACHMENT_BIT | XR_SWAPCHAIN_USAGE_SAMPLED_BIT,
                               .format = ChooseFormat(),
                               .sampleCount = 1,
                               .width = size.x,
                               .height = size.y,
                               .faceCount = 1,
                               .arraySize = 1,
                               .mipCount = 1};
    XrSwapchain made;
    OpenXr::Check(xrCreateSwapchain(session, &info, &made), "make an eye's pictures");
    chain.reset(made);
    auto ask = [made](uint32_t capacity, uint32_t* count, auto* items) {
        return xrEnumerateSwapchainImages(made, capacity, count, reinterpret_cast<XrSwapchainImageBaseHeader*>(items));
    };
    // The type must be set in each item before the runtime fills it in, so the list starts from
    // this blank.
    images =
        OpenXr::List("get an eye's pictures", ask, XrSwapchainImageOpenGLESKHR{XR_TYPE_SWAPCHAIN_IMAGE_OPENGL_ES_KHR});
    target = std::make_shared<RenderTarget>(glm::ivec2(size));
}

OpenXrEye::~OpenXrEye() {
    // The target is shared and may outlive this eye, so it must not go on naming a picture that
    // goes away with the swapchain.
    target->Borrow(0);
    // The runtime's pictures must not be freed while the card still draws into them.
    glFinish();
}

/// In any other format the runtime would take our colours for linear light, and show them too bright.
int64_t OpenXrEye::ChooseFormat() const {
    auto formats = OpenXr::List<int64_t>(
        "list the formats of pictures", [this](auto... list) { return xrEnumerateSwapchainFormats(session, list...); });
    // Thrown before the swapchain is made, so a runtime without this format ends the construction
    // with nothing to undo.
    if (!std::ranges::count(formats, GL_SRGB8_ALPHA8)) throw std::runtime_error("the runtime takes no sRGB pictures");
    return GL_SRGB8_ALPHA8;
}

EyePicture OpenXrEye::Begin(const XrView& view) {
    uint32_t index;
    XrSwapchainImageWaitInfo wait{XR_TYPE_SWAPCHAIN_IMAGE_WAIT_INFO, nullptr, XR_INFINITE_DURATION};
    OpenXr::Check(xrAcquireSwapchainImage(chain.get(), nullptr, &index), "take an eye's picture");
    // Acquiring only tells which picture is next; the runtime may still be reading it. Drawing may
    // start once this wait has returned.
    OpenXr::Check(xrWaitSwapchainImage(chain.get(), &wait), "wait for an eye's picture");
    target->Borrow(images.at(index).image);
    drawnFor = view;
    // The angles are measured from straight ahead, so their tangents are distances on a plane one
    // metre away. From -45 to 45 degrees gives a minimum of -1 and a size of 2; uneven angles give
    // an off-centre window.
    glm::vec2 min = glm::tan(glm::vec2(view.fov.angleLeft, view.fov.angleDown));
    glm::vec2 max = glm::tan(glm::vec2(view.fov.angleRight, view.fov.angleUp));
    return {target, {min, max - min}};
}

XrCompositionLayerProjectionView OpenXrEye::End() {
    // The drawing commands must have been submitted before the picture is released to the runtime.
    glFlush();
    OpenXr::Check(xrReleaseSwapchainImage(chain.get(), nullptr), "give an eye's picture back");
    XrSwapchainSubImage whole{chain.get(), {{0, 0}, {target->Size().x, target->Size().y}}};
    // Reports the pose and field of view that the picture was drawn for, not newer ones, because
    // the runtime uses them to correct for head movement since then.
    return {XR_TYPE_COMPOSITION_LAYER_PROJECTION_VIEW, nullptr, drawnFor.pose, drawnFor.fov, whole};
}

// Makes a profile with the low level and applies it to this eye's swapchain. A refusal at either
// step gives false, not an exception, and drawing goes on without it.
bool OpenXrEye::UseFoveation() {
    XrFoveationLevelProfileCreateInfoFB level{XR_TYPE_FOVEATION_LEVEL_PROFILE_CREATE_INFO_FB, nullptr,
                                              XR_FOVEATION_LEVEL_LOW_FB};
    XrFoveationProfileCreateInfoFB info{XR_TYPE_FOVEATION_PROFILE_CREATE_INFO_FB, &level};
    XrSwapchainStateFoveationFB state{XR_TYPE_SWAPCHAIN_STATE_FOVEATION_FB};
    auto create = runtime.Find<PFN_xrCreateFoveationProfileFB>("xrCreateFoveationProfileFB");
    if (XR_FAILED(create(session, &info, &state.profile))) return false;
    // Owned from here on, so the profile is destroyed on return whether or not the update
    // succeeds.
    OpenXr::Owned<XrFoveationProfileFB> profile{
        state.profile, runtime.Find<PFN_xrDestroyFoveationProfileFB>("xrDestroyFoveationProfileFB")};
    auto update = runtime.Find<PFN_xrUpdateSwapchainFB>("xrUpdateSwapchainFB");
    return XR_SUCCEEDED(update(chain.get(), reinterpret_cast<XrSwapchainStateBaseHeaderFB*>(&state)));
}

} // namespace lumora
