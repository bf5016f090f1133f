#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"

#include <string>
#include <string_view>

namespace lumora {

/// Keeps the children of its object in the same order on all devices that repeat each other's clicks.
class OrderSynchronizer : public Component {
public:
    /// Takes the names of children with "," between them. Nothing moves when one of them is missing or appears twice.
    void OrderChildrenByName(std::string_view orderedNames);
    /// Raised when another device's order was applied: for lists that no layout arranges.
    Event<> onOrdered;

    void Update() override;

private:
    std::string Order() const;
    std::string currentOrder;
};

} // namespace lumora
