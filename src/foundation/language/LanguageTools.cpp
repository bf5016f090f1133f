#include "foundation/language/LanguageTools.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/System.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <set>
#include <unordered_map>

namespace lumora {

namespace {

struct Language {
    std::string code, name, englishName;
    std::unordered_map<std::string, std::string> terms;
};

std::vector<Language> languages; // English first
size_t current = 0;
std::set<std::string, std::less<>> reportedMissingTerms;
std::vector<Subscription> listeners;

/// The language has no name where the file just adds to the program's own texts.
std::optional<Language> ReadLanguage(const Path& file) {
    Failure unread;
    std::string problem;
    auto text = ReadFile(file, &unread);
    auto json = text ? ParseJson(*text, &problem) : std::nullopt;
    Language language{file.stem().string()};
    bool isKnown = std::ranges::find(languages, language.code, &Language::code) != languages.end();
    if (!json || !json->is_object() || !json->contains("terms") ||
        !(Fill(*json, "language", language.name) || isKnown)) {
        Log::Error("[LanguageTools] Unusable texts: {}: {}{}", file.string(), unread, problem);
        return {};
    }
    Fill(*json, "englishName", language.englishName);
    for (auto& [term, value] : (*json)["terms"].items())
        if (value.is_string()) language.terms[term] = value.get<std::string>();
    return language;
}

/// Texts that were read earlier are replaced.
void ReadTexts(const Path& folder) {
    std::error_code problem;
    for (auto& entry : std::filesystem::directory_iterator(folder / "texts", problem)) {
        auto language = entry.path().extension() == ".json" ? ReadLanguage(entry.path()) : std::nullopt;
        if (!language) continue;
        auto known = std::ranges::find(languages, language->code, &Language::code);
        if (known == languages.end())
            languages.push_back(std::move(*language));
        else
            for (auto& [term, text] : language->terms) known->terms[term] = text;
    }
}

void ReadLanguages() {
    languages.clear();
    current = 0;
    ReadTexts(Folders::Assets());
    auto& editions = Customization::Get().OwnFolders();
    std::for_each(editions.rbegin(), editions.rend(), ReadTexts);
    std::ranges::sort(languages, {},
                      [](auto& language) { return std::pair(language.code != "en", SortingKey(language.name)); });
}

/// Without the region: "de-AT" and "German (Austria)" are German.
std::string_view WithoutRegion(std::string_view name) { return Trim(name.substr(0, name.find_first_of("-_("))); }

std::optional<size_t> FindLanguage(std::string_view wanted) {
    for (auto name : {wanted, WithoutRegion(wanted)})
        for (size_t i = 0; i < languages.size(); i++)
            for (auto* known : {&languages[i].code, &languages[i].name, &languages[i].englishName})
                if (!known->empty() && Lower(*known) == Lower(name)) return i;
    return {};
}

const std::string* FindTerm(std::string_view term) {
    for (size_t i : {current, size_t(0)})
        if (i < languages.size())
            if (auto found = languages[i].terms.find(std::string(term)); found != languages[i].terms.end())
                return &found->second;
    return nullptr;
}

void ReportMissing(std::string_view term) {
    if (!reportedMissingTerms.emplace(term).second) return;
    Log::Error("[LanguageTools GetTranslation] {}: {}",
               term.find('/') == term.npos ? "Term without a category" : "Translation not found for", term);
}

void ReportUnknown(std::string_view language) {
    Log::Error("[LanguageTools SetLanguage] Preferred language not found: {}", language);
}

/// Replaces the arguments in a text; none when the text asks for an argument that is not there.
std::optional<std::string> FillArguments(std::string_view text, const std::vector<std::string>& arguments) {
    std::string result;
    while (!text.empty()) {
        size_t open = std::min(text.find('{'), text.size());
        result += text.substr(0, open);
        text.remove_prefix(open);
        size_t close = text.find('}');
        if (text.empty()) break;
        if (close == text.npos) return {};
        if (text.starts_with("{[")) {
            result += LanguageParameters::FormatText(text.substr(0, close + 1));
        } else {
            auto number = ReadInteger(text.substr(1, close - 1));
            if (!number || *number < 0 || *number >= static_cast<int>(arguments.size())) return {};
            result += arguments[*number];
        }
        text.remove_prefix(close + 1);
    }
    return result;
}

void FollowUser() { LanguageTools::SetLanguage(preferences.language.Get()); }

/// Where nobody reaches the settings, a tour's buttons for its languages are the only ones.
void FollowTour() {
    const std::string& ofTour = ProjectTranslation::GetCurrentLanguage();
    if (!preferences.SettingsAreReachable() && FindLanguage(ofTour)) LanguageTools::SetLanguage(ofTour);
}

} // namespace

void LanguageTools::Init() {
    ReadLanguages();
    std::string preferred = preferences.language.Get();
    if (!FindLanguage(preferred)) {
        // A newer edition may have taken the chosen language back, and a later one may bring it again: it stays stored.
        if (!preferred.empty()) ReportUnknown(preferred);
        const std::string& edition = Customization::Get().appSettings.defaultLanguage;
        auto own = FindLanguage(edition.empty() ? System::Language() : edition);
        if (!languages.empty()) preferred = languages[own.value_or(0)].name;
        // Only a choice of the user's is stored.
        preferences.language.SetForThisRun(preferred);
    }
    SetLanguage(preferred);
    listeners.clear();
    listeners.push_back(preferences.language.onChange.Add([](Scope) { FollowUser(); }));
    listeners.push_back(ProjectTranslation::onLanguageWanted.Add(FollowTour));
    listeners.push_back(EventManager::onTourStart.Add(FollowUser));
    listeners.push_back(EventManager::onNextVisitor.Add([](bool saidSo) {
        if (!saidSo) FollowUser(); // the tour's language stays, too
    }));
}

std::string LanguageTools::GetTranslation(std::string_view term, std::optional<std::string_view> otherwise,
                                          const std::vector<std::string>& arguments) {
    const std::string* found = FindTerm(term);
    if (!found) ReportMissing(term);
    std::string_view plain = otherwise.value_or(term.substr(term.find('/') + 1));
    std::string_view text = found ? *found : plain;
    if (arguments.empty()) return LanguageParameters::FormatText(text);
    if (auto filled = FillArguments(text, arguments)) return *filled;
    Log::Error("[LanguageTools GetTranslation] Malformed format placeholders for term: {} Text: {}", term, text);
    return FillArguments(plain, arguments).value_or(std::string(text));
}

bool LanguageTools::HasTranslation(std::string_view term) { return FindTerm(term); }

std::vector<std::string> LanguageTools::GetLanguages() {
    std::vector<std::string> names;
    for (auto& language : languages) names.push_back(language.name);
    return names;
}

std::string LanguageTools::CurrentLanguage() { return languages.empty() ? std::string() : languages[current].name; }

std::string LanguageTools::CurrentLanguageCode() { return languages.empty() ? std::string() : languages[current].code; }

void LanguageTools::SetLanguage(std::string_view language) {
    auto found = FindLanguage(language);
    if (!found) {
        ReportUnknown(language);
    } else if (*found != current) {
        current = *found;
        onLanguageChanged();
    }
}

} // namespace lumora
