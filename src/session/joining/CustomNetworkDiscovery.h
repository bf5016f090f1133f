#pragma once

#include "engine/base/ByteReader.h"
#include "engine/base/Event.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"

#include <string>

namespace lumora {

/// A device that looks for a station, and what it shows.
struct DiscoveryRequest {
    std::string projectCode, id;
    int version = 0;
    bool reserved = false;
    std::string file, node, preview, userName;
    /// Where its live view can be asked for; 0: nowhere.
    int velaServerPort = 0;

    static constexpr bool mayBeMissing = true;
    static auto Fields(auto& of) {
        return std::tie(of.projectCode, of.id, of.version, of.reserved, of.file, of.node, of.preview, of.userName,
                        of.velaServerPort);
    }
};

/// By which a station knows this device: its serial number. Without consent to that, a number of this run alone.
std::string IdOfVisitor();
/// What others call this device's user: as they have chosen, else after the device.
std::string NameOfVisitor();

/// From where a datagram came.
struct EndPoint {
    std::string address;
    int port = 0;
};

/// A station's answer.
struct DiscoveryResponse {
    /// Empty, or why this device can't join.
    std::string error;
    /// Where its session is: "kcp://192.168.1.20:7777".
    std::string uri, projectCode;
    int version = 0;
    int64_t serverId = 0;
    /// The receiver's own clock.
    float receiveTime = 0;
    /// As they stood in the request.
    int velaServerPort = 0;
    std::string userName, deviceSerial;

    static constexpr bool mayBeMissing = true;
    static auto Fields(auto& of) {
        return std::tie(of.error, of.uri, of.projectCode, of.version, of.serverId, of.receiveTime, of.velaServerPort,
                        of.userName, of.deviceSerial);
    }
    EndPoint endPoint;
};

/// Stations and players find each other in the local network: players ask everybody, and stations answer. Players go on
/// asking while they take part in a session, which tells the station that they are there and what they show.
class CustomNetworkDiscovery : public Component, public Singleton<CustomNetworkDiscovery> {
public:
    /// On a player that takes part in no session: a station has answered, of whatever project.
    static inline Event<const DiscoveryResponse&> OnRemoteFound;
    /// The same in a session, too, where there are more stations than the one that leads it.
    static inline Event<const DiscoveryResponse&> OnStationAnswered;
    /// On a station: a player of its project has asked. Anybody in the network can send such a request.
    static inline Event<const DiscoveryRequest&, const DiscoveryResponse&, const EndPoint&> OnHeadsetFound;

    /// As a station: false, with the reason, when the port is taken.
    bool AdvertiseServerGuarded(std::string* error = nullptr);
    /// As a player.
    void StartDiscovery();
    void StopDiscovery();
    /// One look more than those that come by themselves.
    void BroadcastDiscoveryRequest();
    bool Searches() const { return searches; }
    /// When it last asked everybody, in seconds of Time::Real.
    double LastRequest() const { return lastRequest; }

    void Awake() override;
    void Update() override;
    void OnDestroy() override { StopDiscovery(); }
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override;

private:
    static DiscoveryRequest GetRequest();
    DiscoveryResponse ProcessRequest(const DiscoveryRequest& request, const EndPoint& from) const;
    void ProcessResponse(DiscoveryResponse response, const EndPoint& from) const;
    void Read(const UdpSocket::Datagram& datagram);
    void Resume();

    UdpSocket socket;
    int port = 0;
    int64_t serverId = 0;
    bool advertises = false, searches = false;
    double lastRequest = 0;
};

} // namespace lumora
