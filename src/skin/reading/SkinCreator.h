#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <set>

namespace lumora {

class SkinCanvasHolder;
class SkinElement;

/// Turns the skin's file into elements, in two passes: first all elements of a tree are made, then all are set up.
class SkinCreator {
public:
    /// Makes an `<element>` and those in it, at once. Null when it is left out.
    static SkinElement* ProcessElement(const pugi::xml_node& node, Object& parent, SkinElement* parentElement);
    /// Sets them up, parents first, and lays them out, children first.
    static void InitElementTree(SkinElement& element);

    /// Call this when the root is set up: places the canvas. A canvas without a root is removed.
    static void FinishCanvas(SkinCanvasHolder& holder, SkinElement* root);
    /// A name for a new object in this parent. Other devices find the object by its path, so the name has no "/" and is
    /// unique.
    static std::string ObjectName(std::string_view id, const Object& parent);

    static void AddHotspotTemplate(const pugi::xml_node& node);
    /// A root element or a hotspot whose id says so is not built.
    static bool IsOnlyForBrowsers(std::string_view id);

    /// Reports a mistake in the skin to its author. The same text is reported once in a tour.
    static void ReportMistake(const std::string& text);
    /// Also names the element, or the variable, to which this part of the skin's file belongs.
    static void ReportMistake(pugi::xml_node part, std::string_view text);

    static inline Event<SkinElement&, const std::string& /*node*/> onHotspotBuilt;

private:
    friend class SkinGlobals;
    static inline std::set<std::string> mistakesTold;
};

} // namespace lumora
