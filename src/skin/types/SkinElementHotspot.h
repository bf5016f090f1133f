#pragma once

#include "foundation/values/Record.h"
#include "skin/elements/SkinElementSubComponent.h"

#include <string>

namespace lumora {

/// The root of the elements that a skin shows for a hotspot of the tour.
class SkinElementHotspot : public SkinElementSubComponent {
public:
    /// Call this before InitElement: gives the element its `hotspot`, with placeholders and variables, and turns the
    /// hotspot's scripts into actions.
    void SetHotspotValues(const Record& data, const std::string& nodeId);
    void InitElement() override;

private:
    void TakeVariables(const Record& data, const std::string& nodeId);
    void AddScriptActions(const Record& data);
    /// A hotspot that leads to a node is active while that node is shown.
    void NodeChanged();

    std::string targetNode;
};

} // namespace lumora
