#include "streaming/transport/VelaPacket.h"

#include <arpa/inet.h>

namespace lumora {

std::string WriteSyncID(uint16_t id) { return {char(id & 0xFF), char(id >> 8)}; }

uint16_t ReadSyncID(std::string_view bytes) { return uint16_t(uint8_t(bytes[0]) | uint8_t(bytes[1]) << 8); }

std::string WriteSignal(VelaNetworkSignal signal) { return std::string(1, char(signal)); }

VelaNetworkSignal ReadSignal(std::string_view datagram) {
    return datagram.size() == 1 ? VelaNetworkSignal(datagram[0]) : VelaNetworkSignal::none;
}

std::string VelaPacket::Write(bool named) const {
    std::string datagram{char(dataType), char(sendType)};
    datagram += WriteSyncID(syncID);
    if (in_addr target{}; named && sendType == VelaSendType::TargetIP) {
        inet_pton(AF_INET, targetIP.c_str(), &target);
        datagram.append(reinterpret_cast<const char*>(&target), sizeof target);
    }
    return datagram += payload;
}

std::optional<VelaPacket> VelaPacket::Read(std::string_view datagram, bool named) {
    if (datagram.size() <= headerSize) return {};
    VelaPacket packet;
    packet.dataType = VelaPacketDataType(datagram[0]);
    packet.sendType = VelaSendType(datagram[1]);
    packet.syncID = ReadSyncID(datagram.substr(2));
    datagram.remove_prefix(headerSize);
    if (named && packet.sendType == VelaSendType::TargetIP) {
        if (datagram.size() < sizeof(in_addr)) return {};
        char text[INET_ADDRSTRLEN] = "";
        inet_ntop(AF_INET, datagram.data(), text, sizeof text);
        packet.targetIP = text;
        datagram.remove_prefix(sizeof(in_addr));
    }
    packet.payload = datagram;
    return packet;
}

} // namespace lumora
