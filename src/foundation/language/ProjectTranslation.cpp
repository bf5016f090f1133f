#include "foundation/language/ProjectTranslation.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"

#include <nlohmann/json.hpp>

namespace lumora {

std::string ProjectTranslation::GetTranslation(std::string_view raw) {
    if (currentTourLanguage == tourProjectLanguage || !Customization::Get().appSettings.allowTourTranslation)
        return std::string(raw);
    std::string text(raw);
    if (auto texts = tourTranslations.find(text); texts != tourTranslations.end())
        if (auto own = texts->second.find(currentTourLanguage); own != texts->second.end() && !own->second.empty())
            return own->second;
    return text;
}

bool ProjectTranslation::HasTranslation(std::string_view raw) { return tourTranslations.contains(std::string(raw)); }

std::vector<std::string> ProjectTranslation::InAllLanguages(std::string_view raw) {
    std::vector<std::string> all{std::string(raw)};
    auto texts = tourTranslations.find(all.front());
    if (texts == tourTranslations.end() || !Customization::Get().appSettings.allowTourTranslation) return all;
    for (auto& [code, name] : tourLanguages)
        if (auto text = texts->second.find(code); text != texts->second.end() && !text->second.empty())
            all.push_back(text->second);
    return all;
}

/// The code of the language; null when the tour has no such one.
const std::string* ProjectTranslation::FindLanguage(std::string_view language) {
    const std::string* chosen = nullptr;
    auto choose = [&](auto&& matches) {
        for (auto& [code, name] : tourLanguages)
            if (!chosen && matches(code, name)) chosen = &code;
    };
    choose([&](auto& code, auto&) { return EqualsIgnoringCase(code, language); });
    if (language.size() == 2) choose([&](auto& code, auto&) { return StartsWithIgnoringCase(code, language); });
    choose([&](auto&, auto& name) { return Lower(name) == Lower(language); });
    return chosen;
}

void ProjectTranslation::SetLanguage(std::string_view language) {
    if (!Customization::Get().appSettings.allowTourTranslation) {
        Log::Info("[ProjectTranslation SetLanguage] This edition does not translate tours");
        return;
    }
    const std::string* chosen = FindLanguage(language);
    if (!chosen) {
        Log::Error("[ProjectTranslation SetLanguage] The tour has no such language: {}", language);
        return;
    }
    bool isNew = *chosen != currentTourLanguage;
    currentTourLanguage = *chosen;
    onLanguageWanted();
    if (!isNew) return;
    Log::Info("[ProjectTranslation SetLanguage] Tour language set to: {}", currentTourLanguage);
    onLanguageChanged();
}

void ProjectTranslation::TakeOver(std::string_view language) {
    if (language != currentTourLanguage) SetLanguage(language);
}

void ProjectTranslation::StoreTourTranslations(const pugi::xml_node& translations) {
    tourTranslations.clear();
    Parse(InnerText(translations.child("json")), tourProjectLanguage);
    for (auto language : translations.children("projecttranslation")) {
        std::string code = language.attribute("langcode").value();
        if (!code.empty() && language.attribute("langname") && !tourLanguages.Has(code))
            tourLanguages[code] = language.attribute("langname").value();
    }
    currentTourLanguage = tourProjectLanguage;
}

void ProjectTranslation::AddRewritten(std::string (*rewrite)(std::string)) {
    decltype(tourTranslations) rewritten;
    for (auto& [raw, texts] : tourTranslations)
        if (std::string key = rewrite(raw); key != raw)
            for (auto& [language, text] : texts) rewritten[key][language] = rewrite(text);
    tourTranslations.merge(rewritten);
}

void ProjectTranslation::ParseSkinTranslation(std::string_view json) {
    std::string skinProjectLanguage;
    Parse(json, skinProjectLanguage);
}

/// {"languages": [codes], "projectLanguage": code, "translations": {text: [its text in each of the languages]}}
void ProjectTranslation::Parse(std::string_view text, std::string& projectLanguage) {
    std::string problem;
    auto json = ParseJson(text, &problem);
    try {
        if (!json) throw std::runtime_error(problem);
        projectLanguage = json->at("projectLanguage").get<std::string>();
        auto languages = json->at("languages").get<std::vector<std::string>>();
        for (auto& [raw, translated] : json->at("translations").items()) {
            Texts& texts = tourTranslations[raw];
            texts[projectLanguage] = raw;
            for (size_t i = 0; i < std::min(translated.size(), languages.size()); i++)
                if (translated[i].is_string()) texts[languages[i]] = translated[i].get<std::string>();
        }
    } catch (const std::exception& error) {
        Log::Error("[ProjectTranslation] Error parsing translation JSON: {}", error.what());
        EventManager::onAuthorError(fmt::format("Translations are left out, as they can't be read: {}", error.what()));
    }
}

void ProjectTranslation::ResetTranslations() {
    tourLanguages.Clear();
    tourTranslations.clear();
    tourProjectLanguage.clear();
    currentTourLanguage.clear();
}

} // namespace lumora
