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

/// An OpenXR runtime for tests. It lives in its client's process and OpenGL context, does what the HeadsetRoom wants,
/// and refuses what the rules forbid. It shares no code with the player, so that a mistake there is none here.
namespace lumora::runtime {

using Place = HeadsetRoom::Place;
HeadsetRoom& Room();

/// Thrown by any function: the caller gets the result. One with a reason is his fault, and the room is told.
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
/// What hangs on a structure's `next`; null where it does not.
template <class Structure> Structure* Chained(const void* next, XrStructureType type) {
    auto* link = static_cast<const XrBaseOutStructure*>(next);
    while (link && link->type != type) link = link->next;
    return reinterpret_cast<Structure*>(const_cast<XrBaseOutStructure*>(link));
}
/// Answers the first call with the count, the second with the items.
XrResult List(size_t size, uint32_t capacity, uint32_t* count, auto fill) {
    *count = uint32_t(size);
    if (capacity && capacity < size) return XR_ERROR_SIZE_INSUFFICIENT;
    for (uint32_t index = 0; capacity && index < size; index++) fill(index);
    return XR_SUCCESS;
}

Place ToPlace(const XrPosef& pose);
XrPosef ToPose(const Place& place);
void RequireTime(XrTime time);

/// What a handle stands for. It ends with its parent, and no handle is given twice.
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
    /// By profile: which action each path is bound to.
    std::map<std::string, std::vector<std::pair<XrAction, std::string>>> bindings;
};

struct Session : Thing {
    ~Session() override;
    /// Fails once the runtime is broken.
    static Session& Living(XrSession handle);
    XrSession Handle() const { return reinterpret_cast<XrSession>(number); }
    /// Takes one step towards what the room wants, and tells of it.
    void FollowRoom();
    void Enter(XrSessionState next);

    EGLContext context = nullptr;
    XrSessionState state = XR_SESSION_STATE_UNKNOWN;
    bool running = false, exitAsked = false, handedIn = false, attached = false;
    /// Of the frame that was waited for, and of the one that was begun.
    std::optional<XrFrameState> waited, begun;
    XrTime now = 1;
    /// The local space: where the head was at the start, or when its user recentred last.
    Place local;
    int recentrings = 0;
    std::optional<bool> toldWorn;
    /// As of the last xrSyncActions.
    std::array<HeadsetRoom::Controller, 2> controllers;
    bool inputActive = false, headButton = false;
};

struct Space : Thing {
    /// None while it is not tracked.
    std::optional<Place> InRoom() const;
    XrSession session;
    XrReferenceSpaceType type{};
    /// Of an action's space; its place in the room tells.
    XrAction action = XR_NULL_HANDLE;
    XrPath hand = XR_NULL_PATH;
    Place offset;
};
std::optional<Place> PlaceOfAction(const Space& space);

/// Each file adds its functions to the table that the loader asks.
struct Function {
    PFN_xrVoidFunction address;
    /// Null: one of the core.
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
/// Holds the function to the signature in the system's header.
#define OFFER(name, ...) Offer<PFN_xr##name>("xr" #name, Guard<name>::Call __VA_OPT__(, ) __VA_ARGS__)

} // namespace lumora::runtime
