#pragma once

#include "engine/base/Xml.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// A skin's XML file, with what its template adds to it. It touches nothing else: any thread.
struct SkinDocument {
    /// The skin's own variables and elements have priority. A hotspot gets the template's children that it lacks.
    static SkinDocument MergeSkinTemplate(std::string_view skinXml, std::string_view templateXml);

    /// Null for a file that is no skin.
    std::shared_ptr<pugi::xml_document> document;
    /// The children of all its `<skin>` elements, in their order.
    std::vector<pugi::xml_node> parts;
    /// What is wrong with the file or its template.
    std::string mistake;
};

/// The text of the first child of this name.
inline std::string ChildText(const pugi::xml_node& node, const char* name) { return InnerText(node.child(name)); }

} // namespace lumora
