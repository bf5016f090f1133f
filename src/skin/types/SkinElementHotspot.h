#pragma once

#include "foundation/values/Record.h"
#include "skin/elements/SkinElementSubComponent.h"

#include <string>

namespace lumora {

/// The root of what a skin shows for one hotspot of the tour.
class SkinElementHotspot : public SkinElementSubComponent {
public:
    /// Before InitElement: gives the element its `hotspot`, with placeholders and variables, and makes actions of the
    /// hotspot's scripts.
    void SetHotspotValues(const Record& data, const std::string& nodeId);
    /// For an area, which has no template: a click opens what it leads to.
    void AddLinkAction();
    void InitElement() override;

private:
    void TakeVariables(const Record& data, const std::string& nodeId);
    void AddScriptActions(const Record& data);
    /// One that leads to a node is active while that node is shown.
    void NodeChanged();

    std::string targetNode;
};

} // namespace lumora
