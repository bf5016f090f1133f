#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// The type of data in a datagram of the stream link. The numbers are part of the protocol.
enum class VelaPacketDataType : uint8_t { rawByte = 0, stringData = 1, networkTransform = 2, networkFunction = 11 };

/// The receivers of a packet. The numbers are part of the protocol. `All` includes the sender.
enum class VelaSendType : uint8_t { All = 0, Server = 1, Others = 2, TargetIP = 3 };

/// The single byte of the shortest datagrams.
enum class VelaNetworkSignal : uint8_t { none = 0, handshake = 93, close = 94, serverDown = 95 };

std::string WriteSignal(VelaNetworkSignal signal);
/// `none` for every other datagram.
VelaNetworkSignal ReadSignal(std::string_view datagram);

/// A datagram with data, separated into its parts. On the way from a client to the server, a datagram for a single
/// device has that device's address in four more bytes.
struct VelaPacket {
    static constexpr size_t headerSize = 4;

    VelaPacketDataType dataType = VelaPacketDataType::rawByte;
    VelaSendType sendType = VelaSendType::All;
    /// 0: the datagram is not acknowledged.
    uint16_t syncID = 0;
    std::string targetIP;
    std::string payload;

    /// `named`: with the target's address, as a client writes it for its server. A packet that was read is written
    /// unchanged.
    std::string Write(bool named = false) const;
    /// Empty when the datagram is too short to contain data.
    static std::optional<VelaPacket> Read(std::string_view datagram, bool named = false);
};

/// The two bytes that acknowledge a datagram, or that stand in its header.
std::string WriteSyncID(uint16_t id);
uint16_t ReadSyncID(std::string_view bytes);

} // namespace lumora
