#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace lumora {

/// The parts of a skin that only its script knows, and not its XML file.
struct SkinParserData {
    struct TableRow {
        std::string tag, title, description;
    };
    /// The rows of cloners, by the cloner's id. Cloners without rows are left out.
    std::map<std::string, std::vector<TableRow>, std::less<>> ClonerElements;

    struct Variable {
        std::string name;
        /// "text", "number" or "boolean".
        std::string type;
        std::string value;
        /// On: the variable begins with this value, whatever the XML file says.
        bool ignoreInState = false;
    };
    /// The variables in the order of their declarations.
    std::vector<Variable> Variables;

    /// Blocks of JSON; a later one wins.
    std::vector<std::string> Translations;

    /// A node's picture is prefix + node id + "." + extension, from the tour's folder.
    struct NodeImagePattern {
        std::string prefix, extension;
    };
    /// By the element's id, in lower case and with "_" for blanks.
    std::map<std::string, NodeImagePattern, std::less<>> NodeImagePatterns;

    struct EmbeddedImage {
        std::string mime;
        /// The picture's file. Equal files share one text.
        std::shared_ptr<const std::string> data;
    };
    /// By the element's name in the script, with "__o" behind it for the picture under a pointer and "__a" for the
    /// pressed one. The picture's file has that name too: see SkinParser::EmbeddedKeyForSkinUrl.
    std::map<std::string, EmbeddedImage, std::less<>> EmbeddedRaster, EmbeddedSvg;
    int EmbeddedUniquePayloads = 0;
};

} // namespace lumora
