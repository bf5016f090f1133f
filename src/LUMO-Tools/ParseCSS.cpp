/*
 * Turns style sheet text into lengths and into a table of declarations; the two parts work
 * independently. For a length, `LengthReader` goes through the text once: sums call products,
 * products call signed values, and these call terms, which may hold sums again in brackets. Each
 * step takes what it has read off the front of `rest`, and a fault travels up as NaN until it
 * becomes an empty result. For declarations, one scan gathers letters and cuts them at semicolons
 * outside quotes and brackets.
 */
#include "LUMO-Tools/ParseCSS.h"

#include "engine/base/Texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <vector>

namespace lumora {

namespace {

/// A part that can't be read becomes NaN, and so does then the result.
class LengthReader {
public:
    LengthReader(std::string_view text, double reference, glm::dvec2 viewport)
        : rest(text), reference(reference), viewport(viewport) {}
    double Read() {
        double value = Sum();
        // Anything left over spoils the result. A unit must touch its number: "10 px" reads as 10
        // and leaves " px" behind.
        return Trim(rest).empty() ? value : NAN;
    }

private:
    bool Takes(char letter) {
        // The blanks go even when the letter does not match. `Term` relies on this to find its
        // first letter at the front.
        rest = Trim(rest);
        if (!rest.starts_with(letter)) return false;
        rest.remove_prefix(1);
        return true;
    }
    std::string Word() {
        size_t length = 0;
        while (length < rest.size() && (std::isalpha(uint8_t(rest[length])) || rest[length] == '%')) length++;
        return LowerAscii(std::exchange(rest, rest.substr(length)).substr(0, length));
    }
    double Sum() {
        // A loop groups from the left, so "10 - 4 - 3" is 3. A recursive call for the right side
        // would give 9.
        for (double value = Product();;)
            if (Takes('+'))
                value += Product();
            else if (Takes('-'))
                value -= Product();
            else
                return value;
    }
    double Product() {
        for (double value = Nested();;)
            if (Takes('*'))
                value *= Nested();
            else if (Takes('/'))
                value /= Nested();
            else
                return value;
    }
    double Nested() {
        constexpr int deepest = 40;
        // Signs and brackets both recurse through here, so the limit keeps a long row of "(" or
        // "-" from exhausting the stack. With `rest` emptied, the callers find nothing more to
        // read and return.
        if (++depth > deepest) return rest = {}, NAN;
        double value = Takes('-') ? -Nested() : Takes('+') ? Nested() : Term();
        depth--;
        return value;
    }
    double Term() {
        double number = 0;
        if (!rest.empty() && (std::isdigit(uint8_t(rest[0])) || rest[0] == '.')) {
            // An exponent counts only with digits behind its "e": "1e3" is 1000, while "2em" is 2
            // with the unit "em".
            auto [end, problem] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
            rest.remove_prefix(size_t(end - rest.data()));
            return problem == std::errc() ? number * Unit(Word()) : NAN;
        }
        std::string name = Word();
        // A plain bracket arrives with an empty name, and `Call` treats it like "calc".
        if (!Takes('(')) return name == "pi" ? std::numbers::pi : NAN;
        std::vector<double> values;
        do values.push_back(Sum());
        while (Takes(','));
        // NaN has to be caught before the call. Minimum and maximum work by comparing, and since a
        // comparison with NaN is false, it could drop out of their result unnoticed.
        return Takes(')') && std::ranges::none_of(values, [](double v) { return std::isnan(v); }) ? Call(name, values)
                                                                                                  : NAN;
    }
    double Unit(std::string_view unit) const {
        double wide = viewport.x / 100, high = viewport.y / 100;
        if (unit.size() > 2 && unit[1] == 'v') unit.remove_prefix(1); // dynamic, large and small views are all the same
        // Pixels for one of each unit. The table is built anew for each number because it depends
        // on `reference` and `viewport`: with a reference of 300, "50%" is 50 * 3 = 150. The ".0"
        // in 96.0 / 72 prevents an integer division, which would make a point 1 pixel instead of
        // 1.33.
        const std::pair<std::string_view, double> units[] = {{"", 1},
                                                             {"px", 1},
                                                             {"%", reference / 100},
                                                             {"em", 16},
                                                             {"rem", 16},
                                                             {"ex", 8},
                                                             {"ch", 16},
                                                             {"vw", wide},
                                                             {"vh", high},
                                                             {"vmin", std::min(wide, high)},
                                                             {"vmax", std::max(wide, high)},
                                                             {"in", 96},
                                                             {"cm", 96 / 2.54},
                                                             {"mm", 96 / 25.4},
                                                             {"q", 96 / 101.6},
                                                             {"pt", 96.0 / 72},
                                                             {"pc", 16},
                                                             {"deg", 1}};
        auto found = std::ranges::find(units, unit, &std::pair<std::string_view, double>::first);
        return found == std::end(units) ? NAN : found->second;
    }
    static double Call(std::string_view name, const std::vector<double>& values) {
        using Function = double (*)(double);
        using Functions = std::map<std::string_view, Function>;
        static const Functions ofOne = {
            {"sqrt", std::sqrt}, {"round", std::round}, {"floor", std::floor}, {"ceil", std::ceil}};
        static const Functions ofAngle = {{"sin", std::sin}, {"cos", std::cos}, {"tan", std::tan}};
        static const Functions toAngle = {{"asin", std::asin}, {"acos", std::acos}, {"atan", std::atan}};
        constexpr double degree = std::numbers::pi / 180;
        // `Term` adds a value before it looks for a comma, so there is at least one. The names
        // that take any number of values are checked before the count is.
        double first = values[0], last = values.back();
        if (name == "min") return std::ranges::min(values);
        if (name == "max" || name == "minmax") return std::ranges::max(values);
        if (name == "abs") return std::abs(first);
        // The lower bound wins when the bounds cross: clamp(20, 50, 10) is max(20, min(50, 10)) =
        // 20.
        if (values.size() == 3) return name == "clamp" ? std::max(first, std::min(values[1], last)) : NAN;
        if (values.size() == 2 && name == "pow") return std::pow(first, last);
        if (values.size() == 2) return name == "mod" || name == "rem" ? std::fmod(first, last) : NAN;
        if (values.size() != 1) return NAN;
        if (name.empty() || name == "calc") return first;
        // The unit "deg" has the factor 1, so "sin(90deg)" and "sin(90)" both give 1, and
        // "atan(1)" gives 45.
        if (auto found = ofAngle.find(name); found != ofAngle.end()) return found->second(first * degree);
        if (auto found = toAngle.find(name); found != toAngle.end()) return found->second(first) / degree;
        auto found = ofOne.find(name);
        return found == ofOne.end() ? NAN : found->second(first);
    }

