#include "engine/ui/TextEditor.h"

#include "engine/base/Texts.h"

#include <glib.h>

namespace lumora {

void TextEditor::SetText(std::string_view newText) {
    Exchange(0, text.size(), "");
    Insert(newText);
}

std::string_view TextEditor::Selected() const {
    return std::string_view(text).substr(SelectionStart(), SelectionEnd() - SelectionStart());
}

void TextEditor::Select(size_t newAnchor, size_t newCaret) {
    anchor = places.Whole(newAnchor);
    caret = places.Whole(newCaret);
}

void TextEditor::SelectWord(size_t place) { Select(places.PreviousWord(places.Next(place)), places.WordEnd(place)); }

void TextEditor::MoveTo(size_t place, bool select) {
    caret = places.Whole(place);
    if (!select) anchor = caret;
}

void TextEditor::Insert(std::string_view typed) {
    std::string fitting = Cleaned(typed);
    if (content == Content::Email) fitting = Replace(fitting, " ", "");
    if (content == Content::Integer || content == Content::Decimal || content == Content::Sum)
        fitting = NumberPart(fitting);
    // A sum goes on from a number that is selected, as a last answer is; but "-5" is a new one.
    if (content == Content::Sum && Selected() == text && fitting.find_first_of("+×÷") == 0) MoveTo(text.size(), false);
    if (content == Content::Alphanumeric || content == Content::Name) fitting = LetterPart(fitting);
    if (maxLength > 0) {
        size_t kept = places.Count() - (places.Number(SelectionEnd()) - places.Number(SelectionStart()));
        size_t room = size_t(maxLength) - std::min(kept, size_t(maxLength));
        fitting.resize(Letters(fitting).Place(room));
    }
    if (!fitting.empty()) Exchange(SelectionStart(), SelectionEnd(), fitting);
}

void TextEditor::DeleteTo(size_t place) {
    size_t other = caret == anchor ? places.Whole(place) : anchor;
    Exchange(std::min(caret, other), std::max(caret, other), "");
}

void TextEditor::Exchange(size_t start, size_t end, std::string_view with) {
    text.replace(start, end - start, with);
    places = Letters(text);
    caret = anchor = places.Whole(start + with.size());
}

std::string TextEditor::Cleaned(std::string_view typed) const {
    std::string lines = Replace(Replace(std::string(typed), "\r\n", "\n"), "\r", "\n");
    // A copied line includes its line break.
    if (!multiLine && lines.ends_with('\n')) lines.pop_back();
    std::u32string cleaned;
    for (char32_t letter : ToUtf32(lines)) {
        if (letter == '\t' || (letter == '\n' && !multiLine)) letter = ' ';
        if ((letter >= ' ' && letter != 0x7f) || letter == '\n') cleaned += letter;
    }
    return FromUtf32(cleaned);
}

/// A number has one point, and its sign before it. In a sum, each of them has its own point.
std::string TextEditor::NumberPart(std::string_view typed) const {
    // Each sign, and what is typed for it: Arabic and Japanese keyboards have digits and signs of their own.
    static constexpr std::pair<std::string_view, std::u32string_view> signs[] = {{".", U".,\u066B\uFF0C\uFF0E"},
                                                                                 {"-", U"-\u2212\uFF0D"},
                                                                                 {"+", U"+\uFF0B"},
                                                                                 {"×", U"×*xX·\uFF0A"},
                                                                                 {"÷", U"÷/:\uFF0F"}};
    constexpr std::string_view betweenNumbers = "+-×÷";
    std::string_view before = std::string_view(text).substr(0, SelectionStart());
    std::string_view after = std::string_view(text).substr(SelectionEnd());
    bool isSum = content == Content::Sum;
    if (!isSum && after.starts_with('-')) return {};
    before.remove_prefix(before.find_last_of(betweenNumbers) + 1);
    after = after.substr(0, after.find_first_of(betweenNumbers));
    bool pointFollows = after.find('.') != after.npos, hasPoint = pointFollows || before.find('.') != before.npos;
    std::string number;
    for (char32_t letter : ToUtf32(typed)) {
        if (int digit = g_unichar_digit_value(letter); digit >= 0) number += char('0' + digit);
        auto sign = std::ranges::find_if(
            signs, [letter](auto& known) { return known.second.find(letter) != known.second.npos; });
        if (sign == std::end(signs)) continue;
        if (sign->first == ".") {
            if (content != Content::Integer && !std::exchange(hasPoint, true)) number += '.';
        } else if (isSum || (sign->first == "-" && SelectionStart() == 0 && number.empty())) {
            number += sign->first;
            hasPoint = pointFollows;
        }
    }
    return number;
}

std::string TextEditor::LetterPart(std::string_view typed) const {
    static constexpr std::u32string_view inNames = U" -.'’";
    std::u32string letters = ToUtf32(typed);
    std::erase_if(letters, [this](char32_t letter) {
        if (g_unichar_isalpha(letter) || g_unichar_ismark(letter)) return false;
        return content == Content::Name ? inNames.find(letter) == inNames.npos : !g_unichar_isdigit(letter);
    });
    return FromUtf32(letters);
}

} // namespace lumora
