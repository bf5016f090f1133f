#pragma once

#include "engine/base/Maths.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Lengths of a style sheet, in pixels: "10px", "50%", "calc(100% - min(8px, 2vw))". Angles are degrees.
class ParseCSS {
public:
    /// `reference` is the length of 100%, and `viewport` gives 100vw and 100vh. None for a text that is no length, or
    /// whose value is not finite.
    static std::optional<float> ParseCalcExpression(std::string_view text, float reference,
                                                    glm::vec2 viewport = {1280, 720});
};

class CssDeclarationParser {
public:
    /// Reads "name: value; ...", with the names in lower case. Comments and malformed declarations are left out.
    static std::map<std::string, std::string, std::less<>> Parse(std::string_view text,
                                                                 std::vector<std::string>* malformed = nullptr);
};

} // namespace lumora
