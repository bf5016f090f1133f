#pragma once

#include "engine/base/ByteReader.h"
#include "engine/base/Event.h"
#include "engine/net/UdpSocket.h"
#include "engine/scene/Component.h"

#include <string>

namespace lumora {

/// A request from a device that looks for a station, with the tour that it shows.
struct DiscoveryRequest {
    std::string projectCode, id;
    int version = 0;
    bool reserved = false;
    std::string file, node, preview, userName;
    /// The port of the device's live view; 0: none.
    int velaServerPort = 0;

    static constexpr bool mayBeMissing = true;
    static auto Fields(auto& of) {
        return std::tie(of.projectCode, of.id, of.version, of.reserved, of.file, of.node, of.preview, of.userName,
                        of.velaServerPort);
    }
};

/// The id by which a station knows this device: its serial number or, without consent to that, a random number for this
/// run.
std::string IdOfVisitor();
/// The name of this device's user for others: the chosen one, else a name made from the device's.
std::string NameOfVisitor();

/// The sender of a datagram.
struct EndPoint {
    std::string address;
    int port = 0;
};

/// A station's answer.
struct DiscoveryResponse {
    /// Empty, or the reason why this device can't join.
    std::string error;
    /// The address of the session: "kcp://192.168.1.20:7777".
    std::string uri, projectCode;
    int version = 0;
    int64_t serverId = 0;
    /// The time of arrival, by the receiver's clock.
    float receiveTime = 0;
    /// Repeated from the request.
    int velaServerPort = 0;
    std::string userName, deviceSerial;

    static constexpr bool mayBeMissing = true;
    static auto Fields(auto& of) {
        return std::tie(of.error, of.uri, of.projectCode, of.version, of.serverId, of.receiveTime, of.velaServerPort,
                        of.userName, of.deviceSerial);
    }
    EndPoint endPoint;
};

/// Lets stations and players find each other in the local network: players ask everybody, and stations answer. Players
/// go on asking while they take part in a session: so the station knows that they are there and what they show.
class CustomNetworkDiscovery : public Component, public Singleton<CustomNetworkDiscovery> {
public:
    /// Raised on a player without a session when any station has answered, whatever its project.
    static inline Event<const DiscoveryResponse&> OnRemoteFound;
    /// Raised for all stations that answer, also during a session.
    static inline Event<const DiscoveryResponse&> OnStationAnswered;
    /// Raised on a station when a player of its project has asked. Any device in the network can send such a request.
    static inline Event<const DiscoveryRequest&, const DiscoveryResponse&, const EndPoint&> OnHeadsetFound;

    /// Starts answering as a station. False, with the reason, when the port is taken.
    bool AdvertiseServerGuarded(std::string* error = nullptr);
    /// Starts asking as a player.
    void StartDiscovery();
    void StopDiscovery();
    /// Asks once more, in addition to the regular requests.
    void BroadcastDiscoveryRequest();
    bool Searches() const { return searches; }
    /// When this device last asked, in seconds of Time::Real.
    double LastRequest() const { return lastRequest; }

    void Awake() override;
    void Update() override;
    void OnDestroy() override { StopDiscovery(); }
    void OnPause(bool paused) override;
    void OnFocus(bool focused) override;

private:
    DiscoveryRequest GetRequest() const;
    bool Ask(const std::string& address);
    DiscoveryResponse ProcessRequest(const DiscoveryRequest& request, const EndPoint& from) const;
    void ProcessResponse(DiscoveryResponse response, const EndPoint& from);
    void Read(const UdpSocket::Datagram& datagram);
    void Resume();

    UdpSocket socket;
    int port = 0;
    int64_t serverId = 0;
    /// Stations answer this number of the current search, when the project code is not public.
    std::string question;
    bool advertises = false, searches = false;
    double lastRequest = 0;
};

} // namespace lumora
