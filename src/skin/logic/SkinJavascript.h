#pragma once

#include <string_view>

namespace lumora {

class SkinElement;

/// Skins for browsers have pieces of JavaScript in their actions. The player runs none, but it recognises a few calls
/// by their names, line by line, and does the same.
class SkinJavascript {
public:
    /// True when it has recognised a line.
    static bool Execute(SkinElement& element, std::string_view javascript);
};

} // namespace lumora
