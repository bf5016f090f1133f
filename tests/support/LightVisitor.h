#pragma once

#include "engine/base/Random.h"
#include "engine/peers/NetworkManager.h"
#include "session/joining/CustomAuthenticator.h"
#include "session/joining/ProjectCode.h"

#include <map>
#include <set>

namespace lumora {

/// A visitor of a guided session without its own world. It joins, sends what the test wants, and keeps what it
/// receives.
class LightVisitor {
public:
    using Request = CustomAuthenticator::AuthRequestMessage;
    using Packet = NetworkManager::Packet;

    LightVisitor(int port, Request request) : request(std::move(request)) { link.Connect("127.0.0.1", port); }

    /// Reads what has arrived. Call it in each frame.
    void Step() {
        while (auto event = link.Next()) {
            if (event->kind == PeerLink::Event::Kind::Connected)
                proves || asks ? Send(CustomAuthenticator::StationQuestion{question}) : Send(request);
            if (event->kind == PeerLink::Event::Kind::Lost) lost = true;
            if (event->kind == PeerLink::Event::Kind::Packet) Take(event->packet);
        }
        link.Flush();
    }

    template <class T> void Send(const T& record) {
        ByteWriter writer = Begin(Packet::Record);
        writer.U32(TextHash(detail::ClassName<T>()));
        writer.Write(record);
        link.Send(1, writer.Bytes());
    }
    /// An argument of a message that refers to another user or object of the session.
    struct Named {
        uint32_t id;
    };
    template <class... Args> void Command(uint32_t component, std::string_view name, const Args&... args) {
        ByteWriter writer = Begin(Packet::Command);
        writer.Unsigned(component);
        writer.U32(TextHash(name));
        (Put(writer, args), ...);
        link.Send(1, writer.Bytes());
    }
    /// Turns the head, the laser and its end to the same direction. Older versions don't tell the angle of their view.
    void Turn(float degrees, std::optional<int> viewAngle = {}) {
        ByteWriter writer = Begin(Packet::Poses);
        glm::quat turn = Euler(0, degrees, 0);
        for (int part = 0; part < 3; part++) {
            for (int i = 0; i < 3; i++) writer.Signed(i * 1000);
            for (int i = 0; i < 4; i++) writer.U16(uint16_t(int16_t(turn[i] * 32767)));
        }
        if (viewAngle) {
            for (int part : {0, *viewAngle, 0}) writer.Signed(part * 1000);
            for (int part : {0, 0, 0, 32767}) writer.U16(uint16_t(part));
        }
        link.Send(1, writer.Bytes(), Delivery::Newest);
    }
    /// The last message of this type; empty if there is none.
    template <class T> std::optional<T> Last() const {
        auto all = All<T>();
        return all.empty() ? std::nullopt : std::optional(std::move(all.back()));
    }
    template <class T> std::vector<T> All() const {
        std::vector<T> all;
        if (auto found = records.find(TextHash(detail::ClassName<T>())); found != records.end())
            for (auto& record : found->second) all.push_back(ByteReader(record).Read<T>());
        return all;
    }
    template <class T> void Forget() { records.erase(TextHash(detail::ClassName<T>())); }

    PeerLink link;
    Request request;
    /// Set one of these before the first step: it asks whether the station knows the project code, or also shows that
    /// it knows the code itself.
    bool asks = false, proves = false;
    static constexpr const char* question = "12";
    /// The id of the visitor's own user, as soon as it exists.
    uint32_t id = 0;
    bool lost = false;
    /// The ids of the objects that have changed.
    std::set<uint32_t> changes;

private:
    static void Put(ByteWriter& writer, const Named& other) { writer.U32(other.id); }
    template <class T> static void Put(ByteWriter& writer, const T& value) { writer.Write(value); }
    static ByteWriter Begin(Packet kind) {
        ByteWriter writer;
        writer.Write(kind);
        return writer;
    }
    void Take(std::string_view packet) {
        ByteReader reader(packet);
        auto kind = Packet(reader.Signed());
        if (kind == Packet::Record) {
            uint32_t key = reader.U32();
            records[key].emplace_back(reader.Raw(reader.Left()));
            if (key != TextHash(detail::ClassName<CustomAuthenticator::StationAnswer>())) return;
            auto number = Last<CustomAuthenticator::StationAnswer>()->number;
            if (proves) request.authProjectCode = ProjectCode::Prove(ProjectCode::Purpose::Visitor, number);
            Send(request);
        } else if (kind == Packet::Arrival) {
            auto arrived = uint32_t(reader.Unsigned());
            reader.U8();
            if (reader.Read<bool>()) id = arrived;
        } else if (kind == Packet::Changes) {
            changes.insert(uint32_t(reader.Unsigned()));
        }
    }
    std::map<uint32_t, std::vector<std::string>> records;
};

} // namespace lumora
