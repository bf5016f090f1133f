#include "engine/base/Json.h"

#include "engine/base/Texts.h"

#include <nlohmann/json.hpp>

#include <cmath>
#include <limits>

namespace lumora {

namespace {

/// The library copies and writes a value recursively, level by level: a text nested more deeply would overflow the
/// stack.
constexpr size_t DeepestLevel = 500;
/// The library compares each member of an object with all members before it: a megabyte of short ones would take a
/// minute.
constexpr size_t MostComparisons = 100'000'000;

/// The reason why the library must not read this text; null when it may.
const char* TooMuchIn(std::string_view text) {
    struct Level {
        bool isObject = false;
        size_t members = 0;
    };
    std::vector<Level> levels;
    size_t comparisons = 0;
    bool inText = false;
    for (size_t at = 0; at < text.size(); at++) {
        char letter = text[at];
        if (inText) {
            if (letter == '\\') at++;
            if (letter == '"') inText = false;
        } else if (letter == '"') {
            inText = true;
        } else if (letter == '[' || letter == '{') {
            if (levels.size() == DeepestLevel) return "nested too deeply";
            levels.push_back({letter == '{'});
        } else if (levels.empty()) {
            continue;
        } else if (letter == ']' || letter == '}') {
            levels.pop_back();
        } else if (letter == ',' && levels.back().isObject) {
            if ((comparisons += ++levels.back().members) > MostComparisons) return "an object with too many members";
        }
    }
    return nullptr;
}

/// "line 3, column 7: syntax error while parsing value - unexpected end of input": where and why, without the library's
/// own error number, and without the text that was read, which may hold a secret.
std::string Reason(std::string message) {
    constexpr std::string_view start = "parse error at ";
    size_t at = message.find(start);
    if (at != std::string::npos) message.erase(0, at + start.size());
    return message.substr(0, message.find("; last read"));
}

} // namespace

std::optional<Json> ParseJson(std::string_view text, std::string* error) {
    if (const char* reason = TooMuchIn(text)) {
        if (error) *error = reason;
        return {};
    }
    try {
        return Json::parse(text);
    } catch (const Json::exception& problem) {
        if (error) *error = Reason(problem.what());
        return {};
    }
}

std::string WriteJson(const Json& value, bool indented) {
    return value.dump(indented ? 2 : -1, ' ', false, Json::error_handler_t::replace);
}

const Json* FindMember(const Json& object, std::string_view name) {
    if (!object.is_object()) return nullptr;
    const Json* found = nullptr;
    for (auto& [key, value] : object.items()) {
        if (key == name) return &value;
        if (!found && EqualsIgnoringCase(key, name)) found = &value;
    }
    return found;
}

bool Fill(const Json& object, std::string_view name, std::string& value) {
    const Json* member = FindMember(object, name);
    if (!member || !(member->is_string() || member->is_null())) return false;
    value = member->is_null() ? std::string() : member->get<std::string>();
    return true;
}

bool Fill(const Json& object, std::string_view name, bool& value) {
    const Json* member = FindMember(object, name);
    if (!member || !member->is_boolean()) return false;
    value = member->get<bool>();
    return true;
}

bool Fill(const Json& object, std::string_view name, int& value) {
    double number = 0;
    if (!Fill(object, name, number) || number != std::trunc(number)) return false;
    if (number < std::numeric_limits<int>::min() || number > std::numeric_limits<int>::max()) return false;
    value = int(number);
    return true;
}

bool Fill(const Json& object, std::string_view name, float& value) {
    double number = 0;
    if (!Fill(object, name, number) || std::abs(number) > std::numeric_limits<float>::max()) return false;
    value = float(number);
    return true;
}

bool Fill(const Json& object, std::string_view name, double& value) {
    const Json* member = FindMember(object, name);
    if (!member || !member->is_number()) return false;
    value = member->get<double>();
    return true;
}

} // namespace lumora
