#include "support/runtime/Runtime.h"

namespace lumora::runtime {

Place ToPlace(const XrPosef& pose) {
    auto [turn, at] = pose;
    Place place{{at.x, at.y, at.z}, {turn.w, turn.x, turn.y, turn.z}};
    Require(std::abs(glm::length(place.turn) - 1) < 0.01f, XR_ERROR_POSE_INVALID, "a rotation is not of length 1");
    return place;
}

XrPosef ToPose(const Place& place) {
    auto [at, turn] = place;
    return {{turn.x, turn.y, turn.z, turn.w}, {at.x, at.y, at.z}};
}

void RequireTime(XrTime time) { Require(time > 0, XR_ERROR_TIME_INVALID, "there is no such time"); }

/// The head's position and heading, without tilt.
static Place LevelHead() {
    glm::vec3 ahead = Room().head.turn * glm::vec3(0, 0, -1);
    return {Room().head.position, HeadsetRoom::Turned(glm::degrees(std::atan2(ahead.x, -ahead.z)))};
}

Session::~Session() {
    Room().endedInOrder = exitAsked && !running;
    Room().focused = false;
}

Session& Session::Living(XrSession handle) {
    Session& session = Get<Session>(handle);
    if (Room().broken) throw Failure{XR_ERROR_SESSION_LOST};
    return session;
}

void Session::Enter(XrSessionState next) {
    state = next;
    Room().focused = state == XR_SESSION_STATE_FOCUSED;
    Instance::The().Tell(
        XrEventDataSessionStateChanged{XR_TYPE_EVENT_DATA_SESSION_STATE_CHANGED, nullptr, Handle(), state, now});
}

static XrSessionState NextState(const Session& session) {
    const HeadsetRoom& room = Room();
    bool stops = session.exitAsked || room.asleep, shown = !stops && room.worn, focused = shown && !room.ownMenuOpen;
    if (room.losing) return XR_SESSION_STATE_LOSS_PENDING;
    switch (session.state) {
    case XR_SESSION_STATE_IDLE:
        return session.exitAsked ? XR_SESSION_STATE_EXITING : stops ? session.state : XR_SESSION_STATE_READY;
    // As on a real device, the session only continues if the program hands in frames.
    case XR_SESSION_STATE_READY: return session.handedIn ? XR_SESSION_STATE_SYNCHRONIZED : session.state;
    case XR_SESSION_STATE_SYNCHRONIZED:
        return stops ? XR_SESSION_STATE_STOPPING : shown ? XR_SESSION_STATE_VISIBLE : session.state;
    case XR_SESSION_STATE_VISIBLE:
        return focused ? XR_SESSION_STATE_FOCUSED : shown ? session.state : XR_SESSION_STATE_SYNCHRONIZED;
    case XR_SESSION_STATE_FOCUSED: return focused ? session.state : XR_SESSION_STATE_VISIBLE;
    default: return session.state;
    }
}

void Session::FollowRoom() {
    Instance& instance = Instance::The();
    if (XrSessionState next = NextState(*this); next != state) Enter(next);
    if (bool worn = Room().worn;
        running && instance.Has("XR_EXT_user_presence") && std::exchange(toldWorn, worn) != worn) {
        struct {
            XrStructureType type = XrStructureType(1000470000);
            const void* next = nullptr;
            XrSession session;
            XrBool32 isUserPresent;
        } event{.session = Handle(), .isUserPresent = worn};
        instance.Tell(event);
    }
    if (int wanted = Room().recentrings; std::exchange(recentrings, wanted) != wanted) {
        local = LevelHead();
        instance.Tell(XrEventDataReferenceSpaceChangePending{XR_TYPE_EVENT_DATA_REFERENCE_SPACE_CHANGE_PENDING, nullptr,
                                                             Handle(), XR_REFERENCE_SPACE_TYPE_LOCAL, now});
    }
}

std::optional<Place> Space::InRoom() const {
    std::optional<Place> origin = action                                  ? PlaceOfAction(*this)
                                  : type == XR_REFERENCE_SPACE_TYPE_VIEW  ? Room().head
                                  : type == XR_REFERENCE_SPACE_TYPE_LOCAL ? Get<Session>(session).local
                                                                          : Place();
    return origin ? std::optional(*origin * offset) : std::nullopt;
}

namespace {

XrResult CreateSession(XrInstance instance, const XrSessionCreateInfo* info, XrSession* handle) {
    Require(Get<Instance>(instance).askedNeeds, XR_ERROR_GRAPHICS_REQUIREMENTS_CALL_MISSING,
            "the needs were not asked for");
    Require(All<Session>().empty(), XR_ERROR_LIMIT_REACHED, "there is one already");
    auto* binding = Chained<const XrGraphicsBindingEGLMNDX>(Typed(info, XR_TYPE_SESSION_CREATE_INFO).next,
                                                            XR_TYPE_GRAPHICS_BINDING_EGL_MNDX);
    Require(binding && Get<Instance>(instance).Has("XR_MNDX_egl_enable") && binding->getProcAddress &&
                binding->config && binding->display == eglGetCurrentDisplay() &&
                binding->context == eglGetCurrentContext(),
            XR_ERROR_GRAPHICS_DEVICE_INVALID, "the binding is not that of the current context");
    Session& session = Make<Session>(handle, instance);
    session.context = binding->context;
    // The origin is not where the user stands, so the program has to recentre by itself.
    session.local = {{0.3f, 1.5f, -0.2f}, HeadsetRoom::Turned(25)};
    session.recentrings = Room().recentrings;
    session.Enter(XR_SESSION_STATE_IDLE);
    return XR_SUCCESS;
}

XrResult DestroySession(XrSession handle) {
    End(Get<Session>(handle));
    Instance::The().untold.clear();
    return XR_SUCCESS;
}

XrResult BeginSession(XrSession handle, const XrSessionBeginInfo* info) {
    Session& session = Session::Living(handle);
    Require(Typed(info, XR_TYPE_SESSION_BEGIN_INFO).primaryViewConfigurationType ==
                XR_VIEW_CONFIGURATION_TYPE_PRIMARY_STEREO,
            XR_ERROR_VIEW_CONFIGURATION_TYPE_UNSUPPORTED, "not stereo");
    Require(!session.running, XR_ERROR_SESSION_RUNNING, "it runs already");
    Require(session.state == XR_SESSION_STATE_READY, XR_ERROR_SESSION_NOT_READY, "it is not ready");
    session.running = true;
    return XR_SUCCESS;
}

XrResult RequestExitSession(XrSession handle) {
    Session& session = Session::Living(handle);
    Require(session.running, XR_ERROR_SESSION_NOT_RUNNING, "it does not run");
    session.exitAsked = true;
    return XR_SUCCESS;
}

XrResult EndSession(XrSession handle) {
    Session& session = Session::Living(handle);
    Require(session.running, XR_ERROR_SESSION_NOT_RUNNING, "it does not run");
    Require(session.state == XR_SESSION_STATE_STOPPING, XR_ERROR_SESSION_NOT_STOPPING, "it is not stopping");
    session.running = session.handedIn = false;
    session.waited = session.begun = std::nullopt;
    session.toldWorn.reset();
    session.Enter(XR_SESSION_STATE_IDLE);
    return XR_SUCCESS;
}

// Spaces.

std::vector<XrReferenceSpaceType> OfferedSpaces() {
    std::vector types{XR_REFERENCE_SPACE_TYPE_VIEW, XR_REFERENCE_SPACE_TYPE_LOCAL};
    if (Room().lacks.View().find("stage") == std::string::npos) types.push_back(XR_REFERENCE_SPACE_TYPE_STAGE);
    return types;
}

XrResult EnumerateReferenceSpaces(XrSession session, uint32_t capacity, uint32_t* count, XrReferenceSpaceType* out) {
    Session::Living(session);
    auto types = OfferedSpaces();
    return List(types.size(), capacity, count, [&](uint32_t index) { out[index] = types[index]; });
}

XrResult CreateReferenceSpace(XrSession session, const XrReferenceSpaceCreateInfo* info, XrSpace* handle) {
    Session::Living(session);
    Require(std::ranges::count(OfferedSpaces(), Typed(info, XR_TYPE_REFERENCE_SPACE_CREATE_INFO).referenceSpaceType),
            XR_ERROR_REFERENCE_SPACE_UNSUPPORTED, "it is not offered");
    Place offset = ToPlace(info->poseInReferenceSpace);
    Space& space = Make<Space>(handle, session);
    space.session = session;
    space.type = info->referenceSpaceType;
    space.offset = offset;
    return XR_SUCCESS;
}
constexpr auto DestroySpace = Destroy<Space, XrSpace>;

/// If a position is not valid, its numbers may be anything.
XrPosef Told(Place place, bool placeKnown) {
    if (!placeKnown) place.position = glm::vec3(1000);
    return ToPose(place);
}

XrResult LocateSpace(XrSpace handle, XrSpace base, XrTime time, XrSpaceLocation* out) {
    RequireTime(time);
    Space& space = Get<Space>(handle);
    Session::Living(space.session);
    auto place = space.InRoom(), origin = Get<Space>(base).InRoom();
    Typed(out, XR_TYPE_SPACE_LOCATION).locationFlags = 0;
    if (!place || !origin) return XR_SUCCESS;
    bool placeKnown = Room().knowsPlace || space.type != XR_REFERENCE_SPACE_TYPE_VIEW;
    out->locationFlags =
        XR_SPACE_LOCATION_ORIENTATION_VALID_BIT | (placeKnown ? XR_SPACE_LOCATION_POSITION_VALID_BIT : 0);
    out->pose = Told(origin->Inverse() * *place, placeKnown);
    return XR_SUCCESS;
}

XrResult LocateViews(XrSession session, const XrViewLocateInfo* info, XrViewState* valid, uint32_t capacity,
                     uint32_t* count, XrView* views) {
    Session::Living(session);
    RequireTime(Typed(info, XR_TYPE_VIEW_LOCATE_INFO).displayTime);
    bool placeKnown = Room().knowsPlace;
    Typed(valid, XR_TYPE_VIEW_STATE).viewStateFlags =
        XR_VIEW_STATE_ORIENTATION_VALID_BIT | (placeKnown ? XR_VIEW_STATE_POSITION_VALID_BIT : 0);
    Place head = Get<Space>(info->space).InRoom().value().Inverse() * Room().head;
    return List(2, capacity, count, [&](uint32_t eye) {
        Typed(&views[eye], XR_TYPE_VIEW).pose = Told(head * Place{{eye ? 0.032f : -0.032f, 0, 0}}, placeKnown);
        glm::vec4 angles = HeadsetRoom::angles[eye];
        views[eye].fov = {angles.x, angles.y, angles.z, angles.w};
    });
}

// Refresh rates.

constexpr std::array refreshRates{72.0f, 89.9f, 120.0f};

XrResult EnumerateDisplayRefreshRatesFB(XrSession session, uint32_t capacity, uint32_t* count, float* out) {
    Session::Living(session);
    return List(refreshRates.size(), capacity, count, [&](uint32_t index) { out[index] = refreshRates[index]; });
}

XrResult GetDisplayRefreshRateFB(XrSession session, float* rate) {
    Session::Living(session);
    *rate = Room().refreshRate;
    return XR_SUCCESS;
}

XrResult RequestDisplayRefreshRateFB(XrSession session, float rate) {
    Session::Living(session);
    Require(std::ranges::count(refreshRates, rate), XR_ERROR_DISPLAY_REFRESH_RATE_UNSUPPORTED_FB, "it is not offered");
    Room().refreshRate = rate;
    return XR_SUCCESS;
}

constexpr const char* ratesExtension = "XR_FB_display_refresh_rate";
[[maybe_unused]] const bool sessionFunctions[] = {OFFER(CreateSession),
                                                  OFFER(DestroySession),
                                                  OFFER(BeginSession),
                                                  OFFER(RequestExitSession),
                                                  OFFER(EndSession),
                                                  OFFER(EnumerateReferenceSpaces),
                                                  OFFER(CreateReferenceSpace),
                                                  OFFER(DestroySpace),
                                                  OFFER(LocateSpace),
                                                  OFFER(LocateViews),
                                                  OFFER(EnumerateDisplayRefreshRatesFB, ratesExtension),
                                                  OFFER(GetDisplayRefreshRateFB, ratesExtension),
                                                  OFFER(RequestDisplayRefreshRateFB, ratesExtension)};

} // namespace
} // namespace lumora::runtime
