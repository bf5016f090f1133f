#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <pugixml.hpp>

namespace lumora {

class SkinElement;

/// Turns the skin's file into elements, in two passes: all of a tree are made, then all are set up.
class SkinCreator {
public:
    /// Makes an `<element>` and those in it; a cloner makes its own. Null for one that is passed over.
    static SkinElement* ProcessElement(const pugi::xml_node& node, Object& parent, SkinElement* parentElement);
    /// Sets them up, parents first, and lays them out, children first.
    static void InitElementTree(SkinElement& element);

    /// Says something of the skin that its author should mend. The same words count once in a tour.
    static void ReportMistake(const std::string& text);

    static inline Event<SkinElement&, const std::string& /*node*/> onHotspotBuilt;
};

} // namespace lumora
