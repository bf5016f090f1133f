#pragma once

#include "engine/base/Maths.h"
#include "foundation/values/Record.h"

#include <pugixml.hpp>

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// Readers of a tour's values. They return the caller's default when a value is missing, empty or unreadable.

/// Only a missing key gives the default; an empty text is a value.
std::string GetDictString(const Record& record, std::string_view key, std::string_view otherwise = {});
/// "," is taken as a decimal point.
float GetDictFloat(const Record& record, std::string_view key, float otherwise = 0);
int GetDictInt(const Record& record, std::string_view key, int otherwise = 0);
/// "1" or "true"; any other text is false.
bool GetDictBool(const Record& record, std::string_view key, bool otherwise = false);

// Read the attributes of an element in the same way. The element may be null.
std::string GetAttribString(const pugi::xml_node& node, const char* name, std::string_view otherwise = {});
int GetAttribInt(const pugi::xml_node& node, const char* name, int otherwise = 0);

/// A value of a node's own hotspots, else of all hotspots of the tour. `node` is null when there is no such node.
std::string GetHotspotProperty(const Record* node, const Record& tour, std::string_view key,
                               std::string_view otherwise = {});
/// How far away a hotspot stands, in metres: as its id, target or distance says, else as the preference says.
float GetHotspotDistance(const Record& hotspot);

} // namespace lumora
