/*
 * Runs a session in the headset, frame by frame. BeginFrame hears the events, which start and stop
 * the session, and waits for the runtime's pace; Read locates head, eyes, controllers and hands
 * for the time at which the frame is shown; BeginPictures lends the pictures for the views just
 * read, and EndFrame hands them in. The steps share frame, time, views and drawing, so they must
 * come in this order. While the session rests, frame stays empty and the later steps do little or
 * nothing.
 */
#include "engine/xr/openxr/OpenXrSession.h"

#include "engine/base/Log.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <stdexcept>

namespace lumora {

static XrGraphicsBindingEGLMNDX CurrentContext() {
    XrGraphicsBindingEGLMNDX binding{XR_TYPE_GRAPHICS_BINDING_EGL_MNDX,
                                     nullptr,
                                     eglGetProcAddress,
                                     eglGetCurrentDisplay(),
                                     nullptr,
                                     eglGetCurrentContext()};
    // A context tells only the number of its config, but the binding needs the config itself. The
    // query writes the number into wanted[1], and the search then uses it as its sole criterion,
    // so the query must come first.
    EGLint wanted[] = {EGL_CONFIG_ID, 0, EGL_NONE}, count = 0;
    if (!eglQueryContext(binding.display, binding.context, EGL_CONFIG_ID, &wanted[1]) ||
        !eglChooseConfig(binding.display, wanted, &binding.config, 1, &count) || count == 0)
        throw std::runtime_error("the display has no EGL context to draw with");
    // The result is null when no context is current on this thread.
    auto* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
    if (!extensions || !std::strstr(extensions, "GL_EXT_sRGB_write_control"))
        throw std::runtime_error("the graphics driver lacks GL_EXT_sRGB_write_control");
    return binding;
}

static OpenXr::Owned<XrSession> OpenSession(const OpenXrRuntime& runtime) {
    // The runtime gives a session only to programs that have asked for this first.
    XrGraphicsRequirementsOpenGLESKHR needs{XR_TYPE_GRAPHICS_REQUIREMENTS_OPENGL_ES_KHR};
    auto ask = runtime.Find<PFN_xrGetOpenGLESGraphicsRequirementsKHR>("xrGetOpenGLESGraphicsRequirementsKHR");
    OpenXr::Check(ask(runtime.Instance(), runtime.system, &needs), "ask what the headset needs");
    XrGraphicsBindingEGLMNDX binding = CurrentContext();
    XrSessionCreateInfo info{XR_TYPE_SESSION_CREATE_INFO, &binding, 0, runtime.system};
    XrSession made;
    OpenXr::Check(xrCreateSession(runtime.Instance(), &info, &made), "open a session");
    return {made, xrDestroySession};
}

// The members are built in the order of their declaration and destroyed in reverse: what belongs
// to the session goes before it, and the runtime goes last.
OpenXrSession::OpenXrSession(std::shared_ptr<OpenXrRuntime> given)
    : runtime(std::move(given)), session(OpenSession(*runtime)), room(session.get()),
      controllers(*runtime, session.get()) {
    MakeEyes();
    try {
        if (runtime->tracksHands) hands.emplace(*runtime, session.get());
    } catch (const std::runtime_error& error) {
        // The user may have forbidden hand tracking.
        Log::Info("[OpenXrSession] Going on without hands: {}", error.what());
    }
}

void OpenXrSession::MakeEyes() {
    auto ask = [this](auto... list) {
        return xrEnumerateViewConfigurationViews(runtime->Instance(), runtime->system, OpenXr::stereo, list...);
    };
    auto advice =
        OpenXr::List("ask for the eyes' sizes", ask, XrViewConfigurationView{XR_TYPE_VIEW_CONFIGURATION_VIEW});
    // Noted here so that BeginFrame rebuilds the eyes only after another change of wantedScale.
    scale = wantedScale;
    for (Side side : bothSides) eyes[side].emplace(*runtime, session.get(), advice.at(size_t(side)), scale);
    // Foveation belongs to the pictures of an eye, so new eyes need it again.
    if (foveated) UseFoveation();
}

void OpenXrSession::Exit() {
    // A frame that is still open is handed in before the runtime is asked to stop.
    EndFrame();
    if (!running) return;
    OpenXr::Check(xrRequestExitSession(session.get()), "ask for the end");
    // Some runtimes step down only from frame to frame.
    auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    // BeginFrame hears of STOPPING, which clears running and ends the loop. PollEvents returns at
    // that point, so the EXITING that follows is not read here and does not throw.
    while (running && std::chrono::steady_clock::now() < limit) {
        BeginFrame();
        EndFrame();
    }
}

// Events of the runtime.

void OpenXrSession::PollEvents() {
    while (true) {
        // The runtime expects a fresh header for each event, so the buffer is made anew in every
        // round.
        XrEventDataBuffer event{XR_TYPE_EVENT_DATA_BUFFER};
        XrResult result = xrPollEvent(runtime->Instance(), &event);
        OpenXr::Check(result, "hear from the runtime");
        // An empty queue is reported by a success code, so it has to be told apart from an event
        // after the check.
        if (result == XR_EVENT_UNAVAILABLE) return;
        if (event.type == XR_TYPE_EVENT_DATA_INSTANCE_LOSS_PENDING) throw std::runtime_error("the runtime ends");
        if (event.type == XR_TYPE_EVENT_DATA_INTERACTION_PROFILE_CHANGED) controllers.ProfilesChanged();
        if (event.type == OpenXr::presenceChanged)
            present = reinterpret_cast<OpenXr::PresenceEvent&>(event).isUserPresent;
        if (event.type == XR_TYPE_EVENT_DATA_REFERENCE_SPACE_CHANGE_PENDING) {
            auto& change = reinterpret_cast<XrEventDataReferenceSpaceChangePending&>(event);
            // The room was made relative to the local space, so it is out of place once that space
            // moves. The new origin holds from changeTime, and recentring earlier would still
            // measure against the old one.
            if (change.referenceSpaceType == XR_REFERENCE_SPACE_TYPE_LOCAL) room.Recentre(change.changeTime);
        }
        if (event.type == XR_TYPE_EVENT_DATA_SESSION_STATE_CHANGED) {
            EnterState(reinterpret_cast<XrEventDataSessionStateChanged&>(event).state);
            // Later events are read in the next frame, if the session goes on.
            if (state == XR_SESSION_STATE_STOPPING) return;
        }
    }
}

void OpenXrSession::EnterState(XrSessionState next) {
    state = next;
    if (state == XR_SESSION_STATE_LOSS_PENDING) throw std::runtime_error("the runtime has lost it");
    if (state == XR_SESSION_STATE_EXITING) throw std::runtime_error("its user has left the program there");
    // The runtime accepts frames only between xrBeginSession and xrEndSession; running marks that
    // span.
    if (state == XR_SESSION_STATE_READY) {
        XrSessionBeginInfo info{XR_TYPE_SESSION_BEGIN_INFO, nullptr, OpenXr::stereo};
        OpenXr::Check(xrBeginSession(session.get(), &info), "begin the session");
        running = true;
    }
    if (state == XR_SESSION_STATE_STOPPING) {
        running = false;
        // With time at 0, Read locates nothing until a new frame has begun.
        time = 0;
        OpenXr::Check(xrEndSession(session.get()), "end the session");
    }
}

// The steps of a frame.

void OpenXrSession::BeginFrame() {
    PollEvents();
    // The eyes are replaced before the new frame begins, when none of their pictures should be on
    // loan.
    if (wantedScale != scale) MakeEyes();
    if (!running) return;
    XrFrameState next{XR_TYPE_FRAME_STATE};
    OpenXr::Check(xrWaitFrame(session.get(), nullptr, &next), "wait for a frame");
    OpenXr::Check(xrBeginFrame(session.get(), nullptr), "begin a frame");
    // Set only after both calls have succeeded, because EndFrame takes a filled frame as one that
    // must be handed in.
    frame = next;
    time = next.predictedDisplayTime;
    controllers.Sync();
}

HeadsetState OpenXrSession::Read() {
    HeadsetState now;
    now.focused = state == XR_SESSION_STATE_FOCUSED;
    // A runtime that has sent no presence event is judged by its state: visible or focused counts
    // as worn.
    now.worn = running && present.value_or(now.focused || state == XR_SESSION_STATE_VISIBLE);
    views.reset();
    if (!time) return now;
    // This may recentre the room, so the count of centrings is read after it.
    OpenXr::Moment moment = room.At(time);
    now.centrings = room.Centrings();
    now.head = moment.Locate(room.Head());
    // Comes before the hands: it may supply a head that could not be located, and their aim starts
    // from the head.
    ReadEyes(moment, now);
    controllers.Read(moment, now);
    if (hands) hands->Read(moment, now);
    return now;
}

void OpenXrSession::ReadEyes(const OpenXr::Moment& moment, HeadsetState& now) {
    XrViewLocateInfo where{XR_TYPE_VIEW_LOCATE_INFO, nullptr, OpenXr::stereo, moment.time, moment.room};
    XrViewState known{XR_TYPE_VIEW_STATE};
    XrView found[]{{XR_TYPE_VIEW}, {XR_TYPE_VIEW}};
    uint32_t count;
    OpenXr::Check(xrLocateViews(session.get(), &where, &known, 2, &count, found), "locate the eyes");
    // Without a direction there is nothing to draw: views stays empty, and BeginPictures then
    // lends no pictures.
    if (!(known.viewStateFlags & XR_VIEW_STATE_ORIENTATION_VALID_BIT)) return;
    // In a dark room a headset may know only how it is turned, but not where it is. For a panorama that is enough.
    if (!now.head || !(known.viewStateFlags & XR_VIEW_STATE_POSITION_VALID_BIT)) {
        constexpr float halfDistance = 0.063f / 2;
        // The head takes the rotation of the left eye and the last known place. The eyes go 0.0315
        // m to either side of it, along the head's own x axis.
        now.head = Pose{lastPlace, OpenXr::ToPose(found[0].pose).rotation};
        for (int eye : {0, 1}) {
            glm::vec3 aside = now.head->rotation * glm::vec3(eye ? halfDistance : -halfDistance, 0, 0);
            found[eye].pose.position = OpenXr::FromPose({lastPlace + aside}).position;
        }
    }
    lastPlace = now.head->position;
    views = {found[0], found[1]};
    // EndFrame must name the space in which the views were located, so it is kept along with them.
    viewSpace = moment.room;
    // The eyes are given relative to the head. If the head is turned left by 90 degrees, a right
    // eye 0.03 m away along -z in the room comes out at (0.03, 0, 0).
    glm::quat back = glm::conjugate(now.head->rotation);
    for (Side side : bothSides) {
        Pose eye = OpenXr::ToPose((*views)[side].pose);
        now.eyes[side] = Pose{back * (eye.position - now.head->position), back * eye.rotation};
    }
}

EyePictures OpenXrSession::BeginPictures() {
    // Needs the views that Read found in this frame. EndFrame relies on the result, since only
    // pictures that were taken may be given back.
    drawing = frame && frame->shouldRender && views;
    if (!drawing) return {};
    return PerSide<EyePicture>{eyes.left->Begin(views->left), eyes.right->Begin(views->right)};
}

void OpenXrSession::EndFrame() {
    // A frame that has begun must be handed in even when nothing was drawn; it then has no layers.
    if (!frame) return;
    XrFrameEndInfo info{XR_TYPE_FRAME_END_INFO, nullptr, time, XR_ENVIRONMENT_BLEND_MODE_OPAQUE};
    // Cleared before the calls that can throw, so a failed frame is not handed in a second time.
    frame.reset();
    std::array<XrCompositionLayerProjectionView, 2> drawn;
    XrCompositionLayerProjection layer{XR_TYPE_COMPOSITION_LAYER_PROJECTION, nullptr, 0, viewSpace, 2, drawn.data()};
    auto* layers = reinterpret_cast<const XrCompositionLayerBaseHeader*>(&layer);
    if (std::exchange(drawing, false)) {
        // The layer already points to this array, which is filled in place.
        drawn = {eyes.left->End(), eyes.right->End()};
        info.layerCount = 1;
        info.layers = &layers;
    }
    OpenXr::Check(xrEndFrame(session.get(), &info), "hand a frame in");
}

// The headset's screens.

bool OpenXrSession::SetRefreshRate(float rate) {
    if (!runtime->Has(XR_FB_DISPLAY_REFRESH_RATE_EXTENSION_NAME)) return false;
    auto ask = runtime->Find<PFN_xrEnumerateDisplayRefreshRatesFB>("xrEnumerateDisplayRefreshRatesFB");
    auto rates =
        OpenXr::List<float>("list the refresh rates", [&](auto... list) { return ask(session.get(), list...); });
    // A screen of "90" runs at 89.9.
    auto found = std::ranges::find_if(rates, [=](float offered) { return std::abs(offered - rate) < 1; });
    auto request = runtime->Find<PFN_xrRequestDisplayRefreshRateFB>("xrRequestDisplayRefreshRateFB");
    // Requests the rate as it was offered: a wish for 90 sends 89.9. If only 72 and 90 are
    // offered, a wish for 60 fails without a request.
    return found != rates.end() && XR_SUCCEEDED(request(session.get(), *found));
}

float OpenXrSession::RefreshRate() {
    float rate = 0;
    if (runtime->Has(XR_FB_DISPLAY_REFRESH_RATE_EXTENSION_NAME))
        runtime->Find<PFN_xrGetDisplayRefreshRateFB>("xrGetDisplayRefreshRateFB")(session.get(), &rate);
    return rate;
}

bool OpenXrSession::UseFoveation() {
    // The extension is tested first, because the eyes may be asked only when it is there. The
    // result is kept for MakeEyes.
    return foveated = runtime->Has(XR_FB_FOVEATION_CONFIGURATION_EXTENSION_NAME) && eyes.left->UseFoveation() &&
                      eyes.right->UseFoveation();
}

} // namespace lumora
