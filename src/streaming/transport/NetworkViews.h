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

/// Which parts of a place travel; the numbers do too.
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

/// Where an object was on the device that moves it.
struct VelaNetworkTransformSyncData {
    int viewID = 0;
    VelaNetworkTransformSyncType syncType = VelaNetworkTransformSyncType::None;
    glm::vec3 position{0};
    glm::quat rotation{1, 0, 0, 0};
    glm::vec3 localScale{0};
    /// With OwnerInfo: who moves it from now on.
    std::string ownerID;
};

/// The objects that the devices on one link share, by their numbers: packs their places, and finds the one that is
/// meant.
class NetworkViews {
public:
    using Send = std::function<void(const std::string&)>;
    /// `head` begins each packet on this link.
    NetworkViews(std::string head, float packetsPerSecond, Send send)
        : head(std::move(head)), interval(1 / packetsPerSecond), send(std::move(send)) {}

    static constexpr size_t maximumTransformViewCount = 2000;
    /// Takes the next free number where the view's own is taken; false when there are too many.
    bool Register(VelaNetworkTransformView& view);
    void Unregister(const VelaNetworkTransformView& view);
    VelaNetworkTransformView* Find(int viewID) const;
    const std::map<int, Ref<VelaNetworkTransformView>>& All() const { return views; }

    void Enqueue(VelaNetworkTransformSyncData sample) { samples.push_back(std::move(sample)); }
    /// Once a frame: sends what waits when it is time.
    void Update();
    /// A packet without its head; what is none is left alone.
    void Receive(std::string_view packet) const;

    // Calls by name. Only what is in the MethodTable can be called.
    /// "VelaRPC::7::Door::Open", with the parameters behind it.
    static std::string WriteCall(int viewID, std::string_view component, std::string_view method,
                                 const std::vector<std::string>& parameters = {});
    /// Another text is left alone.
    void Call(const std::string& text) const;

    /// What the samples become on the way.
    std::vector<std::string> Pack(double time);

private:
    std::string head;
    double interval, lastTime = 0;
    Send send;
    std::map<int, Ref<VelaNetworkTransformView>> views;
    std::deque<VelaNetworkTransformSyncData> samples;
};

} // namespace lumora
