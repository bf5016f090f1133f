#pragma once

#include <pugixml.hpp>

#include <string>

namespace lumora {

/// Describes the logic blocks of an `<element>` in words, for authors who examine them.
std::string GetStringFromLogicBlock(const pugi::xml_node& element);

} // namespace lumora
