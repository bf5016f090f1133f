/*
 * Simulates swapchains, foveation and the frame loop of an OpenXR runtime, with real GL textures
 * but no display. A swapchain hands out its textures in turn through acquire, wait and release. A
 * frame passes through WaitFrame, BeginFrame and EndFrame, its XrFrameState moving from `waited`
 * to `begun` in the session and then being dropped. EndFrame checks the layers against what was
 * released and leaves the results in the room that the test reads.
 */
#include "support/runtime/Runtime.h"

#include <chrono>
#include <thread>

namespace lumora::runtime {
namespace {

struct Swapchain : Thing {
    ~Swapchain() override { glDeleteTextures(textures.size(), textures.data()); }
    XrSession session;
    std::array<GLuint, 3> textures{};
    glm::ivec2 size;
    bool foveable = false;
    enum { Free, Acquired, Waited } step = Free;
    uint32_t next = 0;
    // The texture released last, which is the one a layer shows. Empty until the first release.
    std::optional<uint32_t> released;
};

constexpr std::array<int64_t, 3> formats{GL_RGBA16F, GL_RGBA8, GL_SRGB8_ALPHA8};

// The check for calls that use GL or belong to the frame loop. EGL keeps the current context per
// thread, so a call from another thread is refused too.
Session& Drawing(XrSession handle) {
    Session& session = Session::Living(handle);
    Require(session.context == eglGetCurrentContext(), XR_ERROR_GRAPHICS_DEVICE_INVALID, "the context is not current");
    return session;
}

XrResult EnumerateSwapchainFormats(XrSession session, uint32_t capacity, uint32_t* count, int64_t* out) {
    Session::Living(session);
    return List(formats.size(), capacity, count, [&](uint32_t index) { out[index] = formats[index]; });
}

XrResult CreateSwapchain(XrSession session, const XrSwapchainCreateInfo* info, XrSwapchain* handle) {
    Drawing(session);
    Require(std::ranges::count(formats, Typed(info, XR_TYPE_SWAPCHAIN_CREATE_INFO).format),
            XR_ERROR_SWAPCHAIN_FORMAT_UNSUPPORTED, "the format is not offered");
    // Both sides must lie within 1 to 2048. The upper bound also keeps KeepPictures within its
    // buffer, which has room for 2048 by 2048 pixels of four bytes per eye.
    Require(std::min(info->width, info->height) > 0 && std::max(info->width, info->height) <= HeadsetRoom::largest &&
                info->sampleCount == 1 && info->faceCount == 1 && info->arraySize == 1 && info->mipCount == 1 &&
                info->usageFlags & XR_SWAPCHAIN_USAGE_COLOR_ATTACHMENT_BIT,
            XR_ERROR_VALIDATION_FAILURE, "there are no such pictures");
    bool foveable = Chained<void>(info->next, XR_TYPE_SWAPCHAIN_CREATE_INFO_FOVEATION_FB);
    Require(!foveable || Instance::The().Has("XR_FB_foveation"), XR_ERROR_VALIDATION_FAILURE,
            "foveation is not enabled");
    Swapchain& chain = Make<Swapchain>(handle, session);
    chain.session = session;
    chain.size = {info->width, info->height};
    chain.foveable = foveable;
    glGenTextures(chain.textures.size(), chain.textures.data());
    for (GLuint texture : chain.textures) {
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GLenum(info->format), chain.size.x, chain.size.y);
    }
    return XR_SUCCESS;
}
constexpr auto DestroySwapchain = Destroy<Swapchain, XrSwapchain>;

XrResult EnumerateSwapchainImages(XrSwapchain chain, uint32_t capacity, uint32_t* count,
                                  XrSwapchainImageBaseHeader* out) {
    auto& textures = Get<Swapchain>(chain).textures;
    // The cast has to come before the indexing, because the elements are as large as the OpenGL ES
    // structure and not as the base header.
    auto* images = reinterpret_cast<XrSwapchainImageOpenGLESKHR*>(out);
    return List(textures.size(), capacity, count, [&](uint32_t index) {
        Typed(&images[index], XR_TYPE_SWAPCHAIN_IMAGE_OPENGL_ES_KHR).image = textures[index];
    });
}

// Moves a chain on by one step, or refuses and leaves the step as it was. The parameters are
// `auto` because the enum has no name.
Swapchain& Step(XrSwapchain handle, auto from, auto to) {
    auto& chain = Get<Swapchain>(handle);
    Drawing(chain.session);
    Require(chain.step == from, XR_ERROR_CALL_ORDER_INVALID, "a picture is acquired, waited for, then released");
    chain.step = to;
    return chain;
}

XrResult AcquireSwapchainImage(XrSwapchain chain, const XrSwapchainImageAcquireInfo*, uint32_t* index) {
    *index = Step(chain, Swapchain::Free, Swapchain::Acquired).next;
    return XR_SUCCESS;
}

// Does not block and ignores the timeout: the call only records that the order was kept. The type
// is checked first, so that a bad structure does not change the step.
XrResult WaitSwapchainImage(XrSwapchain chain, const XrSwapchainImageWaitInfo* info) {
    Typed(info, XR_TYPE_SWAPCHAIN_IMAGE_WAIT_INFO);
    Step(chain, Swapchain::Acquired, Swapchain::Waited);
    return XR_SUCCESS;
}

XrResult ReleaseSwapchainImage(XrSwapchain handle, const XrSwapchainImageReleaseInfo*) {
    Swapchain& chain = Step(handle, Swapchain::Waited, Swapchain::Free);
    // Only a release advances `next`, and `exchange` returns the old index: with `next` at 2,
    // `released` becomes 2 and `next` becomes (2 + 1) % 3 = 0.
    chain.released = std::exchange(chain.next, (chain.next + 1) % chain.textures.size());
    return XR_SUCCESS;
}

// Foveation.

struct FoveationProfile : Thing {
    XrFoveationLevelFB level;
};

XrResult CreateFoveationProfileFB(XrSession session, const XrFoveationProfileCreateInfoFB* info,
                                  XrFoveationProfileFB* handle) {
    Session::Living(session);
    auto* level = Chained<const XrFoveationLevelProfileCreateInfoFB>(
        Typed(info, XR_TYPE_FOVEATION_PROFILE_CREATE_INFO_FB).next, XR_TYPE_FOVEATION_LEVEL_PROFILE_CREATE_INFO_FB);
    Require(level && Instance::The().Has("XR_FB_foveation_configuration"), XR_ERROR_VALIDATION_FAILURE, "no level");
    Make<FoveationProfile>(handle, session).level = level->level;
    return XR_SUCCESS;
}
constexpr auto DestroyFoveationProfileFB = Destroy<FoveationProfile, XrFoveationProfileFB>;

// Changes no texture, only notes in the room whether foveation is on. The low level counts as on,
// all other levels as off.
XrResult UpdateSwapchainFB(XrSwapchain chain, const XrSwapchainStateBaseHeaderFB* given) {
    auto& state =
        Typed(reinterpret_cast<const XrSwapchainStateFoveationFB*>(given), XR_TYPE_SWAPCHAIN_STATE_FOVEATION_FB);
    Require(Get<Swapchain>(chain).foveable, XR_ERROR_VALIDATION_FAILURE, "it was not made for foveation");
    Room().foveated = Get<FoveationProfile>(state.profile).level == XR_FOVEATION_LEVEL_LOW_FB;
    return XR_SUCCESS;
}

// Frames.

Session& Running(XrSession handle) {
    Session& session = Drawing(handle);
    Require(session.running, XR_ERROR_SESSION_NOT_RUNNING, "the session does not run");
    return session;
}

// Makes up the next frame's time. The clock is the session's own: it moves by one period for each
// successful call, whether or not the call sleeps.
XrResult WaitFrame(XrSession handle, const XrFrameWaitInfo*, XrFrameState* frame) {
    Session& session = Running(handle);
    Require(!session.waited, XR_ERROR_CALL_ORDER_INVALID, "the last one was never begun: this would wait for ever");
    // In nanoseconds: 1e9 / 72 gives 13888888, the fraction being cut off. It is computed anew for
    // each frame, so a changed rate takes effect at the next wait.
    auto period = XrDuration(1e9 / Room().refreshRate);
    if (Room().paced) std::this_thread::sleep_for(std::chrono::nanoseconds(period));
    Typed(frame, XR_TYPE_FRAME_STATE).predictedDisplayTime = session.now += period;
    frame->predictedDisplayPeriod = period;
    frame->shouldRender = session.state == XR_SESSION_STATE_VISIBLE || session.state == XR_SESSION_STATE_FOCUSED;
    session.waited = *frame;
    return XR_SUCCESS;
}

XrResult BeginFrame(XrSession handle, const XrFrameBeginInfo*) {
    Session& session = Running(handle);
    Require(session.waited.has_value(), XR_ERROR_CALL_ORDER_INVALID, "it was not waited for");
    // The inner exchange takes the waited frame and leaves `waited` empty, the outer one puts it
    // into `begun` and returns what was there. After wait, begin, wait, begin without an end, the
    // first frame is still in `begun`, so the second begin discards it and counts it as empty.
    bool discards = std::exchange(session.begun, std::exchange(session.waited, {})).has_value();
    Room().emptyFrames += discards;
    return discards ? XR_FRAME_DISCARDED : XR_SUCCESS;
}

void CheckView(const XrCompositionLayerProjectionView& view) {
    ToPlace(Typed(&view, XR_TYPE_COMPOSITION_LAYER_PROJECTION_VIEW).pose);
    Require(view.fov.angleLeft < view.fov.angleRight && view.fov.angleDown < view.fov.angleUp,
            XR_ERROR_VALIDATION_FAILURE, "a view has no angles");
    auto& chain = Get<Swapchain>(view.subImage.swapchain);
    // It is not enough that some picture was released: a chain that has been acquired again is
    // refused too. KeepPictures relies on `released` having a value.
    Require(chain.released && chain.step == Swapchain::Free, XR_ERROR_LAYER_INVALID, "a picture was not released");
    auto [offset, extent] = view.subImage.imageRect;
    Require(offset.x >= 0 && offset.y >= 0 && extent.width > 0 && extent.height > 0 &&
                offset.x + extent.width <= chain.size.x && offset.y + extent.height <= chain.size.y,
            XR_ERROR_SWAPCHAIN_RECT_INVALID, "a view lies outside its picture");
}

// Reads back both eyes' pictures through a framebuffer of its own. CheckView must have passed for
// both views, since nothing is checked here.
void KeepPictures(const XrCompositionLayerProjection& layer) {
    GLint before;
    GLuint reader;
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &before);
    glGenFramebuffers(1, &reader);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, reader);
    for (int eye : {0, 1}) {
        auto& chain = Get<Swapchain>(layer.views[eye].subImage.swapchain);
        auto [offset, extent] = layer.views[eye].subImage.imageRect;
        glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                               chain.textures[*chain.released], 0);
        glReadPixels(offset.x, offset.y, extent.width, extent.height, GL_RGBA, GL_UNSIGNED_BYTE, Room().pictures[eye]);
        Room().pictureSize = {extent.width, extent.height};
    }
    glBindFramebuffer(GL_READ_FRAMEBUFFER, before);
    glDeleteFramebuffers(1, &reader);
    // Cleared last, so that a test that waits for this flag finds the pictures and their size
    // complete.
    Room().picturesWanted = false;
}