    std::string_view rest;
    double reference;
    glm::dvec2 viewport;
    int depth = 0;
};

} // namespace

std::optional<float> ParseCSS::ParseCalcExpression(std::string_view text, float reference, glm::vec2 viewport) {
    // Authors copy the end of a declaration too: ";", "!important".
    double value = LengthReader(text.substr(0, text.find_first_of(";!")), reference, viewport).Read();
    // NaN fails this comparison as infinity does, so "1px / 0" gives none. The limit also keeps
    // the value within the range of a float.
    return std::abs(value) < 1e30 ? std::optional(float(value)) : std::nullopt;
}

std::map<std::string, std::string, std::less<>> CssDeclarationParser::Parse(std::string_view text,
                                                                            std::vector<std::string>* malformed) {
    std::map<std::string, std::string, std::less<>> declarations;
    std::string one;
    // Stores what was gathered and starts afresh. The split is at the first colon, so a value may
    // hold more of them, and a later declaration replaces an earlier one of the same name.
    auto end = [&] {
        if (size_t colon = one.find(':'); colon != one.npos && !Trim(one.substr(0, colon)).empty())
            declarations[LowerAscii(Trim(one.substr(0, colon)))] = Trim(one.substr(colon + 1));
        else if (malformed && !Trim(one).empty())
            malformed->emplace_back(Trim(one));
        one.clear();
    };
    // An apostrophe within a word does not open a quote.
    auto opensQuote = [text](size_t at) {
        // Bytes from 0x80 on are parts of letters beyond ASCII, so they count as a word too. A
        // quote without a partner further on stays a plain letter; otherwise it would swallow all
        // semicolons behind it.
        auto before = uint8_t(at > 0 ? text[at - 1] : ' ');
        return !std::isalnum(before) && before < 0x80 && text.find(text[at], at + 1) != text.npos;
    };
    char quote = 0;
    int depth = 0;
    for (size_t at = 0; at < text.size(); at++) {
        char letter = text[at];
        std::string_view rest = text.substr(at);
        // Semicolons and "//" have a meaning only here, so "url(data:image/png;base64,AA)" stays
        // in one piece.
        bool plain = !quote && depth == 0;
        if (!quote && rest.starts_with("/*"))
            at = std::min(text.find("*/", at + 2), text.size()) + 1, one += ' ';
        else if (plain && rest.starts_with("//") && (one.empty() || std::isspace(uint8_t(one.back()))))
            at = std::min(text.find_first_of(";\n", at), text.size()) - 1;
        else if (plain && letter == ';')
            end();
        else
            one += letter;
        if (quote == letter)
            quote = 0;
        else if (!quote && (letter == '"' || letter == '\'') && opensQuote(at))
            quote = letter;
        // A stray ")" must not take the depth to -1, or no later semicolon would count.
        if (!quote) depth = std::max(0, depth + (letter == '(') - (letter == ')'));
    }
    // The last declaration may come without a semicolon.
    end();
    return declarations;
}

} // namespace lumora
