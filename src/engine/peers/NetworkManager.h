#pragma once

#include "engine/base/Event.h"
#include "engine/peers/Connection.h"
#include "engine/peers/PeerLink.h"

#include <map>
#include <memory>

namespace lumora {

/// A session of devices: one is its server and takes part in it too, the others are its clients. Networked components
/// are kept the same on all devices, and records are sent between them. Everything happens on the main thread, once a
/// frame. Derive from this class to decide who may join, and to hear what happens.
class NetworkManager : public Component {
public:
    // What a session can hold. Set this up before it begins, in the same way on every device.
    /// Adds a component that stands in the scene of every device, under a number from 1 to 99. It rests while there is
    /// no session.
    void AddSceneObject(uint32_t id, NetworkComponent& component);
    /// Adds a kind of component that comes and goes with the session. `make` makes a new one.
    void AddKind(uint8_t kind, std::function<NetworkComponent&()> make);

    // Beginning and ending.
    /// Starts a session as its server, with a client for the server's own user. False, with the reason, when the port
    /// is taken.
    bool StartHost(int port, std::string* error = nullptr);
    void StopHost();
    /// Joins the session of the server at this IPv4 address.
    bool StartClient(const std::string& address, int port, std::string* error = nullptr);
    void StopClient();
    bool ServerActive() const { return server; }
    /// Whether this device has joined a session, or tries to.
    bool ClientActive() const { return client; }
    bool NetworkActive() const { return server || client; }
    int Port() const { return link.Port(); }

    // On the server.
    const std::map<int, std::unique_ptr<Connection>>& Connections() const { return connections; }
    /// Lets a device join: it gets all components and their values.
    void Accept(Connection& connection);
    void Disconnect(Connection& connection);
    /// Removes a device that answers no more, by its number. Everything that belongs to it goes at once.
    void Drop(int id);
    /// Makes a component of this kind on all devices. It goes with its owner; null: it belongs to the server.
    NetworkComponent& Spawn(uint8_t kind, Connection* owner);
    /// Real seconds since the last sign of life from a device.
    double SilenceOf(const Connection& connection) const { return link.SilenceOf(connection.id); }
    uint64_t BytesSent() const { return link.BytesSent(); }

    // On a client.
    /// Call this when the server has let this device in.
    void ClientAccept();

    // Records. A type with `static constexpr bool beforeJoin = true` is also accepted from devices that have not
    // joined.
    template <class T> void ReceiveOnServer(std::function<void(Connection& from, const T&)> action) {
        onServer[KeyOf<T>()] = {BeforeJoin<T>(), [action = std::move(action)](Connection* from, ByteReader& reader) {
                                    T record = reader.Read<T>();
                                    if (reader.AtEnd()) action(*from, record);
                                    return reader.AtEnd();
                                }};
    }
    template <class T> void ReceiveOnClient(std::function<void(const T&)> action) {
        onClient[KeyOf<T>()] = {BeforeJoin<T>(), [action = std::move(action)](Connection*, ByteReader& reader) {
                                    T record = reader.Read<T>();
                                    if (reader.AtEnd()) action(record);
                                    return reader.AtEnd();
                                }};
    }
    template <class T> void SendToServer(const T& record, Delivery delivery = Delivery::Reliable) {
        SendRecordToServer(Pack(record), delivery);
    }
    template <class T> void SendTo(const Connection& to, const T& record, Delivery delivery = Delivery::Reliable) {
        SendRecord(&to, Pack(record), delivery);
    }
    /// Sends a record to every device that has joined, the server's own user included.
    template <class T> void SendToAll(const T& record, Delivery delivery = Delivery::Reliable) {
        SendRecord(nullptr, Pack(record), delivery);
    }

    /// The component with this number; null when there is none.
    NetworkComponent* Find(uint32_t id) const;
    template <class T> T* Find(uint32_t id) const { return dynamic_cast<T*>(Find(id)); }
    /// Where this device has reached the server; empty without a session.
    std::string ServerAddress() const { return server ? "127.0.0.1" : link.AddressOf(1); }
    /// The sender of the command or record that the server is handling.
    Connection& Sender() const { return *sender; }

    void Awake() override;
    void OnDestroy() override;

    /// How long a device may take to ask whether it may join, in seconds.
    static constexpr double joinLimit = 10;
    /// The first byte of each packet.
    enum class Packet : uint8_t { Record, Command, Arrival, Changes, Departure, Poses };

protected:
    // For derived classes to override. On the server:
    virtual void OnStartServer() {}
    virtual void OnStopServer() {}
    /// The components of that device are still there.
    virtual void OnServerDisconnect(Connection&) {}
    // On a client, also the server's own:
    /// The connection stands: ask the server whether this device may join.
    virtual void OnClientAuthenticate() = 0;
    virtual void OnClientConnect() {}
    /// The server has gone, or could not be reached.
    virtual void OnClientDisconnect() {}
    virtual void OnStopClient() {}

private:
    friend class NetworkComponent;
    friend class RemoteCommand;
    friend class ReplicatedValue;

    struct Receiver {
        bool beforeJoin = false;
        std::function<bool(Connection*, ByteReader&)> read;
    };
    using Receivers = std::map<uint32_t, Receiver>;

    template <class T> static uint32_t KeyOf();
    template <class T> static constexpr bool BeforeJoin() {
        return requires { requires T::beforeJoin; };
    }
    template <class T> static std::string Pack(const T& record) {
        ByteWriter writer;
        writer.Write(Packet::Record);
        writer.U32(KeyOf<T>());
        writer.Write(record);
        return writer.Take();
    }

    void Receive();
    void HandleOnServer(const PeerLink::Event& event);
    void HandleOnClient(const PeerLink::Event& event);
    void ReadFromClient(Connection& from, ByteReader& reader);
    void ReadFromServer(ByteReader& reader);
    bool ReadRecord(const Receivers& receivers, Connection* from, bool joined, ByteReader& reader);
    bool ReadCommand(Connection& from, ByteReader& reader);
    bool ReadArrival(ByteReader& reader);
    bool ReadPoses(ByteReader& reader);
    void SendRecordToServer(const std::string& packet, Delivery delivery);
    void SendRecord(const Connection* to, const std::string& packet, Delivery delivery);

    void Add(NetworkComponent& component, uint32_t id, Connection* owner, bool own);
    void StartClients();
    void Remove(NetworkComponent& component);
    void RemoveAll();
    std::string ArrivalOf(const NetworkComponent& component, const Connection& to) const;
    std::vector<int> JoinedPeers() const;
    void Leave(int id);
    void CloseThoseWhoNeverAsk();

    void Changed(NetworkComponent& component) { changed.emplace_back(component); }
    void SendChanges();
    void SendPoses();
    void Send();

    PeerLink link;
    bool server = false, client = false, accepted = false;
    std::map<int, std::unique_ptr<Connection>> connections;
    Connection* sender = nullptr;
    Receivers onServer, onClient;

    std::map<uint32_t, Ref<NetworkComponent>> sceneObjects, objects;
    std::map<uint8_t, std::function<NetworkComponent&()>> kinds;
    std::vector<Ref<NetworkComponent>> arrived, changed;
    uint32_t lastId = 0;
    double lastPoses = 0;
    Subscription receiving, starting, sending;
};

uint32_t TextHash(std::string_view text);

template <class T> uint32_t NetworkManager::KeyOf() {
    static const uint32_t key = TextHash(detail::ClassName<T>());
    return key;
}

} // namespace lumora
