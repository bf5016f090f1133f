#include "ui/widgets/OrderSynchronizer.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/scene/Object.h"
#include "foundation/ports/GuidedSession.h"

#include <set>

namespace lumora {

static const bool orderRepeatable = MethodTable::AddRepeatable<OrderSynchronizer>(
    "OrderChildrenByName", [](OrderSynchronizer& list, std::string_view names) { list.OrderChildrenByName(names); });

std::string OrderSynchronizer::Order() const {
    std::vector<std::string> names;
    for (Object* child : GetObject().Children()) names.push_back(child->Name());
    return Join(names, ",");
}

void OrderSynchronizer::Update() {
    std::string order = Order();
    if (std::exchange(currentOrder, order) != order)
        GuidedSession::Get().SendClick("OrderSynchronizer", GetObject(), Type().name, "OrderChildrenByName", order);
}

void OrderSynchronizer::OrderChildrenByName(std::string_view orderedNames) {
    std::vector<Object*> ordered;
    for (auto& name : Split(orderedNames, ",")) {
        Object* child = GetObject().Child(Trim(name));
        if (!child || !child->Active() || std::ranges::find(ordered, child) != ordered.end())
            return Log::Warning("[OrderSynchronizer] {} can't be ordered as {}", GetObject().ScenePath(), orderedNames);
        ordered.push_back(child);
    }
    for (size_t place = 0; place < ordered.size(); place++) ordered[place]->SetSiblingIndex(int(place));
    currentOrder = Order(); // the senders of this order need not be told about it
    onOrdered();
}

} // namespace lumora
