#pragma once

#include "engine/base/ByteReader.h"
#include "engine/base/Ref.h"

#include <functional>
#include <string_view>
#include <tuple>

namespace lumora {

class NetworkComponent;

/// Whose command the server carries out.
enum class From {
    Owner,  ///< only that of the device to which the component belongs
    Anyone, ///< that of everybody who has joined: the handler looks at who it is
};

/// What devices ask the server to do with a networked component.
class RemoteCommand {
public:
    RemoteCommand(NetworkComponent* owner, std::string_view name, From from);
    RemoteCommand(const RemoteCommand&) = delete;

protected:
    ~RemoteCommand() = default;
    bool RunsHere() const;
    /// Its handler, for the station's own user.
    void RunAsHost(const std::function<void()>& call) const;
    void Send(std::string_view arguments) const;
    NetworkComponent* Find(uint32_t id) const;
    static uint32_t IdOf(const NetworkComponent* component);

private:
    friend class NetworkComponent;
    friend class NetworkManager;
    /// False when the arguments are none of a sender's.
    virtual bool Run(ByteReader& arguments) = 0;

    NetworkComponent* const owner;
    const std::string_view name;
    const uint32_t hash;
    const From from;
};

/// `Command<bool> CmdFollowMe{this, "CmdFollowMe"};` is called like a method. On the server's own device it runs inside
/// the call. Other networked components are handed over as pointers.
template <class... Args> class Command : public RemoteCommand {
public:
    explicit Command(NetworkComponent* owner, std::string_view name, From from = From::Owner)
        : RemoteCommand(owner, name, from) {}

    void operator()(Args... args) const {
        if (RunsHere()) return RunAsHost([&] { action(args...); });
        ByteWriter writer;
        (Put(writer, args), ...);
        Send(writer.Bytes());
    }
    /// What the server does. NetworkComponent::Sender() tells who asked.
    void Does(std::function<void(Args...)> what) { action = std::move(what); }

private:
    template <class T> static void Put(ByteWriter& writer, const T& value) {
        if constexpr (std::is_pointer_v<T>)
            writer.U32(IdOf(value));
        else
            writer.Write(value);
    }
    template <class T> T Get(ByteReader& reader) const {
        if constexpr (std::is_pointer_v<T>)
            return dynamic_cast<T>(Find(reader.U32()));
        else
            return reader.Read<T>();
    }
    bool Run(ByteReader& arguments) override {
        std::tuple<Args...> values{Get<Args>(arguments)...}; // in braces, so from left to right
        if (!arguments.AtEnd()) return false;
        std::apply(action, values);
        return true;
    }
    std::function<void(Args...)> action = [](Args...) {};
};

} // namespace lumora
