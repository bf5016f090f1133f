#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// What a datagram of the stream link carries; the numbers travel.
enum class VelaPacketDataType : uint8_t { rawByte = 0, stringData = 1, networkTransform = 2, networkFunction = 11 };

/// Who is to get it; the numbers travel. `All` means the sender too.
enum class VelaSendType : uint8_t { All = 0, Server = 1, Others = 2, TargetIP = 3 };

/// The single byte of the shortest datagrams.
enum class VelaNetworkSignal : uint8_t { none = 0, handshake = 93, close = 94, serverDown = 95 };

std::string WriteSignal(VelaNetworkSignal signal);
/// `none` for every other datagram.
VelaNetworkSignal ReadSignal(std::string_view datagram);

/// A datagram with data, taken apart. From a client to the server a targeted one names its target in four bytes more.
struct VelaPacket {
    static constexpr size_t headerSize = 4;

    VelaPacketDataType dataType = VelaPacketDataType::rawByte;
    VelaSendType sendType = VelaSendType::All;
    /// 0: nobody acknowledges it.
    uint16_t syncID = 0;
    std::string targetIP;
    std::string payload;

    /// `named`: with the target's address, as a client writes it for its server. What was read is written as it came.
    std::string Write(bool named = false) const;
    /// None for what is too short to carry data.
    static std::optional<VelaPacket> Read(std::string_view datagram, bool named = false);
};

/// The two bytes that acknowledge a datagram, or that stand in its header.
std::string WriteSyncID(uint16_t id);
uint16_t ReadSyncID(std::string_view bytes);

} // namespace lumora
