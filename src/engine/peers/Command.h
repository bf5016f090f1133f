#pragma once

#include "engine/base/ByteReader.h"
#include "engine/base/Ref.h"

#include <functional>
#include <string_view>
#include <tuple>

namespace lumora {

class NetworkComponent;

/// The devices that may send a command to the server.
enum class From {
    Owner,  ///< the device to which the component belongs
    Anyone, ///< every device that has joined: the handler looks at who it is
};

/// A request that devices send to the server about a networked component.
class RemoteCommand {
public:
    RemoteCommand(NetworkComponent* owner, std::string_view name, From from);
    RemoteCommand(const RemoteCommand&) = delete;
    /// The word by which devices with other versions know it.
    std::string_view Name() const { return name; }

protected:
    ~RemoteCommand() = default;
    bool RunsHere() const;
    /// Runs the handler directly, as a command from the server's own user.
    void RunAsHost(const std::function<void()>& call) const;
    void Send(std::string_view arguments) const;
    NetworkComponent* Find(uint32_t id) const;
    static uint32_t IdOf(const NetworkComponent* component);

private:
    friend class NetworkComponent;
    friend class NetworkManager;
    /// False when the arguments are not what a sender would write.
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
    /// Sets what the server does. NetworkComponent::Sender() tells who asked.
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
        // In braces, so that the arguments are read from left to right.
        std::tuple<Args...> values{Get<Args>(arguments)...};
        if (!arguments.AtEnd()) return false;
        std::apply(action, values);
        return true;
    }
    std::function<void(Args...)> action = [](Args...) {};
};

} // namespace lumora
