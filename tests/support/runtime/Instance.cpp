/*
 * Holds what the rest of the runtime stands on: the shared room, the table of offered functions
 * and the objects behind the handles, and answers the calls about the instance itself. The loader
 * enters through xrNegotiateLoaderRuntimeInterface and receives GetInstanceProcAddr, which finds
 * the other functions in the table. Objects form a tree by their parents' numbers, and ending one
 * ends those below it. Refuse notes the first broken rule in the room for the test.
 */
#include "support/runtime/Runtime.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <filesystem>
#include <regex>

namespace lumora::runtime {

HeadsetRoom& Room() {
    // The library may still be loaded from the last test.
    static std::string manifest;
    static HeadsetRoom* room = nullptr;
    // The variable is read at each call, and another manifest leads to another room. The file
    // `room` beside it must exist already and be as large as HeadsetRoom, since nothing here
    // creates or extends it.
    if (const char* now = std::getenv("XR_RUNTIME_JSON"); manifest != now) {
        manifest = now;
        int file = open(std::filesystem::path(now).replace_filename(HeadsetRoom::fileName).c_str(), O_RDWR);
        room = static_cast<HeadsetRoom*>(mmap(nullptr, sizeof *room, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0));
        // The mapping stays valid after the file is closed.
        close(file);
    }
    return *room;
}

// A static inside a function is made at its first use, so other files can add to it while they are
// initialised, in whatever order that happens.
std::map<std::string, Function>& Functions() {
    static std::map<std::string, Function> functions;
    return functions;
}

// Looks up the name by the function's address and keeps only the first refusal. A failure without
// a reason is passed on without a note.
XrResult Refuse(PFN_xrVoidFunction function, const Failure& failure) {
    for (auto& [name, offered] : Functions())
        if (offered.address == function && failure.reason && Room().refusal.View().empty())
            Room().refusal = std::string_view(name + ": " + failure.reason);
    return failure.result;
}

std::map<uintptr_t, std::unique_ptr<Thing>>& Things() {
    static std::map<uintptr_t, std::unique_ptr<Thing>> things;
    return things;
}

// Numbers begin at 1 and are not reused, so 0 can stand for no parent and an old number does not
// come to name a newer object.
void Keep(std::unique_ptr<Thing> thing, const void* parent) {
    static uintptr_t last = 0;
    thing->number = ++last;
    thing->parent = reinterpret_cast<uintptr_t>(parent);
    Things()[last] = std::move(thing);
}

// Ends the children first, each with its own children. They are listed beforehand because each End
// changes the map.
void End(Thing& thing) {
    std::vector<Thing*> children = All<Thing>();
    std::erase_if(children, [&](Thing* other) { return other->parent != thing.number; });
    for (Thing* child : children) End(*child);
    // `extract` takes the entry out of the map before the object is destroyed, so its destructor
    // no longer finds it there.
    Things().extract(thing.number);
}

// Gives a text its path: its position plus 1, because 0 is XR_NULL_PATH. The same text gets the
// same path again, so `paths` must keep its order.
XrPath Instance::PathOf(const std::string& text) {
    if (!std::ranges::count(paths, text)) paths.push_back(text);
    return XrPath(std::ranges::find(paths, text) - paths.begin() + 1);
}

const std::string& Instance::TextOf(XrPath path) const {
    Require(path > 0 && path <= paths.size(), XR_ERROR_PATH_INVALID, "a path is unknown");
    return paths[path - 1];
}

namespace {

constexpr XrSystemId theSystem = 7;

std::vector<std::string> OfferedExtensions() {
    std::vector<std::string> names{"XR_MNDX_egl_enable",
                                   "XR_KHR_opengl_es_enable",
                                   "XR_EXT_hand_tracking",
                                   "XR_EXT_user_presence",
                                   "XR_FB_display_refresh_rate",
                                   "XR_FB_foveation",
                                   "XR_FB_foveation_configuration",
                                   "XR_FB_swapchain_update_state",
                                   "XR_HTC_vive_cosmos_controller_interaction"};
    // `lacks` may hold several names, as each is looked for inside it. A name that is part of
    // another goes with it: without "XR_FB_foveation_configuration" there is no "XR_FB_foveation"
    // either.
    std::erase_if(names, [](auto& name) { return Room().lacks.View().find(name) != std::string::npos; });
    return names;
}

XrResult EnumerateInstanceExtensionProperties(const char*, uint32_t capacity, uint32_t* count,
                                              XrExtensionProperties* out) {
    auto names = OfferedExtensions();
    return List(names.size(), capacity, count, [&](uint32_t index) {
        std::strcpy(Typed(&out[index], XR_TYPE_EXTENSION_PROPERTIES).extensionName, names[index].c_str());
        out[index].extensionVersion = 1;
    });
}

XrResult CreateInstance(const XrInstanceCreateInfo* info, XrInstance* handle) {
    Require(*Typed(info, XR_TYPE_INSTANCE_CREATE_INFO).applicationInfo.applicationName, XR_ERROR_NAME_INVALID,
            "no name");
    std::set<std::string> wanted(info->enabledExtensionNames,
                                 info->enabledExtensionNames + info->enabledExtensionCount);
    // Checked before the instance is made, so that a refused call creates nothing.
    for (auto& name : wanted)
        Require(std::ranges::count(OfferedExtensions(), name), XR_ERROR_EXTENSION_NOT_PRESENT, "it is not offered");
    Make<Instance>(handle, nullptr).extensions = wanted;
    Room().instanceAlive = true;
    return XR_SUCCESS;
}
constexpr auto DestroyInstance = Destroy<Instance, XrInstance>;

XrResult GetSystem(XrInstance, const XrSystemGetInfo* info, XrSystemId* system) {
    Require(Typed(info, XR_TYPE_SYSTEM_GET_INFO).formFactor == XR_FORM_FACTOR_HEAD_MOUNTED_DISPLAY,
            XR_ERROR_FORM_FACTOR_UNSUPPORTED, "it is a headset");
    // Not a Require: a headset that is not connected breaks no rule, so nothing is noted as a
    // refusal.
    if (!Room().connected) return XR_ERROR_FORM_FACTOR_UNAVAILABLE;
    *system = theSystem;
    return XR_SUCCESS;
}

void RequireSystem(XrSystemId system) {
    Require(system == theSystem, XR_ERROR_SYSTEM_INVALID, "the system is unknown");
}

XrResult GetSystemProperties(XrInstance instance, XrSystemId system, XrSystemProperties* out) {
    RequireSystem(system);
    std::strcpy(Typed(out, XR_TYPE_SYSTEM_PROPERTIES).systemName, Room().name.letters);
    if (auto* hands =
            Chained<XrSystemHandTrackingPropertiesEXT>(out->next, XR_TYPE_SYSTEM_HAND_TRACKING_PROPERTIES_EXT)) {
        Require(Get<Instance>(instance).Has("XR_EXT_hand_tracking"), XR_ERROR_VALIDATION_FAILURE,
                "hands are not enabled");
        hands->supportsHandTracking = true;
    }
    return XR_SUCCESS;
}

XrResult GetOpenGLESGraphicsRequirementsKHR(XrInstance instance, XrSystemId system,
                                            XrGraphicsRequirementsOpenGLESKHR* out) {
    RequireSystem(system);
    Typed(out, XR_TYPE_GRAPHICS_REQUIREMENTS_OPENGL_ES_KHR).minApiVersionSupported = XR_MAKE_VERSION(3, 0, 0);
    out->maxApiVersionSupported = XR_MAKE_VERSION(3, 2, 0);
    // OpenXR demands this call before a session is created; the note makes that checkable.
    Get<Instance>(instance).askedNeeds = true;
    return XR_SUCCESS;
}

XrResult EnumerateViewConfigurationViews(XrInstance, XrSystemId system, XrViewConfigurationType type, uint32_t capacity,
                                         uint32_t* count, XrViewConfigurationView* out) {
    RequireSystem(system);
    Require(type == XR_VIEW_CONFIGURATION_TYPE_PRIMARY_STEREO, XR_ERROR_VIEW_CONFIGURATION_TYPE_UNSUPPORTED,
            "not stereo");
    glm::uvec2 size = Room().eyeSize;
    return List(2, capacity, count, [&](uint32_t eye) {
        Typed(&out[eye], XR_TYPE_VIEW_CONFIGURATION_VIEW);
        // The whole element is overwritten, so the caller's `type` and `next` are put back.
        out[eye] = {out[eye].type, out[eye].next, size.x, HeadsetRoom::largest, size.y, HeadsetRoom::largest, 1, 1};
    });
}

XrResult StringToPath(XrInstance instance, const char* text, XrPath* path) {
    // Accepts "/user/hand/left", but not "user", "/user/" or capitals.
    static const std::regex form("(/[a-z0-9_.-]+)+");
    Require(std::regex_match(text, form), XR_ERROR_PATH_FORMAT_INVALID, "a path is ill-formed");
    *path = Get<Instance>(instance).PathOf(text);
    return XR_SUCCESS;
}

XrResult PathToString(XrInstance instance, XrPath path, uint32_t capacity, uint32_t* count, char* out) {
    const std::string& text = Get<Instance>(instance).TextOf(path);
    // One more than the letters, for the closing zero.
    return List(text.size() + 1, capacity, count, [&](uint32_t index) { out[index] = text[index]; });
}

XrResult PollEvent(XrInstance handle, XrEventDataBuffer* event) {
    Typed(event, XR_TYPE_EVENT_DATA_BUFFER);
    // The room is looked at only when all earlier events are told. FollowRoom may add new ones,
    // hence the second look at `untold`.
    auto& untold = Get<Instance>(handle).untold;
    if (untold.empty())
        for (Session* session : All<Session>()) session->FollowRoom();
    if (untold.empty()) return XR_EVENT_UNAVAILABLE;
    *event = untold.front();
    untold.pop_front();
    return XR_SUCCESS;
}

XrResult GetInstanceProcAddr(XrInstance instance, const char* name, PFN_xrVoidFunction* function) {
    auto found = Functions().find(name);
    // A function without an extension is found without looking at the instance, which is a null
    // handle before CreateInstance.
    bool there = found != Functions().end() &&
                 (!found->second.extension || Get<Instance>(instance).Has(found->second.extension));
    *function = there ? found->second.address : nullptr;
    return there ? XR_SUCCESS : XR_ERROR_FUNCTION_UNSUPPORTED;
}

[[maybe_unused]] const bool instanceFunctions[] = {OFFER(GetInstanceProcAddr),
                                                   OFFER(EnumerateInstanceExtensionProperties),
                                                   OFFER(CreateInstance),
                                                   OFFER(DestroyInstance),
                                                   OFFER(GetSystem),
                                                   OFFER(GetSystemProperties),
                                                   OFFER(GetOpenGLESGraphicsRequirementsKHR, "XR_KHR_opengl_es_enable"),
                                                   OFFER(EnumerateViewConfigurationViews),
                                                   OFFER(StringToPath),
                                                   OFFER(PathToString),
                                                   OFFER(PollEvent)};

} // namespace

/// The structure that the loader wants filled in. The system's headers do not declare it.
struct RuntimeRequest {
    // The loader and the runtime share this structure by its layout, so order and types of the
    // fields must stay.
    uint32_t type, version;
    size_t size;
    uint32_t interfaceVersion;
    XrVersion apiVersion;
    PFN_xrGetInstanceProcAddr find;
};

// C linkage keeps the name plain, since the loader looks it up by name in the library.
extern "C" XrResult xrNegotiateLoaderRuntimeInterface(const void*, RuntimeRequest* request) {
    request->interfaceVersion = 1;
    request->apiVersion = XR_MAKE_VERSION(1, 0, 0);
    request->find = Guard<GetInstanceProcAddr>::Call;
    return XR_SUCCESS;
}

} // namespace lumora::runtime
