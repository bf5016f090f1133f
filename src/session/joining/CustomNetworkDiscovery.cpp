/*
 * Lets players and stations find each other by UDP, with one component for both parts.
 * AdvertiseServerGuarded makes it a station and StartDiscovery a player; each first ends what ran
 * before, and Awake must have set the port by then. Update sends a player's request when the
 * interval has passed, then hands waiting datagrams to Read, which takes them as requests on a
 * station and as responses on a player. With a project code that is not public, a request carries
 * the search's random number and a hash, and the station's answer must hold a hash over the same
 * number. Results leave through the static events.
 */
#include "session/joining/CustomNetworkDiscovery.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalAddress.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Consent.h"
#include "foundation/preferences/UserName.h"
#include "foundation/storage/NetworkTools.h"
#include "session/TourPlaces.h"
#include "session/joining/CustomNetworkManager.h"
#include "session/joining/ProjectCode.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <random>

namespace lumora {

namespace {

/// Every datagram begins with this number: others on this port are ignored.
constexpr uint64_t handshake = 0x4C554D4F52413138;
/// The most datagrams that are read in a frame, so that a flood can't stall it.
constexpr int mostDatagramsInFrame = 20;

// The number goes first because Read checks it before it reads anything else of the message.
template <class T> std::string Datagram(const T& message) {
    ByteWriter writer;
    writer.U64(handshake);
    writer.Write(message);
    return writer.Take();
}

} // namespace

// Consent is looked up at each call, so the id changes when consent does. The random one is made
// once and stays the same until the program ends.
std::string IdOfVisitor() {
    static const std::string nameless = NewUuid();
    return Consent::ToData() ? AppInfo::userDeviceSerial : nameless;
}

std::string NameOfVisitor() {
    std::string name = Consent::ToData() ? GetUserName() : "";
    if (!name.empty()) return name;
    std::string id = IdOfVisitor();
    // Takes the last five characters: "AB12CD34" gives "Headset-2CD34". A shorter id is used
    // whole; without the minimum, the unsigned subtraction would wrap around and substr would
    // throw.
    return "Headset-" + id.substr(id.size() - std::min<size_t>(id.size(), 5));
}

void CustomNetworkDiscovery::Awake() {
    if (!Claim(*this)) return;
    port = NetworkTools::GetPortPref(preferences.discoveryPort);
    std::random_device random;
    // Two draws of 32 bits fill the upper and the lower half. The first must be widened before the
    // shift, since 32 bits can't be shifted by 32.
    serverId = int64_t(uint64_t(random()) << 32 | random());
}

bool CustomNetworkDiscovery::AdvertiseServerGuarded(std::string* error) {
    StopDiscovery();
    // When the port can't be opened, the flag stays false, and Update leaves the socket alone.
    return advertises = socket.Open(port, error);
}

void CustomNetworkDiscovery::StartDiscovery() {
    StopDiscovery();
    // A player names no port here, unlike a station: answers go to whatever port the request came
    // from.
    searches = socket.Open();
    question = ProjectCode::NewNumber();
    // Set back by one interval so that the next Update asks at once: with an interval of 3 at
    // second 100, this is 97.
    lastRequest = Time::Real() - Customization::Get().appSessionSettings.searchInterval;
}

void CustomNetworkDiscovery::StopDiscovery() {
    advertises = searches = false;
    socket.Close();
}

void CustomNetworkDiscovery::OnPause(bool paused) {
    if (!paused) Resume();
}

void CustomNetworkDiscovery::OnFocus(bool focused) {
    if (focused) Resume();
}

/// The system may have closed the socket while the program was paused.
void CustomNetworkDiscovery::Resume() {
    // Only a player's search is restarted. It gets a new number, so hashes that answer the
    // previous one no longer fit.
    if (!searches || LumoraConfig::Get().viewerMode != ViewerMode::Player) return;
    StartDiscovery();
    Log::Info("Restarted client discovery after resume (Player mode).");
}

void CustomNetworkDiscovery::Update() {
    if (searches && Time::Real() - lastRequest >= Customization::Get().appSessionSettings.searchInterval)
        BroadcastDiscoveryRequest();
    // The flags are tested before each datagram, since a listener that Read calls may stop the
    // discovery meanwhile.
    for (int i = 0; (searches || advertises) && i < mostDatagramsInFrame; i++) {
        auto datagram = socket.Receive(0);
        if (!datagram) return;
        Read(*datagram);
    }
}

void CustomNetworkDiscovery::BroadcastDiscoveryRequest() {
    if (!searches) return;
    // Noted before sending, so a failed attempt also waits a whole interval. A request out of turn
    // postpones the next regular one.
    lastRequest = Time::Real();
    const std::string& chosen = Customization::Get().appSessionSettings.broadcastAddress;
    if (!chosen.empty()) return void(Ask(chosen));
    // The station may be in another network than the one that leads out, such as that of the class's own router.
    SendToEverybody([this](auto& address) { return Ask(address); });
}

bool CustomNetworkDiscovery::Ask(const std::string& address) {
    DiscoveryRequest request = GetRequest();
    if (!ProjectCode::IsPublic()) {
        // Made anew for each target, because this device may have a different address towards each
        // network. The station checks the hash with the address that it sees as the sender's.
        std::string proof = ProjectCode::Prove(ProjectCode::Purpose::Search, question + AddressTowards(address));
        request.projectCode = question + proof;
    }
    return socket.Send(Datagram(request), address, port);
}

/// The whole network can read this: without consent, it contains only what joining and the live view need.
DiscoveryRequest CustomNetworkDiscovery::GetRequest() const {
    DiscoveryRequest request{.projectCode = Customization::Get().appSettings.projectCode,
                             .id = IdOfVisitor(),
                             .version = AppInfo::appVersionCode,
                             .userName = NameOfVisitor()};
    request.velaServerPort = AppInfo::streamServerPort;
    if (!Consent::ToData()) return request;
    request.file = SharedTourAddress(TourState::currentTourXml);
    request.node = NodeState::currentTourNode;
    request.preview = SharedAddress(NodeState::currentPreviewUrl);
    return request;
}

void CustomNetworkDiscovery::Read(const UdpSocket::Datagram& datagram) {
    ByteReader reader(datagram.data);
    if (reader.U64() != handshake) return;
    EndPoint from{datagram.address, datagram.port};
    if (advertises) {
        // An answer is sent only if the message ends exactly where the datagram does; one with
        // bytes left over is dropped.
        auto request = reader.Read<DiscoveryRequest>();
        if (reader.AtEnd()) socket.Send(Datagram(ProcessRequest(request, from)), from.address, from.port);
    } else {
        auto response = reader.Read<DiscoveryResponse>();
        if (reader.AtEnd()) ProcessResponse(std::move(response), from);
    }
}

// On a station.

/// Both hashes hold the sender's address: who has only listened can repeat neither.
DiscoveryResponse CustomNetworkDiscovery::ProcessRequest(const DiscoveryRequest& request, const EndPoint& from) const {
    using enum ProjectCode::Purpose;
    const std::string& code = Customization::Get().appSettings.projectCode;
    auto* manager = CustomNetworkManager::Instance();
    DiscoveryResponse response{
        .uri = fmt::format("kcp://{}:{}", LumoraConfig::localIP, manager ? manager->Port() : 0),
        .projectCode = ProjectCode::Told(),
        .version = AppInfo::appVersionCode,
        .serverId = serverId,
        .velaServerPort = request.velaServerPort,
        .userName = request.userName,
        .deviceSerial = request.id,
    };
    // Undoes what Ask put together: the first 32 characters are the number, the rest is the hash.
    // A shorter text leaves an empty rest, and the substr below stays in range.
    std::string asked = request.projectCode.substr(0, ProjectCode::numberLength);
    if (request.projectCode == code) {
        response.projectCode = code;
    } else if (ProjectCode::IsKnownTo(request.projectCode.substr(asked.size()), Search, asked + from.address)) {
        response.projectCode = ProjectCode::Prove(Found, asked + AddressTowards(from.address));
    } else {
        response.error = "Project code not matching";
        return response;
    }
    OnHeadsetFound(request, response, from);
    return response;
}

// On a player.

void CustomNetworkDiscovery::ProcessResponse(DiscoveryResponse response, const EndPoint& from) {
    const std::string& code = Customization::Get().appSettings.projectCode;
    // A station of an older version only understands the code itself, and tells its own to whoever asks.
    if (response.projectCode == code && !response.error.empty() && !ProjectCode::IsPublic())
        return void(socket.Send(Datagram(GetRequest()), from.address, from.port));
    // Once the hash is confirmed, listeners see the plain code and can compare it with their own.
    // Otherwise they get what the station sent.
    if (ProjectCode::IsKnownTo(response.projectCode, ProjectCode::Purpose::Found, question + from.address))
        response.projectCode = code;
    response.endPoint = from;
    OnStationAnswered(response);
    auto* manager = CustomNetworkManager::Instance();
    if (!manager || manager->NetworkActive()) return;
    // A station may know only an address of its own that others can't reach.
    size_t colon = response.uri.rfind(':');
    // Without a colon, npos + 1 wraps to 0, so this is still a valid call; the next line then
    // gives up.
    auto sessionPort = ReadInteger(std::string_view(response.uri).substr(colon + 1));
    if (colon == response.uri.npos || !sessionPort) return;
    // Keeps only the port from the station's uri, such as 7777, and takes the host from the
    // datagram's sender.
    response.uri = fmt::format("kcp://{}:{}", from.address, *sessionPort);
    OnRemoteFound(response);
}

} // namespace lumora
