#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "foundation/edition/SettingsClass.h"
#include "streaming/transport/NetworkViews.h"
#include "streaming/transport/WebSocketClient.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

enum class VelaWebSocketNetworkType { Room, WebSocket };
/// The numbers are part of the protocol.
enum class VelaWebSocketSendType : uint8_t { All = 0, RoomMaster = 1, Others = 2, Target = 3, WebSocketServer = 255 };
enum class VelaWebSocketDataFormat : uint8_t { Bytes = 0, Text = 1, NetworkInfo = 10 };

/// Connects devices that are not in the same local network: they meet in a room of a relay server. Can also be used as
/// a plain WebSocket for any kind of server.
class VelaWebSocketManager : public Component, public SettingsClass, public Singleton<VelaWebSocketManager> {
public:
    using SettingsClass::SettingsClass;

    SETTING(VelaWebSocketNetworkType, networkType, VelaWebSocketNetworkType::Room, "Room, or a plain WebSocket");
    SETTING(std::string, IP, "127.0.0.1", "the server's address or name, perhaps with a path");
    SETTING(int, port, 3000, "the server's port");
    SETTING(bool, portRequired, true, "off: the port stands in the address, or is the usual one");
    SETTING(bool, sslEnabled, false, "over an encrypted connection");
    SETTING(bool, autoReconnect, true, "connects again when the connection breaks");
    SETTING(std::string, roomName, "MyRoomTest", "where those meet who belong together");

    /// This device's id at the server.
    const std::string& Wsid() const { return wsid; }
    bool IsRoomMaster() const { return wsRoomMaster; }
    int LatencyMS() const { return latencyMS; }

    // For use in a room.
    void Send(std::string_view data, VelaWebSocketSendType to, VelaWebSocketDataFormat format,
              const std::string& target = {});
    void SendToAll(std::string_view data, VelaWebSocketDataFormat format = VelaWebSocketDataFormat::Bytes) {
        Send(data, VelaWebSocketSendType::All, format);
    }
    void SendToOthers(std::string_view data, VelaWebSocketDataFormat format = VelaWebSocketDataFormat::Bytes) {
        Send(data, VelaWebSocketSendType::Others, format);
    }
    void RequestRoomMaster() { SendEvent("requestRoomMaster", wsid); }
    // For use without a room.
    void WebSocketSend(std::string data, bool isBinary);

    /// Objects that the devices in the room share.
    NetworkViews& Views() { return views; }
    /// Builds a shared object: adds its components to the object that the function gets.
    using Template = std::function<void(Object&)>;
    static void AddTemplate(std::string name, Template make) { templates[std::move(name)] = std::move(make); }
    /// Makes a shared object on all devices. This device moves it.
    void InstantiateNetworkObject(const std::string& templateName);

    Event<const std::string&> onReceivedByteDataEvent, onReceivedStringDataEvent;
    /// Every received frame, unchanged.
    Event<const std::string&, bool> getRawReceivedDataEvent;
    /// Get the device's id, or the room's name.
    Event<const std::string&> onClientConnectedEvent, onClientDisconnectedEvent, onJoinedLobbyEvent, onJoinedRoomEvent;

    void Awake() override;
    void Update() override;
    void LateUpdate() override { views.Update(); }
    void OnDisable() override;

private:
    void Connect();
    void Leave();
    void KeepAlive();
    void SendEvent(std::string_view type, std::string_view value);
    void Hear(const WebSocketClient::Frame& frame);
    void HearEvent(std::string_view type, const std::string& value);
    void HearRoomFrame(std::string_view data);
    void SetClients(const std::vector<std::string>& ids);
    void RemoveClient(const std::string& id);

    /// `from`: only those that this device has moved; empty: all.
    void OwnSceneViews(const std::string& from = {});
    void HearNetworkInfo(std::string_view data);
    void MakeView(const std::string& owner, const std::string& templateName, int viewID);
    void SendViewList();
    void HearViewList(std::string_view data);
    void RemoveViews(const std::function<bool(const VelaNetworkTransformView&)>& which);

    WebSocketClient socket;
    std::string wsid;
    std::vector<std::string> connectedClients;
    bool wsJoinedRoom = false, wsRoomMaster = false, greeted = false;
    int latencyMS = 0;
    static constexpr double never = -1e9;
    double lastAttempt = never, lastPing = 0, lastPong = 0;
    NetworkViews views{std::string("\x13\x5D\0\0", 4), 30, [this](const std::string& packet) {
                           Send(packet, VelaWebSocketSendType::Others, VelaWebSocketDataFormat::NetworkInfo);
                       }};
    static inline std::map<std::string, Template> templates;
};

} // namespace lumora
