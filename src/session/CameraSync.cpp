#include "session/CameraSync.h"

#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"

namespace lumora {

void CameraSync::SendClick(std::string_view desc, std::string_view target, std::string_view component,
                           std::string_view method, std::string_view parameters) {
    // What another device's click does here must not go back to it, nor on to others.
    if (LiveView::isAvailable && !receiving)
        LiveView::Instance()->SendClick(desc, target, component, method, parameters);
}

void CameraSync::ReceiveClick(const LiveView::LiveClick& click) {
    // The parameters may be what somebody has typed: the log does not tell them.
    std::string what = fmt::format("{} {} {} {}", click.description, click.target, click.component, click.method);
    bool page = click.component == "WebView";
    World& world = World::Get();
    Object* target = page ? world.Find("WebViewHolder") : world.FindByPath(click.target);
    if (!target) return Log::Warning("[CameraSync ReceiveClick] Clicked object not found: {}", what);
    Log::Info("[CameraSync ReceiveClick] {}", what);
    Repeat(
        [&] { MethodTable::Call(*target, page ? "WebViewHolder" : click.component, click.method, click.parameters); });
}

void CameraSync::Repeat(const std::function<void()>& action) {
    bool before = std::exchange(receiving, true);
    Guarded("CameraSync.Repeat", action);
    receiving = before;
}

} // namespace lumora
