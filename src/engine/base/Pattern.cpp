// Wraps PCRE2 so that a search is bounded in steps and time. The constructor compiles the
// expression with a call-out in front; Find and FindAll each make a Search, which holds the
// deadline and runs pcre2_match through Next. ReplaceAll builds on FindAll.
#define PCRE2_CODE_UNIT_WIDTH 8

#include "engine/base/Pattern.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <fmt/format.h>
#include <pcre2.h>

#include <chrono>
#include <stdexcept>

namespace lumora {

namespace {

/// The steps that a match may take from one place in the text, and the time for all places and matches together.
constexpr uint32_t MostSteps = 1'000'000;
constexpr auto LongestSearch = std::chrono::milliseconds(300);

std::string PatternFault(int code) {
    unsigned char text[200] = "";
    pcre2_get_error_message(code, text, sizeof text);
    return reinterpret_cast<const char*>(text);
}

} // namespace

// The Pattern owns this before compiling starts, so it is also freed when the constructor throws.
struct Pattern::Code {
    std::string expression;
    pcre2_code* compiled = nullptr;
    ~Code() { pcre2_code_free(compiled); }
};

/// Searches one text for the pattern, match after match.
class Pattern::Search {
public:
    // The call-out is given `this`, so a Search must stay where it was made. PCRE2's own UTF check
    // is left out only for a text that has passed IsUtf8.
    Search(const Code& code, std::string_view text)
        : code(code), text(text), options(IsUtf8(text) ? PCRE2_NO_UTF_CHECK : 0),
          found(pcre2_match_data_create_from_pattern(code.compiled, nullptr)),
          limits(pcre2_match_context_create(nullptr)) {
        pcre2_set_match_limit(limits, MostSteps);
        pcre2_set_callout(
            limits, [](pcre2_callout_block*, void* self) { return static_cast<Search*>(self)->CheckTime(); }, this);
    }
    ~Search() {
        pcre2_match_context_free(limits);
        pcre2_match_data_free(found);
    }

    std::optional<Match> Next(size_t from) {
        if (from > text.size()) return {};
        int result = CheckTime();
        if (result == 0)
            result = pcre2_match(code.compiled, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from, options,
                                 found, limits);
        if (result > 0) return Read();
        if (result != PCRE2_ERROR_NOMATCH)
            Log::Warning("[Pattern.Find] \"{}\" gave up: {}", code.expression, PatternFault(result));
        return {};
    }

private:
    // A negative code from a call-out makes pcre2_match stop at once and return it, so running out
    // of time is reported like the step limit.
    int CheckTime() const { return std::chrono::steady_clock::now() < end ? 0 : PCRE2_ERROR_MATCHLIMIT; }

    // Copies the groups, so a Match may outlive the text. For "(a)|(b)" on "b" they are "b", ""
    // and "b".
    Match Read() const {
        const size_t* places = pcre2_get_ovector_pointer(found);
        Match match{places[0], places[1], {}};
        for (uint32_t group = 0; group < pcre2_get_ovector_count(found); group++) {
            size_t start = places[2 * group], end = places[2 * group + 1];
            match.groups.emplace_back(start == PCRE2_UNSET ? std::string_view() : text.substr(start, end - start));
        }
        return match;
    }

    const Code& code;
    std::string_view text;
    uint32_t options;
    pcre2_match_data* found;
    pcre2_match_context* limits;
    std::chrono::steady_clock::time_point end = std::chrono::steady_clock::now() + LongestSearch;
};

// The group around the expression keeps the call-out before every alternative: in "(?C)a|b" it
// would stand before a alone. It captures nothing, so the group numbers stay.
Pattern::Pattern(std::string_view expression, int options) : code(std::make_unique<Code>()) {
    uint32_t flags = PCRE2_UTF | PCRE2_UCP | PCRE2_MATCH_INVALID_UTF;
    if (options & IgnoreCase) flags |= PCRE2_CASELESS;
    if (options & MultiLine) flags |= PCRE2_MULTILINE;
    if (options & DotAll) flags |= PCRE2_DOTALL;
    // The call-out at the start of the expression looks at the clock for each place where a match may begin.
    std::string timed = fmt::format("(?C)(?:{})", expression);
    int problem = 0;
    size_t place = 0;
    code->expression = expression;
    code->compiled =
        pcre2_compile(reinterpret_cast<PCRE2_SPTR>(timed.data()), timed.size(), flags, &problem, &place, nullptr);
    if (!code->compiled) throw std::invalid_argument(fmt::format("\"{}\": {}", expression, PatternFault(problem)));
}

Pattern::~Pattern() = default;
// A Pattern that was moved from has no Code and must not search.
Pattern::Pattern(Pattern&&) noexcept = default;

std::optional<Pattern::Match> Pattern::Find(std::string_view text, size_t from) const {
    return Search(*code, text).Next(from);
}

// If the search gives up, the matches found so far are returned.
std::vector<Pattern::Match> Pattern::FindAll(std::string_view text) const {
    std::vector<Match> matches;
    Search search(*code, text);
    for (size_t from = 0; auto match = search.Next(from);) {
        // An empty match would be found again and again: go on at the next letter.
        bool empty = match->end == match->start;
        // "x*" on "axb" matches empty at 0, "x" at 1, then empty at 2 and 3; `from` is then 4,
        // past the end, and Next stops. The loop below passes the later bytes of a letter
        // (10xxxxxx), since a search must start at the beginning of one.
        from = match->end + (empty ? 1 : 0);
        while (empty && from < text.size() && (text[from] & 0xC0) == 0x80) from++;
        matches.push_back(std::move(*match));
    }
    return matches;
}

// All matches are found before the first call of `with`, so its time does not count against the
// search. Text without a match is copied unchanged.
std::string Pattern::ReplaceAll(std::string_view text, const std::function<std::string(const Match&)>& with) const {
    std::string result;
    size_t done = 0;
    for (auto& match : FindAll(text)) {
        result += text.substr(done, match.start - done);
        result += with(match);
        done = match.end;
    }
    result += text.substr(done);
    return result;
}

} // namespace lumora
