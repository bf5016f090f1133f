#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// A regular expression that is safe on texts from outside: a match that takes too long counts as no match, and the log
/// says so. Letters and digits are those of every script. Any thread.
class Pattern {
public:
    enum Options { None = 0, IgnoreCase = 1, MultiLine = 2, DotAll = 4 };

    /// Throws for an invalid expression, since expressions are part of the program.
    explicit Pattern(std::string_view expression, int options = None);
    ~Pattern();
    Pattern(Pattern&&) noexcept;

    struct Match {
        size_t start = 0, end = 0;
        /// Group 0 is the whole match; a group that took no part is empty.
        std::vector<std::string> groups;
        const std::string& operator[](size_t group) const { return groups[group]; }
    };
    std::optional<Match> Find(std::string_view text, size_t from = 0) const;
    std::vector<Match> FindAll(std::string_view text) const;
    bool Matches(std::string_view text) const { return Find(text).has_value(); }
    std::string ReplaceAll(std::string_view text, const std::function<std::string(const Match&)>& with) const;

private:
    struct Code;
    class Search;
    std::unique_ptr<Code> code;
};

} // namespace lumora
