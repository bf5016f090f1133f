/*
 * Parses JSON and, when the error starts with a line number, puts a description of the place there
 * instead. Only after such a failure does FaultFinder go through the text again, with a stack that
 * has one entry for each open object or list. Parsing stops at the fault, and Place turns the
 * stack left behind into words.
 */
#include "foundation/values/JsonPiece.h"

#include <nlohmann/json.hpp>

#include <ranges>
#include <vector>

namespace lumora {

namespace {

/// Follows the library through a text up to its fault.
class FaultFinder : public nlohmann::json_sax<Json> {
public:
    /// `after "true" in "replies"`
    std::string Place() const {
        std::string place;
        // Goes from the innermost level outwards and skips empty entries. For a fault after the
        // value in {"replies":[{"a":true the stack is "replies", "", "a", which reads: after "a"
        // in "replies".
        for (auto& name : members | std::views::reverse)
            if (!name.empty()) place += fmt::format("{}\"{}\"", place.empty() ? "after " : " in ", name);
        return place.empty() ? "at the beginning" : place;
    }

    bool null() override { return true; }
    bool boolean(bool) override { return true; }
    bool number_integer(number_integer_t) override { return true; }
    bool number_unsigned(number_unsigned_t) override { return true; }
    bool number_float(number_float_t, const string_t&) override { return true; }
    bool string(string_t&) override { return true; }
    bool binary(binary_t&) override { return true; }
    bool start_object(size_t) override { return Open(); }
    bool key(string_t& name) override {
        // A key comes only inside an open object, so the stack has an entry, and the new name
        // replaces that of the member before.
        members.back() = name;
        return true;
    }
    bool end_object() override { return Close(); }
    bool start_array(size_t) override { return Open(); }
    bool end_array() override { return Close(); }
    // False ends the parsing, so no further call changes the stack.
    bool parse_error(size_t, const std::string&, const nlohmann::detail::exception&) override { return false; }

private:
    bool Open() {
        members.emplace_back();
        return true;
    }
    bool Close() {
        members.pop_back();
        return true;
    }

    /// The last member of each object that is open; empty for a list.
    std::vector<std::string> members;
};

} // namespace

std::optional<Json> ParseJsonPiece(std::string_view text, std::string* error) {
    auto json = ParseJson(text, error);
    // `error` is read after every failure and so must not be null. Other messages are returned
    // unchanged.
    if (json || !error->starts_with("line ")) return json;
    FaultFinder finder;
    Json::sax_parse(text, &finder);
    *error = finder.Place() + error->substr(error->find(": "));
    return {};
}

} // namespace lumora
