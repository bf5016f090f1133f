#pragma once

#include "LUMO-Tools/SkinParserData.h"

#include <string>
#include <string_view>

namespace lumora {

/// Reads the script of a skin, for the web or for headsets, without running it. Any thread.
class SkinParser {
public:
    /// Passes over everything that it does not understand. `sourceFile` names the script in the log.
    static SkinParserData Parse(std::string_view jsCode, std::string_view sourceFile = "skin JS");

    /// The key under which a script would hold a file that lies directly in the skin's folder: its name in lower case,
    /// without the ending. Empty for any other address.
    static std::string EmbeddedKeyForSkinUrl(std::string_view skinPath, std::string_view fileUrl);
};

} // namespace lumora
