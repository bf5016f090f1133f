#pragma once

#include "LUMO-Skin-Core/CustomVariable.h"
#include "engine/base/OrderedMap.h"
#include "foundation/values/Record.h"

#include <map>
#include <memory>
#include <string>

namespace lumora {

/// The tour's hotspot that an element shows.
struct ElementHotspot {
    /// All values that the tour has for the hotspot.
    Record dict;
    std::string nodeId;
    std::string type = "Normal";
    std::string id, skinid, title, description, target, url, customimage, lumo_question;
    float pan = 0, tilt = 0, distance = 0, distance3D = 0, fov = 5;
    int customimagewidth = 10, customimageheight = 10;
    bool use3D = false;
    /// The placeholders by their full names: "$(hs)".
    OrderedMap<std::string> placeholders;
    /// The variables by their names in lower case. They are kept after the node is left.
    using Variables = std::map<std::string, CustomVariable, std::less<>>;
    std::shared_ptr<Variables> variables = std::make_shared<Variables>();
};

} // namespace lumora
