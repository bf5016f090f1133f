#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// Brings formatted texts of tour authors into the few tags that the interface's text knows.
class TextConverter {
public:
    /// For the titles and descriptions of hotspots. Paragraphs, headings and list items end with their line; tags
    /// that are not known stay. Any thread.
    static std::string ConvertHTMLtoTMP(std::string_view html);
};

} // namespace lumora
