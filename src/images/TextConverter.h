#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// Turns formatted texts of tour authors into the few tags that the interface's text knows. Any thread.
class TextConverter {
public:
    /// Converts from Markdown if the text is marked so, else from HTML.
    static std::string Convert(std::string_view text);
    /// Paragraphs, headings and list items end with their line. Frames, scripts and style sheets are left out with
    /// their whole content; other unknown elements leave their words. Tags that the player reads itself stay.
    static std::string ConvertHTMLtoTMP(std::string_view html);
    static std::string ConvertMarkdownToTMP(std::string_view markdown);
};

} // namespace lumora
