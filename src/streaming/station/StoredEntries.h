#pragma once

#include "engine/base/Json.h"

#include <string>

namespace lumora {

/// Reads a short list that is stored as `{"entries": [...]}` under this key; empty when there is none. A damaged text
/// is kept under another key, and the log says so: `[className] what` with the reason.
Json LoadEntries(const std::string& key, std::string_view className, std::string_view what);
void SaveEntries(const std::string& key, Json entries);

} // namespace lumora
