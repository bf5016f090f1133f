#include "streaming/transport/StreamedViews.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/scene/Object.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/transport/VelaNetworkTransformView.h"

#include <nlohmann/json.hpp>

namespace lumora {

StreamedViews* StreamedViews::OfLink() {
    auto* manager = VelaNetworkManager::Instance();
    if (!manager) return nullptr;
    auto* views = manager->Get<StreamedViews>();
    return views ? views : &manager->GetObject().Add<StreamedViews>(*manager);
}

StreamedViews::StreamedViews(VelaNetworkManager& manager)
    : manager(manager), views({}, 60, [&manager](const std::string& packet) {
          manager.SendToOthers(packet, VelaPacketDataType::networkTransform);
      }) {}

void StreamedViews::Awake() {
    manager.onReceivedNetworkTransform.Add(*this, [this](auto& packet, auto&) { views.Receive(packet); });
    manager.onReceivedStringDataEvent.Add(*this, [this](auto& text, auto&) { views.Call(text); });
    manager.onReceivedNetworkFunction.Add(*this, [this](auto& json, auto&) { OnReceivedNetworkFunction(json); });
    manager.onFoundServerEvent.Add(*this, [this](auto&) {
        for (auto& [id, view] : views.All())
            if (view) view->ResetNetworkObjectSyncTimestamp();
    });
}

void StreamedViews::SendFunction(VelaSendType to, const std::string& name, const std::vector<std::string>& variables,
                                 bool reliable, const std::string& targetIP) {
    std::string json = WriteJson(Json{{"FunctionName", name}, {"Variables", variables}});
    manager.Send({VelaPacketDataType::networkFunction, to, 0, targetIP, std::move(json)}, reliable);
}

void StreamedViews::OnReceivedNetworkFunction(const std::string& text) const {
    auto json = ParseJson(text);
    std::string name;
    if (!json || !json->is_object() || !Fill(*json, "FunctionName", name)) return;
    auto function = functions.find(name);
    if (function == functions.end())
        return VelaLogging::Warning("Another device may not call " + name, "StreamedViews");
    std::vector<std::string> variables;
    if (const Json* given = FindMember(*json, "Variables"); given && given->is_array())
        for (auto& variable : *given) variables.push_back(variable.is_string() ? variable.get<std::string>() : "");
    Guarded("StreamedViews." + name, [&] { function->second(variables); });
}

} // namespace lumora
