#include "session/CameraSync.h"

#include "engine/scene/MethodTable.h"
#include "engine/scene/World.h"

namespace lumora {

void CameraSync::SendClick(std::string_view desc, std::string_view target, std::string_view component,
                           std::string_view method, std::string_view parameters, bool) {
    if (LiveView::isAvailable) LiveView::Instance()->SendClick(desc, target, component, method, parameters);
}

void CameraSync::ReceiveClick(const LiveView::LiveClick& click) {
    if (Object* target = World::Get().FindByPath(click.target))
        MethodTable::Call(*target, click.component, click.method, click.parameters);
}

} // namespace lumora
