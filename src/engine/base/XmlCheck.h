#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Walks over an XML text once and finds the first thing that is not well-formed. The library that builds the tree
/// accepts much that is wrong.
class XmlCheck {
public:
    /// What is wrong, and on which line; empty: nothing.
    static std::string FindFault(std::string_view text, size_t deepest);

private:
    XmlCheck(std::string_view text, size_t deepest) : text(text), deepest(deepest) {}

    void ReadMarkup();
    void ReadText();
    void ReadStartTag();
    void ReadEndTag();
    void ReadAttribute();
    void ReadReference();
    std::string_view ReadName(std::string_view what);
    bool SkipWhiteSpace();
    /// Moves behind the next `end`, over a comment or the like whose content is free text.
    void SkipPast(std::string_view start, std::string_view end, std::string_view what);
    void CheckNamesDiffer();

    bool AtEnd() const { return at >= text.size(); }
    bool At(std::string_view part) const { return text.substr(at, part.size()) == part; }
    [[noreturn]] void Fail(std::string reason) const;

    std::string_view text;
    size_t deepest;
    size_t at = 0;
    bool hasRoot = false;
    std::vector<std::string_view> open;
    std::vector<std::string_view> attributes;
};

} // namespace lumora
