#include "streaming/transport/VelaWebSocketManager.h"

#include "engine/base/ByteReader.h"
#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/transport/VelaNetworkTransformView.h"

#include <algorithm>

namespace lumora {

namespace {

[[maybe_unused]] const bool textCanBeSent =
    MethodTable::Add<VelaWebSocketManager>(
        "WebSocketSend",
        [](VelaWebSocketManager& socket, std::string_view text) { socket.WebSocketSend(std::string(text), false); }) &&
    MethodTable::Add<VelaWebSocketManager>("SendToOthers", [](VelaWebSocketManager& socket, std::string_view text) {
        socket.SendToOthers(text, VelaWebSocketDataFormat::Text);
    });

/// In seconds.
constexpr double reconnectInterval = 2, pingInterval = 1, oldestPong = 2;

void LogWebSocket(std::string_view message) { VelaLogging::Log(message, "VelaWebSocket"); }

/// Reads an address such as "wss://example.org:8443/room/ ".
WebSocketClient::Server ServerAt(std::string address, bool secure) {
    address = Trim(address);
    for (auto* scheme : {"https://", "http://", "ws://", "wss://"})
        if (address.starts_with(scheme)) address.erase(0, std::string_view(scheme).size());
    address.erase(address.find_last_not_of('/') + 1);
    size_t path = std::min(address.find('/'), address.size()), port = std::min(address.find(':'), path);
    return {.host = address.substr(0, port),
            .port = ReadInteger(address.substr(port, path - port).substr(port < path)).value_or(secure ? 443 : 80),
            .secure = secure,
            .path = path < address.size() ? address.substr(path) : "/"};
}

} // namespace

void VelaWebSocketManager::Awake() {
    Claim(*this);
    onReceivedStringDataEvent.Add(*this, [this](auto& text) {
        views.Call(text);
        Customization::Get().appController.onMessage(text);
    });
}

void VelaWebSocketManager::OnDisable() {
    Leave();
    lastAttempt = never;
}

/// The objects that the devices in the room shared disappear with it. Those of the scene stay, and the others in the
/// room move them from now on.
void VelaWebSocketManager::Leave() {
    socket.Close();
    greeted = wsJoinedRoom = wsRoomMaster = false;
    lastPing = lastPong = 0;
    RemoveViews([](auto&) { return true; });
    for (auto& [id, view] : views.All())
        if (view) view->SetIsOwner(false);
}

void VelaWebSocketManager::Connect() {
    Leave();
    lastAttempt = Time::Real();
    WebSocketClient::Server server = ServerAt(IP, sslEnabled);
    if (portRequired) server.port = port;
    socket.Connect(server);
}

void VelaWebSocketManager::Update() {
    for (const WebSocketClient::Frame& frame : socket.Update()) Hear(frame);
    if (socket.IsOpen()) return KeepAlive();
    if (greeted) Leave();
    if (socket.LooksUpHost()) lastAttempt = Time::Real();
    if (lastAttempt == never || (autoReconnect && Time::Real() - lastAttempt > reconnectInterval)) Connect();
}

void VelaWebSocketManager::KeepAlive() {
    if (!std::exchange(greeted, true))
        SendEvent("networkType", networkType == VelaWebSocketNetworkType::Room ? "Room" : "WebSocket");
    double now = Time::Real();
    bool waits = lastPing > lastPong;
    if (!waits && now - lastPing > pingInterval) {
        lastPing = now;
        SendEvent("ping", "");
        if (wsJoinedRoom) SendEvent("lping", std::to_string(int64_t(now * 1000)));
    }
    // A server that has answered before and no longer does is gone.
    if (networkType == VelaWebSocketNetworkType::Room && lastPong > 0 && waits && now - lastPong > oldestPong)
        Connect();
}

void VelaWebSocketManager::SendEvent(std::string_view type, std::string_view value) {
    socket.Send({false, fmt::format("velaevent:{}:{}", type, value)});
}

void VelaWebSocketManager::WebSocketSend(std::string data, bool isBinary) {
    if (networkType == VelaWebSocketNetworkType::WebSocket) socket.Send({isBinary, std::move(data)});
}

void VelaWebSocketManager::Send(std::string_view data, VelaWebSocketSendType to, VelaWebSocketDataFormat format,
                                const std::string& target) {
    if (networkType != VelaWebSocketNetworkType::Room || !wsJoinedRoom) return;
    ByteWriter frame;
    frame.U8(uint8_t(format));
    frame.U8(uint8_t(to));
    frame.U16(0);
    if (to == VelaWebSocketSendType::Target) {
        frame.U16(uint16_t(target.size()));
        frame.Raw(target);
    }
    frame.Raw(data);
    socket.Send({true, frame.Take()});
}

void VelaWebSocketManager::Hear(const WebSocketClient::Frame& frame) {
    if (frame.isBinary && networkType == VelaWebSocketNetworkType::Room) HearRoomFrame(frame.data);
    bool isEvent = frame.data.find("velaevent:") != frame.data.npos;
    if (!frame.isBinary && isEvent)
        if (auto parts = Split(frame.data, ":"); parts.size() == 3) HearEvent(parts[1], parts[2]);
    if (!frame.isBinary && !isEvent) Customization::Get().appController.onMessage(frame.data);
    getRawReceivedDataEvent(frame.data, frame.isBinary);
}

void VelaWebSocketManager::HearRoomFrame(std::string_view data) {
    ByteReader reader(data);
    auto format = VelaWebSocketDataFormat(reader.U8());
    auto to = VelaWebSocketSendType(reader.U8());
    reader.U16();
    if (to == VelaWebSocketSendType::Target) reader.Raw(reader.U16());
    std::string payload(reader.Raw(reader.Left()));
    if (reader.Failed() || payload.empty()) return;
    if (format == VelaWebSocketDataFormat::Bytes) onReceivedByteDataEvent(payload);
    if (format == VelaWebSocketDataFormat::Text) onReceivedStringDataEvent(payload);
    if (format == VelaWebSocketDataFormat::NetworkInfo) HearNetworkInfo(payload);
}

void VelaWebSocketManager::HearEvent(std::string_view type, const std::string& value) {
    if (type == "OnReceivedWSIDEvent") {
        wsid = value;
    } else if (type == "OnJoinedLobbyEvent") {
        wsid = value;
        onJoinedLobbyEvent(value);
        SendEvent("roomName", roomName);
    } else if (type == "OnJoinedRoom") {
        LogWebSocket("OnJoinedRoom: " + value);
        wsJoinedRoom = true;
        onJoinedRoomEvent(value);
        if (wsRoomMaster) OwnSceneViews();
    } else if (type == "OnClientConnectedEvent") {
        auto ids = connectedClients;
        ids.push_back(value);
        SetClients(ids);
    } else if (type == "OnRoomClientsUpdated") {
        SetClients(Split(value, ","));
    } else if (type == "OnClientDisconnectedEvent") {
        RemoveClient(value);
    } else if (type == "pong") {
        lastPong = Time::Real();
        auto parts = Split(value, ",");
        bool isMaster = parts.size() >= 2 && parts[1].find("roomMaster") != std::string::npos;
        if (!std::exchange(wsRoomMaster, isMaster) && isMaster) OwnSceneViews();
    } else if (type == "lpong") {
        if (auto sent = ReadNumber(value)) latencyMS = int(Time::Real() * 1000 - *sent);
    }
}

void VelaWebSocketManager::SetClients(const std::vector<std::string>& ids) {
    // Devices that left while the connection was down were not reported.
    for (const std::string& known : std::vector(connectedClients))
        if (std::ranges::find(ids, known) == ids.end()) RemoveClient(known);
    for (const std::string& id : ids) {
        if (id.empty() || std::ranges::find(connectedClients, id) != connectedClients.end()) continue;
        connectedClients.push_back(id);
        onClientConnectedEvent(id);
        if (wsRoomMaster) SendViewList();
    }
}

void VelaWebSocketManager::RemoveClient(const std::string& id) {
    if (std::erase(connectedClients, id) == 0) return;
    onClientDisconnectedEvent(id);
    RemoveViews([&id](const VelaNetworkTransformView& view) { return view.ownerID == id; });
    if (!wsRoomMaster) return;
    OwnSceneViews(id);
    SendViewList();
}

} // namespace lumora
