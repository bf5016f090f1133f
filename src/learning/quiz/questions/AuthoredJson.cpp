/*
 * Reads members of a hand-written JSON object into typed fields. Every lookup goes through Find,
 * which also notes the name, so that TellOfUnread can list what nobody asked for. Single values
 * are turned into text first and read from that, which is why quotes around a number make no
 * difference. A value of the wrong kind throws, while an unknown word in a choice is only told to
 * the author.
 */
#include "learning/quiz/questions/AuthoredJson.h"

#include "engine/base/Texts.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/JsonPiece.h"
#include "foundation/values/Misspelt.h"

#include <fmt/ranges.h>
#include <nlohmann/json.hpp>

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

namespace lumora {

namespace {

[[noreturn]] void RefuseMember(std::string_view name, std::string_view wanted) {
    throw std::runtime_error(fmt::format("\"{}\" must be {}", name, wanted));
}

// Lists and objects are refused. Null becomes an empty text, and a number or a truth value becomes
// its JSON spelling.
std::string MemberAsText(const Json& member, std::string_view name, std::string_view wanted = "a text") {
    if (member.is_structured()) RefuseMember(name, wanted);
    if (member.is_null()) return {};
    return member.is_string() ? member.get<std::string>() : WriteJson(member);
}

} // namespace

Json AuthoredJson::Parse(std::string_view text) {
    std::string error;
    auto json = ParseJsonPiece(text, &error);
    if (!json) throw std::runtime_error(error);
    return std::move(*json);
}

const Json* AuthoredJson::Find(std::string_view name) const {
    asked.push_back(name);
    return FindMember(object, name);
}

void AuthoredJson::Read(std::string_view name, std::string& text) const {
    if (const Json* member = Find(name)) text = MemberAsText(*member, name);
}

void AuthoredJson::Read(std::string_view name, bool& on) const {
    const Json* member = Find(name);
    if (!member) return;
    constexpr std::string_view wanted = "true or false";
    std::string word = LowerAscii(Trim(MemberAsText(*member, name, wanted)));
    // An explicit null arrives as an empty word and is refused, unlike a missing member, which has
    // returned above.
    if (word != "true" && word != "false" && word != "1" && word != "0") RefuseMember(name, wanted);
    on = word == "true" || word == "1";
}

void AuthoredJson::Read(std::string_view name, int& number) const {
    const Json* member = Find(name);
    if (!member) return;
    constexpr std::string_view wanted = "a whole number";
    auto read = ReadNumber(MemberAsText(*member, name, wanted));
    // 4.0 passes and 2.5 doesn't. The range is tested before the cast, whose result would be
    // undefined for a number that doesn't fit.
    if (!read || *read != std::trunc(*read) || std::abs(*read) > std::numeric_limits<int>::max())
        RefuseMember(name, wanted);
    number = int(*read);
}

void AuthoredJson::Read(std::string_view name, float& number) const {
    const Json* member = Find(name);
    if (!member) return;
    auto read = ReadNumber(MemberAsText(*member, name, "a number"));
    // The comparison is negated because NaN fails every comparison: asking for "greater than"
    // would let it through.
    if (!read || !(std::abs(*read) <= std::numeric_limits<float>::max())) RefuseMember(name, "a number");
    number = float(*read);
}

// A key that is there already gets the new value. If a value is refused, the error names its own
// key, and the entries before it have been added by then.
void AuthoredJson::Read(std::string_view name, OrderedMap<std::string>& texts) const {
    if (const Json* listed = Nested(name))
        for (auto& [key, value] : listed->items()) texts[key] = MemberAsText(value, key);
}

const Json* AuthoredJson::Nested(std::string_view name) const {
    const Json* member = Find(name);
    if (!member || member->is_null()) return nullptr;
    if (!member->is_object()) RefuseMember(name, "an object in braces");
    return member;
}

void AuthoredJson::ReadChoice(std::string_view name, std::string& text,
                              const std::vector<std::string_view>& words) const {
    // Without this, a missing member would have its default text tested against the words.
    if (!Find(name)) return;
    Read(name, text);
    // The match ignores blanks and letter case, and the known spelling is stored: " PlayAudio"
    // becomes "playaudio". An unknown word stays in `text` as it was written.
    auto word = std::ranges::find_if(words, [&](auto known) { return EqualsIgnoringCase(known, Trim(text)); });
    if (word != words.end())
        text = *word;
    else
        EventManager::onAuthorError(
            fmt::format("{}: \"{}\" can't be \"{}\", only one of: {}", owner, name, text, fmt::join(words, ", ")));
}

void AuthoredJson::TellOfUnread() const {
    if (std::string unread = UnknownMembers(object, asked); !unread.empty())
        EventManager::onAuthorError(fmt::format("{} has members that mean nothing: {}", owner, unread));
}

} // namespace lumora
