#pragma once

#include "engine/base/Maths.h"
#include "engine/base/Ref.h"

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

class Component;
class VelaNetworkTransformView;

/// The parts of a place that are sent. The numbers are part of the protocol.
enum class VelaNetworkTransformSyncType : uint8_t {
    None = 0,
    PositionOnly = 1,
    RotationOnly = 2,
    ScaleOnly = 3,
    PositionAndRotation = 4,
    PositionAndScale = 5,
    RotationAndScale = 6,
    OwnerInfo = 10,
    All = 255
};

struct SyncedParts {
    bool position, rotation, scale;
};
SyncedParts PartsOf(VelaNetworkTransformSyncType type);

/// The place of an object on the device that moves it.
struct VelaNetworkTransformSyncData {
    int viewID = 0;
    VelaNetworkTransformSyncType syncType = VelaNetworkTransformSyncType::None;
    glm::vec3 position{0};
    glm::quat rotation{1, 0, 0, 0};
    glm::vec3 localScale{0};
    /// With OwnerInfo: the device that moves the object from now on.
    std::string ownerID;
};

/// The objects that the devices on a link share, by their numbers. Packs their places for sending, and finds the object
/// for a received one.
class NetworkViews {
public:
    using Send = std::function<void(const std::string&)>;
    /// `head` begins each packet on this link.
    NetworkViews(std::string head, float packetsPerSecond, Send send)
        : head(std::move(head)), interval(1 / packetsPerSecond), send(std::move(send)) {}

    static constexpr size_t maximumTransformViewCount = 2000;
    /// When the view's own number is taken, it gets the next free one. False when there are too many objects.
    bool Register(VelaNetworkTransformView& view);
    void Unregister(const VelaNetworkTransformView& view);
    VelaNetworkTransformView* Find(int viewID) const;
    const std::map<int, Ref<VelaNetworkTransformView>>& All() const { return views; }

    void Enqueue(VelaNetworkTransformSyncData sample) { samples.push_back(std::move(sample)); }
    /// Call this once a frame: sends the waiting places when it is time.
    void Update();
    /// Takes a packet without its head; invalid packets are ignored.
    void Receive(std::string_view packet) const;

    // Calling methods by name: only those in the MethodTable can be called.
    /// "VelaRPC::7::Door::Open", with the parameters behind it.
    static std::string WriteCall(int viewID, std::string_view component, std::string_view method,
                                 const std::vector<std::string>& parameters = {});
    /// Carries out such a call; any other text is ignored.
    void Call(const std::string& text) const;

    /// Turns the waiting places into packets.
    std::vector<std::string> Pack(double time);

private:
    std::string head;
    double interval, lastTime = 0;
    Send send;
    std::map<int, Ref<VelaNetworkTransformView>> views;
    std::deque<VelaNetworkTransformSyncData> samples;
};

} // namespace lumora
