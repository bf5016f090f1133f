/*
 * Starts the XR runtime and learns what it and its headset can do. The extensions are chosen
 * first, since an instance gets them only at its creation; the instance is then used to find the
 * headset. The chosen names stay in the set that Has searches, so callers can test for an optional
 * ability before they look up its functions.
 */
#include "engine/xr/openxr/OpenXrRuntime.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

namespace lumora {

/// Without this, the loader complains on the terminal of every machine that has no runtime. Set before there are
/// threads.
[[maybe_unused]] static const int loaderQuiet = setenv("XR_LOADER_DEBUG", "none", false);

bool OpenXrRuntime::Installed() {
    uint32_t count = 0;
    return XR_SUCCEEDED(xrEnumerateInstanceExtensionProperties(nullptr, 0, &count, nullptr));
}

OpenXrRuntime::OpenXrRuntime(const std::string& programName) {
    ChooseExtensions();
    std::vector<const char*> names;
    // These pointers lead into the strings of the set, which must stay unchanged until
    // xrCreateInstance has read them.
    for (auto& name : extensions) names.push_back(name.c_str());
    XrInstanceCreateInfo info{XR_TYPE_INSTANCE_CREATE_INFO};
    // The copy writes no terminator. The struct starts zeroed and its last character is left
    // alone, so a name that is too long is cut but still ends properly.
    programName.copy(info.applicationInfo.applicationName, XR_MAX_APPLICATION_NAME_SIZE - 1);
    info.applicationInfo.apiVersion = XR_MAKE_VERSION(1, 0, 0);
    info.enabledExtensionCount = uint32_t(names.size());
    info.enabledExtensionNames = names.data();
    XrInstance made;
    OpenXr::Check(xrCreateInstance(&info, &made), "start the runtime");
    instance.reset(made);
    FindHeadset();
}

void OpenXrRuntime::ChooseExtensions() {
    auto offered = OpenXr::List(
        "reach the runtime", [](auto... list) { return xrEnumerateInstanceExtensionProperties(nullptr, list...); },
        XrExtensionProperties{XR_TYPE_EXTENSION_PROPERTIES});
    // Asking for an extension that is not offered would make xrCreateInstance fail, so only those
    // that are there get into the set.
    auto take = [&](std::string_view name) {
        bool there = std::ranges::any_of(offered, [=](auto& one) { return one.extensionName == name; });
        if (there) extensions.emplace(name);
        return there;
    };
    // Without these two no session can be opened on an EGL context, so here a lack is an error,
    // while the later ones are optional.
    for (std::string name : {XR_MNDX_EGL_ENABLE_EXTENSION_NAME, XR_KHR_OPENGL_ES_ENABLE_EXTENSION_NAME})
        if (!take(name)) throw std::runtime_error("the runtime lacks " + name);
    for (auto* name : {XR_EXT_HAND_TRACKING_EXTENSION_NAME, XR_FB_DISPLAY_REFRESH_RATE_EXTENSION_NAME,
                       XR_HTC_VIVE_COSMOS_CONTROLLER_INTERACTION_EXTENSION_NAME, OpenXr::presenceExtension})
        take(name);
    // An extension is of use only with those before it.
    if (take(XR_FB_SWAPCHAIN_UPDATE_STATE_EXTENSION_NAME) && take(XR_FB_FOVEATION_EXTENSION_NAME))
        take(XR_FB_FOVEATION_CONFIGURATION_EXTENSION_NAME);
}

void OpenXrRuntime::FindHeadset() {
    XrSystemGetInfo wanted{XR_TYPE_SYSTEM_GET_INFO, nullptr, XR_FORM_FACTOR_HEAD_MOUNTED_DISPLAY};
    OpenXr::Check(xrGetSystem(Instance(), &wanted, &system), "find a headset");
    XrSystemHandTrackingPropertiesEXT hands{XR_TYPE_SYSTEM_HAND_TRACKING_PROPERTIES_EXT};
    XrSystemProperties properties{XR_TYPE_SYSTEM_PROPERTIES};
    // The runtime fills the struct in only when it is chained. Otherwise supportsHandTracking
    // keeps its zero, and tracksHands becomes false.
    if (Has(XR_EXT_HAND_TRACKING_EXTENSION_NAME)) properties.next = &hands;
    OpenXr::Check(xrGetSystemProperties(Instance(), system, &properties), "ask the headset for its name");
    headsetName = properties.systemName;
    tracksHands = hands.supportsHandTracking;
}

XrPath OpenXrRuntime::PathOf(const std::string& text) const {
    XrPath path;
    OpenXr::Check(xrStringToPath(Instance(), text.c_str(), &path), "name " + text);
    return path;
}

std::string OpenXrRuntime::TextOf(XrPath path) const {
    char text[XR_MAX_PATH_LENGTH];
    uint32_t length;
    OpenXr::Check(xrPathToString(Instance(), path, sizeof text, &length, text), "read a path");
    return text;
}

} // namespace lumora
