#include "services/Services.h"

#include "engine/scene/Object.h"
#include "services/diagnostics/DebugPanel.h"
#include "services/diagnostics/LoadTimeline.h"
#include "services/diagnostics/PerformanceProfiler.h"
#include "services/login/LoginManager.h"
#include "services/server/PrivacyManager.h"
#include "services/server/ServerStart.h"
#include "services/telemetry/GoogleAnalytics.h"
#include "services/telemetry/Loggly.h"
#include "services/telemetry/MatomoAnalytics.h"
#include "services/telemetry/RemoteLogSender.h"

namespace lumora {

void BuildServices() {
    PrivacyManager::Build();
    Object::Create("ServerStart").Add<ServerStart>();
    LoginManager::Build();
    Loggly::Build();
    MatomoAnalytics::Build();
    GoogleAnalytics::Build();
    RemoteLogSender::Build();
    DebugPanel::Build();
    PerformanceProfiler::Build();
    LoadTimeline::Build();
}

} // namespace lumora
