#pragma once

#include <string>

namespace lumora {

/// The texts of a tour's skin; empty where there is no such file.
struct SkinFiles {
    std::string xml, js;
    /// What comes before the skin's own: the tour's template, else the one that comes with the program.
    std::string templateXml, templateJs;
    /// The script's address below the tour's folder, for messages.
    std::string jsName;
};

} // namespace lumora
