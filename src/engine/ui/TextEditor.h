#pragma once

#include "engine/text/Letters.h"

#include <string>
#include <string_view>

namespace lumora {

/// A text that is being typed: which letters may be entered, the caret and the selection. Places count bytes and stand
/// between whole letters.
class TextEditor {
public:
    /// A sum is numbers with + - × ÷ between them.
    enum class Content { Text, Integer, Decimal, Sum, Password, Email, Alphanumeric, Name };
    Content content = Content::Text;
    bool multiLine = false;
    /// The most letters that fit in; 0: no limit.
    int maxLength = 0;

    const std::string& Text() const { return text; }
    const Letters& Places() const { return places; }
    /// Letters that the kind of content does not allow are left out. The caret goes to the end.
    void SetText(std::string_view newText);

    size_t Caret() const { return caret; }
    /// The other end of the selection; at the caret when nothing is selected.
    size_t Anchor() const { return anchor; }
    size_t SelectionStart() const { return std::min(caret, anchor); }
    size_t SelectionEnd() const { return std::max(caret, anchor); }
    std::string_view Selected() const;
    void Select(size_t newAnchor, size_t newCaret);
    void SelectAll() { Select(0, text.size()); }
    void SelectWord(size_t place);
    /// Moves the caret. With `select` off, the anchor moves too and nothing is selected.
    void MoveTo(size_t place, bool select);

    /// Puts text in place of what is selected.
    void Insert(std::string_view typed);
    /// Deletes the selection, or without one everything between the caret and this place.
    void DeleteTo(size_t place);

private:
    void Exchange(size_t start, size_t end, std::string_view with);
    std::string Cleaned(std::string_view typed) const;
    std::string NumberPart(std::string_view typed) const;
    std::string LetterPart(std::string_view typed) const;

    std::string text;
    Letters places{""};
    size_t caret = 0, anchor = 0;
};

} // namespace lumora
