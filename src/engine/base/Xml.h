#pragma once

#include <pugixml.hpp>

#include <memory>
#include <string>
#include <string_view>

namespace lumora {

/// A document, or the reason why there is none, with its line.
struct XmlResult {
    std::unique_ptr<pugi::xml_document> document;
    std::string error;
    explicit operator bool() const { return document != nullptr; }
    pugi::xml_node Root() const { return document->document_element(); }
};

/// Reads strictly: exactly one root, nothing but comments beside it, and no document type definition, so that no entity
/// can reach a file or grow without end. White space between elements is dropped; comments are kept. `deepest` limits
/// the nesting for callers that walk the tree recursively: raise it only where nothing recurses.
XmlResult ParseXml(std::string_view text, size_t deepest = 1000);

/// The text as UTF-8, as which ParseXml reads everything. It may be UTF-16, or say in its first line that it is Latin-1
/// or Windows-1252; otherwise the letters that are no UTF-8 are taken to be of Windows-1252.
std::string XmlInUtf8(std::string_view text);

/// Whether a file that came is a web page. Many servers answer with one where a file is missing.
bool IsWebPage(std::string_view file);

/// The text of everything below the node, in document order.
std::string InnerText(const pugi::xml_node& node);
std::string WriteXml(const pugi::xml_node& node, bool indented = false);

} // namespace lumora
