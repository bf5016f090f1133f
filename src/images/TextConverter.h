#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// Brings formatted texts of tour authors into the few tags that the interface's text knows. Any thread.
class TextConverter {
public:
    /// Markdown where the text is marked so, else HTML.
    static std::string Convert(std::string_view text);
    /// Paragraphs, headings and list items end with their line. Frames, scripts and style sheets are left out with all
    /// that is in them; of other unknown elements the words stay. So do the tags that the player reads itself.
    static std::string ConvertHTMLtoTMP(std::string_view html);
    static std::string ConvertMarkdownToTMP(std::string_view markdown);
};

} // namespace lumora
