#include "session/CameraSync.h"

#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"
#include "foundation/ports/GuidedSession.h"
#include "ui/widgets/VRButton.h"
#include "ui/widgets/VRToggle.h"

namespace lumora {

/// Buttons and switches whose clicks are not shared are this user's own: a visitor who is watched must not lead by the
/// guide's buttons, nor change anybody's settings.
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
    // The parameters may be what somebody has typed: the log does not tell them.
    std::string what = fmt::format("{} {} {} {}", click.description, click.target, click.component, click.method);
    bool page = click.component == "WebView";
    World& world = World::Get();
    Object* target = page ? world.Find("WebViewHolder") : world.FindByPath(click.target);
    if (!target) return Log::Warning("[CameraSync ReceiveClick] Clicked object not found: {}", what);
    if (!IsShared(*target, click.component))
        return Log::Warning("[CameraSync ReceiveClick] Only its own user may click it: {}", what);
    // Where a film and a scroll area stand comes every second.
    if (click.method != "ReceiveSync" && click.component != "ScrollWatcher")
        Log::Info("[CameraSync ReceiveClick] {}", what);
    Repeat(
        [&] { MethodTable::Call(*target, page ? "WebViewHolder" : click.component, click.method, click.parameters); });
}

void CameraSync::Repeat(const std::function<void()>& action) {
    // What another device's click does here must not go back to it, nor on to others.
    GuidedSession::Everywhere everywhere;
    bool before = std::exchange(receiving, true);
    Guarded("CameraSync.Repeat", action);
    receiving = before;
}

} // namespace lumora
