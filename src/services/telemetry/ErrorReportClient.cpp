#include "services/telemetry/ErrorReportClient.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"
#include "foundation/ports/AppInfo.h"
#include "services/server/ApiClient.h"
#include "services/server/ApiConfig.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

#include <nlohmann/json.hpp>

namespace lumora {

Routine ErrorReportClient::Submit(std::string level, std::string message, std::string stackTrace, std::string tourXml,
                                  std::string tourNode) {
    Json report{{"request_id", NewUuid()},
                {"device_serial", AppInfo::userDeviceSerial},
                {"app_name", ApiConfig::AppName()},
                {"device_type", ApiConfig::DeviceType()},
                {"app_version", AppInfo::appVersion},
                {"app_version_code", AppInfo::appVersionCode},
                {"device_model", AppInfo::userDeviceModel},
                {"device_platform", LowerAscii(ApiConfig::DeviceType())},
                {"level", level},
                {"message", message},
                {"stack_trace", stackTrace},
                {"tour_xml", WithoutSecrets(tourXml.empty() ? TourState::currentTourXml : tourXml)},
                {"tour_node", tourNode.empty() ? NodeState::currentNodeId : tourNode}};
    ApiResponse answer = co_await ApiClient::Post(ApiConfig::ErrorReportEndpoint(), WriteJson(report));
    if (!answer.success) Log::Info("[ErrorReportClient] Submit failed: {}", answer.error);
}

} // namespace lumora