void Show(const XrCompositionLayerBaseHeader* given) {
    auto& layer =
        Typed(reinterpret_cast<const XrCompositionLayerProjection*>(given), XR_TYPE_COMPOSITION_LAYER_PROJECTION);
    Require(layer.viewCount == 2, XR_ERROR_VALIDATION_FAILURE, "there are two eyes");
    for (int eye : {0, 1}) CheckView(layer.views[eye]);
    Room().drawnFor = Get<Space>(layer.space).InRoom().value() * ToPlace(layer.views[0].pose);
    if (Room().picturesWanted) KeepPictures(layer);
}

XrResult EndFrame(XrSession handle, const XrFrameEndInfo* info) {
    Session& session = Running(handle);
    Require(session.begun.has_value(), XR_ERROR_CALL_ORDER_INVALID, "it was not begun");
    // Compared with the begun frame and not with `waited`, which may already hold the next one.
    Require(Typed(info, XR_TYPE_FRAME_END_INFO).displayTime == session.begun->predictedDisplayTime,
            XR_ERROR_TIME_INVALID, "it is for another time");
    Require(info->environmentBlendMode == XR_ENVIRONMENT_BLEND_MODE_OPAQUE, XR_ERROR_ENVIRONMENT_BLEND_MODE_UNSUPPORTED,
            "the headset is opaque");
    for (uint32_t index = 0; index < info->layerCount; index++) Show(info->layers[index]);
    // An empty frame is right while nothing should be rendered, so it counts only if WaitFrame
    // asked for pictures.
    Room().emptyFrames += session.begun->shouldRender && info->layerCount == 0;
    // Raised after the layers are shown, so that a test that sees the new number also finds this
    // frame's `drawnFor`.
    Room().frames++;
    session.begun.reset();
    session.handedIn = true;
    return XR_SUCCESS;
}

// The array exists for its initialisers, which run when the library is loaded. A second argument
// names the extension without which GetInstanceProcAddr does not find the function.
[[maybe_unused]] const bool frameFunctions[] = {OFFER(EnumerateSwapchainFormats),
                                                OFFER(CreateSwapchain),
                                                OFFER(DestroySwapchain),
                                                OFFER(EnumerateSwapchainImages),
                                                OFFER(AcquireSwapchainImage),
                                                OFFER(WaitSwapchainImage),
                                                OFFER(ReleaseSwapchainImage),
                                                OFFER(CreateFoveationProfileFB, "XR_FB_foveation"),
                                                OFFER(DestroyFoveationProfileFB, "XR_FB_foveation"),
                                                OFFER(UpdateSwapchainFB, "XR_FB_swapchain_update_state"),
                                                OFFER(WaitFrame),
                                                OFFER(BeginFrame),
                                                OFFER(EndFrame)};

} // namespace
} // namespace lumora::runtime
