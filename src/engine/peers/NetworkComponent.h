#pragma once

#include "engine/peers/Command.h"
#include "engine/peers/Replicated.h"
#include "engine/peers/SharedPose.h"
#include "engine/scene/Object.h"

#include <vector>

namespace lumora {

class NetworkManager;
struct Connection;

/// A component that stands on every device of a session. Declare its values and commands as fields: the server sets the
/// values, and every device may send it commands.
///
/// The callbacks come in this order. On the server OnStartServer, before other devices know of the component; on every
/// device Start, then OnStartClient, with all values there; OnStopClient when the component is taken away or the
/// session ends.
class NetworkComponent : public Component {
public:
    virtual void OnStartServer() {}
    virtual void OnStartClient() {}
    virtual void OnStopClient() {}

    /// The component's number, which is the same on every device; 0 outside a session.
    uint32_t Id() const { return id; }
    /// Whether this device is the session's server.
    bool IsServer() const;
    /// Whether this component stands for the user of this device.
    bool IsLocalPlayer() const { return own; }
    /// On the server: the device to which the component belongs. Null for the server's own components.
    Connection* Owner() const { return connection.Get(); }
    /// Null outside a session.
    NetworkManager* Manager() const { return manager.Get(); }

protected:
    /// The sender of the command that is running.
    Connection& Sender() const;
    /// Sends where this object stands in its parent from the component's device to all others, some 20 times a second.
    void SharePose(Object& part) { poses.emplace_back(part); }

private:
    friend class NetworkManager;
    friend class ReplicatedValue;
    friend class RemoteCommand;

    void WriteState(ByteWriter& writer) const;
    bool ReadState(ByteReader& reader);
    void WriteChanges(ByteWriter& writer);
    bool ReadChanges(ByteReader& reader);
    bool ReadValues(ByteReader& reader, uint64_t bits);
    std::string WritePoses() const;
    void ReadPoses(std::string_view data);

    std::vector<ReplicatedValue*> values;
    std::vector<RemoteCommand*> commands;
    std::vector<SharedPose> poses;
    /// The poses that came last, for the server to hand on.
    std::string poseData, sentPoses;
    int posesToRepeat = 0;
    Ref<NetworkManager> manager;
    Ref<Connection> connection;
    uint32_t id = 0;
    uint64_t changedBits = 0;
    uint8_t kind = 0;
    bool own = false, clientStarted = false;
};

namespace detail {
NetworkComponent* FindLinked(const NetworkComponent& from, uint32_t id);
}

template <class T> T* ReplicatedLink<T>::Get() const {
    return id ? dynamic_cast<T*>(detail::FindLinked(*owner, id)) : nullptr;
}

template <class T> ReplicatedLink<T>& ReplicatedLink<T>::operator=(T* target) {
    uint32_t next = target ? target->Id() : 0;
    if (std::exchange(id, next) != next && Changed() && hook) hook(Get());
    return *this;
}

} // namespace lumora
