#pragma once

#include <string_view>

namespace lumora {

class SkinElement;

/// Skins for browsers have snippets of script in their actions. The player runs none, but knows a few calls by their
/// names, line by line, and does what they would do.
class SkinJavascript {
public:
    /// Whether it knew any line.
    static bool Execute(SkinElement& element, std::string_view javascript);
};

} // namespace lumora
