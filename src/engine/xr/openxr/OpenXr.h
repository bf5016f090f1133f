#pragma once

#include "engine/xr/HeadsetState.h"

#include <EGL/egl.h>
#include <GLES3/gl3.h>

#define XR_USE_PLATFORM_EGL
#define XR_USE_GRAPHICS_API_OPENGL_ES
#include <openxr/openxr_platform.h>

#include <memory>
#include <string_view>
#include <vector>

namespace lumora {

/// Types and functions for all classes that use the runtime. For this room only.
namespace OpenXr {

inline constexpr XrPosef identity{{0, 0, 0, 1}, {0, 0, 0}};
inline constexpr auto stereo = XR_VIEW_CONFIGURATION_TYPE_PRIMARY_STEREO;

/// Throws std::runtime_error when the call has failed, with what was tried: "begin a frame".
void Check(XrResult result, std::string_view what);

/// Asks for the number of items, then for the items: `ask(capacity, &count, items)`.
template <class T> std::vector<T> List(std::string_view what, auto ask, T blank = {}) {
    uint32_t count = 0;
    Check(ask(0, &count, static_cast<T*>(nullptr)), what);
    std::vector<T> items(count, blank);
    if (count) Check(ask(count, &count, items.data()), what);
    items.resize(count, blank);
    return items;
}

/// Destroys a handle with its owner.
template <class Handle> using Owned = std::unique_ptr<std::remove_pointer_t<Handle>, XrResult (*)(Handle)>;

// The runtime's space is right-handed, and looks along -z.
inline Pose ToPose(const XrPosef& pose) {
    auto [turn, place] = pose;
    return {{place.x, place.y, -place.z}, {turn.w, -turn.x, -turn.y, turn.z}};
}
inline XrPosef FromPose(const Pose& pose) {
    auto [place, turn] = pose;
    return {{-turn.x, -turn.y, turn.z, turn.w}, {place.x, place.y, -place.z}};
}

/// The space and the time for which things are located.
struct Moment {
    XrSpace room = XR_NULL_HANDLE;
    XrTime time = 0;
    /// The pose of this space; none while it is not tracked.
    std::optional<Pose> Locate(XrSpace space) const;
};

// The extension that tells whether the headset is worn. It is younger than the system's headers.
inline constexpr const char* presenceExtension = "XR_EXT_user_presence";
inline constexpr auto presenceChanged = XrStructureType(1000470000);
struct PresenceEvent {
    XrStructureType type;
    const void* next;
    XrSession session;
    XrBool32 isUserPresent;
};

} // namespace OpenXr

} // namespace lumora
