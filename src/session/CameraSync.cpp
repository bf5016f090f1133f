#include "session/CameraSync.h"

#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "foundation/ports/GuidedSession.h"
#include "ui/widgets/VRButton.h"
#include "ui/widgets/VRToggle.h"

namespace lumora {

/// Whether a click is shared. Clicks on buttons and switches that are not shared belong to this user alone: a watched
/// visitor must not lead by the guide's buttons, nor change other users' settings.
static bool IsShared(const Object& target, std::string_view component) {
    auto* button = component == "VRButton" ? target.Get<VRButton>() : nullptr;
    auto* toggle = component == "VRToggle" ? target.Get<VRToggle>() : nullptr;
    return (!button || button->sendToRemote) && (!toggle || toggle->sendToRemote);
}

void CameraSync::SendClick(std::string_view desc, std::string_view target, std::string_view component,
                           std::string_view method, std::string_view parameters) {
    if (LiveView::isAvailable) LiveView::Instance()->SendClick(desc, target, component, method, parameters);
}

void CameraSync::ReceiveClick(const LiveView::LiveClick& click) {
    // The parameters may contain text that a user has typed, so they are not logged.
    std::string what = fmt::format("{} {} {} {}", click.description, click.target, click.component, click.method);
    bool page = click.component == "WebView";
    World& world = World::Get();
    Object* target = page ? world.Find("WebViewHolder") : world.FindByPath(click.target);
    if (!target) return Log::Warning("[CameraSync ReceiveClick] Clicked object not found: {}", what);
    if (!IsShared(*target, click.component))
        return Log::Warning("[CameraSync ReceiveClick] Only its own user may click it: {}", what);
    // These report the positions of films and scroll areas every second.
    if (click.method != "ReceiveSync" && click.component != "ScrollWatcher")
        Log::Info("[CameraSync ReceiveClick] {}", what);
    Repeat(
        [&] { MethodTable::Call(*target, page ? "WebViewHolder" : click.component, click.method, click.parameters); });
}

void CameraSync::Repeat(const std::function<void()>& action) {
    // The clicks that another device's click causes here must not be sent back or to others.
    GuidedSession::Everywhere everywhere;
    bool before = std::exchange(receiving, true);
    Guarded("CameraSync.Repeat", action);
    receiving = before;
}

} // namespace lumora
