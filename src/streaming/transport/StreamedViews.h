#pragma once

#include "engine/scene/Component.h"
#include "streaming/transport/NetworkViews.h"
#include "streaming/transport/VelaNetworkManager.h"

#include <functional>
#include <map>

namespace lumora {

/// Things that the devices on the stream link share beside its streams: places of objects, calls to them, and functions
/// that one end may call at the other. The component is made when it is first needed.
class StreamedViews : public Component {
public:
    /// Null without a link.
    static StreamedViews* OfLink();
    explicit StreamedViews(VelaNetworkManager& manager);

    NetworkViews& Views() { return views; }
    bool IsServer() const { return manager.networkType == VelaNetworkType::Server; }

    /// Only functions in this list can be called by others.
    using Function = std::function<void(const std::vector<std::string>& variables)>;
    void AddFunction(std::string name, Function function) { functions[std::move(name)] = std::move(function); }
    /// `targetIP`: the only device that must call the function, with VelaSendType::TargetIP.
    void SendFunction(VelaSendType to, const std::string& name, const std::vector<std::string>& variables,
                      bool reliable = false, const std::string& targetIP = {});

    void Awake() override;
    void LateUpdate() override { views.Update(); }

private:
    void OnReceivedNetworkFunction(const std::string& json) const;

    VelaNetworkManager& manager;
    NetworkViews views;
    std::map<std::string, Function> functions;
};

} // namespace lumora
