/*
 * Turns the runtime's result codes into exceptions with readable names, and its located spaces
 * into the engine's poses.
 */
#include "engine/xr/openxr/OpenXr.h"

#include <fmt/format.h>
#include <openxr/openxr_reflection.h>

#include <stdexcept>

namespace lumora {

static std::string NameOfResult(XrResult result) {
    switch (result) {
#define LUMORA_NAME_RESULT(name, number)                                                                               \
    case name: return #name;
        XR_LIST_ENUM_XrResult(LUMORA_NAME_RESULT)
#undef LUMORA_NAME_RESULT
    }
    // Reached for codes that the headers used for this build do not list; the number is shown
    // instead.
    return std::to_string(result);
}

void OpenXr::Check(XrResult result, std::string_view what) {
    // Only negative codes count as failures. Success codes with a special meaning, such as
    // XR_SESSION_NOT_FOCUSED, pass and are left to the caller.
    if (XR_FAILED(result)) throw std::runtime_error(fmt::format("could not {} ({})", what, NameOfResult(result)));
}

std::optional<Pose> OpenXr::Moment::Locate(XrSpace space) const {
    XrSpaceLocation location{XR_TYPE_SPACE_LOCATION};
    Check(xrLocateSpace(space, room, time, &location), "locate a device");
    // Without both valid bits the pose's contents are undefined, so half a pose counts as none.
    if (!(location.locationFlags & XR_SPACE_LOCATION_ORIENTATION_VALID_BIT)) return {};
    if (!(location.locationFlags & XR_SPACE_LOCATION_POSITION_VALID_BIT)) return {};
    return ToPose(location.pose);
}

} // namespace lumora
