#pragma once

#include <pugixml.hpp>

#include <string>

namespace lumora {

/// The logic blocks of an `<element>` in words, for whoever wonders what they do.
std::string GetStringFromLogicBlock(const pugi::xml_node& element);

} // namespace lumora
