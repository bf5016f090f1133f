#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <set>

namespace lumora {

class SkinCanvasHolder;
class SkinElement;

/// Turns the skin's file into elements, in two passes: all of a tree are made, then all are set up.
class SkinCreator {
public:
    /// Makes an `<element>` and those in it, at once. Null for one that is passed over.
    static SkinElement* ProcessElement(const pugi::xml_node& node, Object& parent, SkinElement* parentElement);
    /// Sets them up, parents first, and lays them out, children first.
    static void InitElementTree(SkinElement& element);

    /// When its root is set up: the canvas takes its place. One whose root was passed over goes.
    static void FinishCanvas(SkinCanvasHolder& holder, SkinElement* root);
    /// For an object that is to be made there. Other devices find it by its path: no "/", and no name twice.
    static std::string ObjectName(std::string_view id, const Object& parent);

    static void AddHotspotTemplate(const pugi::xml_node& node);
    /// A root element or a hotspot whose id says so is not built.
    static bool IsOnlyForBrowsers(std::string_view id);

    /// Says something of the skin that its author should mend. The same words count once in a tour.
    static void ReportMistake(const std::string& text);

    static inline Event<SkinElement&, const std::string& /*node*/> onHotspotBuilt;

private:
    friend class SkinGlobals;
    static inline std::set<std::string> mistakesTold;
};

} // namespace lumora
