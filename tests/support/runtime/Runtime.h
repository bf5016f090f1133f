#pragma once

#include "support/runtime/HeadsetRoom.h"

#include <EGL/egl.h>
#include <GLES3/gl3.h>

#define XR_NO_PROTOTYPES
#define XR_USE_PLATFORM_EGL
#define XR_USE_GRAPHICS_API_OPENGL_ES
#include <openxr/openxr_platform.h>

#include <algorithm>
#include <cstring>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

/// An OpenXR runtime for tests. It runs in its client's process and OpenGL context, follows the HeadsetRoom, and
/// refuses calls that break the rules. It shares no code with the player, so that both can't have the same mistake.
namespace lumora::runtime {

using Place = HeadsetRoom::Place;
HeadsetRoom& Room();

/// Any function may throw this; its caller gets the result. If there is a reason, the caller has made a mistake, and
/// the room is told.
struct Failure {
    XrResult result;
    const char* reason = nullptr;
};
inline void Require(bool holds, XrResult result, const char* reason) {
    if (!holds) throw Failure{result, reason};
}
template <class Structure> Structure& Typed(Structure* structure, XrStructureType type) {
    Require(structure && structure->type == type, XR_ERROR_VALIDATION_FAILURE,
            "a structure is missing or of another type");
    return *structure;
}
/// The structure of this type in a `next` chain; null if there is none.
template <class Structure> Structure* Chained(const void* next, XrStructureType type) {
    auto* link = static_cast<const XrBaseOutStructure*>(next);
    while (link && link->type != type) link = link->next;
    return reinterpret_cast<Structure*>(const_cast<XrBaseOutStructure*>(link));
}
/// Answers the first call with the count and the second one with the items.
XrResult List(size_t size, uint32_t capacity, uint32_t* count, auto fill) {
    *count = uint32_t(size);
    if (capacity && capacity < size) return XR_ERROR_SIZE_INSUFFICIENT;
    for (uint32_t index = 0; capacity && index < size; index++) fill(index);
    return XR_SUCCESS;
}

Place ToPlace(const XrPosef& pose);
XrPosef ToPose(const Place& place);
void RequireTime(XrTime time);

/// The object behind a handle. It ends with its parent, and no handle is used twice.
struct Thing {
    virtual ~Thing() = default;
    uintptr_t number = 0, parent = 0;
};
std::map<uintptr_t, std::unique_ptr<Thing>>& Things();
void Keep(std::unique_ptr<Thing> thing, const void* parent);
void End(Thing& thing);
template <class T, class Handle> T& Make(Handle* handle, const void* parent) {
    auto thing = std::make_unique<T>();
    T& made = *thing;
    Keep(std::move(thing), parent);
    *handle = reinterpret_cast<Handle>(made.number);
    return made;
}
template <class T> T& Get(const void* handle) {
    auto found = Things().find(reinterpret_cast<uintptr_t>(handle));
    T* thing = found == Things().end() ? nullptr : dynamic_cast<T*>(found->second.get());
    Require(thing, XR_ERROR_HANDLE_INVALID, "a handle is unknown, or has ended");
    return *thing;
}
template <class T> std::vector<T*> All() {
    std::vector<T*> all;
    for (auto& [number, thing] : Things())
        if (auto* one = dynamic_cast<T*>(thing.get())) all.push_back(one);
    return all;
}
template <class T, class Handle> XrResult Destroy(Handle handle) { return End(Get<T>(handle)), XR_SUCCESS; }

struct Instance : Thing {
    ~Instance() override { Room().instanceAlive = false; }
    static Instance& The() { return *All<Instance>().at(0); }
    bool Has(const std::string& extension) const { return extensions.contains(extension); }
    XrPath PathOf(const std::string& text);
    const std::string& TextOf(XrPath path) const;
    template <class Event> void Tell(const Event& event) { std::memcpy(&untold.emplace_back(), &event, sizeof event); }

    std::set<std::string> extensions;
    std::vector<std::string> paths;
    std::deque<XrEventDataBuffer> untold;
    bool askedNeeds = false;
    /// For each profile, the action to which each path is bound.
    std::map<std::string, std::vector<std::pair<XrAction, std::string>>> bindings;
};

struct Session : Thing {
    ~Session() override;
    /// The session of a handle. Throws if the runtime is broken.
    static Session& Living(XrSession handle);
    XrSession Handle() const { return reinterpret_cast<XrSession>(number); }
    /// Takes one step towards the state that the room wants, and reports it.
    void FollowRoom();
    void Enter(XrSessionState next);

    EGLContext context = nullptr;
    XrSessionState state = XR_SESSION_STATE_UNKNOWN;
    bool running = false, exitAsked = false, handedIn = false, attached = false;
    /// The states of the frame that was waited for, and of the one that was begun.
    std::optional<XrFrameState> waited, begun;
    XrTime now = 1;
    /// The origin of the local space: where the head was at the start, or when the user last recentred.
    Place local;
    int recentrings = 0;
    std::optional<bool> toldWorn;
    /// The state at the last xrSyncActions.
    std::array<HeadsetRoom::Controller, 2> controllers;
    bool inputActive = false, headButton = false;
};

struct Space : Thing {
    /// Empty while the space is not tracked.
    std::optional<Place> InRoom() const;
    XrSession session;
    XrReferenceSpaceType type{};
    /// Only for the space of an action; its position comes from the room.
    XrAction action = XR_NULL_HANDLE;
    XrPath hand = XR_NULL_PATH;
    Place offset;
};
std::optional<Place> PlaceOfAction(const Space& space);

/// A function of the runtime. Each file adds its own to the table that the loader reads.
struct Function {
    PFN_xrVoidFunction address;
    /// The extension to which the function belongs; null for the core.
    const char* extension;
};
std::map<std::string, Function>& Functions();
XrResult Refuse(PFN_xrVoidFunction function, const Failure& failure);

template <auto function> struct Guard;
template <class... Args, XrResult (*function)(Args...)> struct Guard<function> {
    static XrResult Call(Args... arguments) {
        try {
            return function(arguments...);
        } catch (const Failure& failure) {
            return Refuse(reinterpret_cast<PFN_xrVoidFunction>(Call), failure);
        }
    }
};
template <class Signature> bool Offer(const char* name, Signature function, const char* extension = nullptr) {
    return Functions().emplace(name, Function{reinterpret_cast<PFN_xrVoidFunction>(function), extension}).second;
}
/// Checks a function against the signature in the system's header.
#define OFFER(name, ...) Offer<PFN_xr##name>("xr" #name, Guard<name>::Call __VA_OPT__(, ) __VA_ARGS__)

} // namespace lumora::runtime
