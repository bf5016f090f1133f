#include "foundation/language/Reasons.h"

#include "engine/base/Pattern.h"
#include "foundation/language/LanguageTools.h"

#include <fmt/format.h>

#include <cerrno>
#include <system_error>

namespace lumora {

std::string ReasonForUser(std::string_view reason, std::string_view otherwise) {
    if (reason.ends_with(')')) reason = reason.substr(0, reason.find(" ("));
    if (reason.find(std::generic_category().message(ENOSPC)) != reason.npos) reason = "there is no room to keep it";
    std::string term = fmt::format("Reason/{}", reason);
    if (LanguageTools::HasTranslation(term)) return LanguageTools::GetTranslation(term);
    // "status 503" is an example of "status {0}".
    static const Pattern number(R"(\b\d+(\.\d+)*)");
    std::vector<std::string> numbers;
    term = number.ReplaceAll(term, [&](auto& match) {
        numbers.push_back(match[0]);
        return fmt::format("{{{}}}", numbers.size() - 1);
    });
    if (LanguageTools::HasTranslation(term)) return LanguageTools::GetTranslation(term, {}, numbers);
    return LanguageTools::GetTranslation(otherwise);
}

} // namespace lumora
