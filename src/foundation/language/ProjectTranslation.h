#pragma once

#include "engine/base/Event.h"
#include "engine/base/OrderedMap.h"

#include <pugixml.hpp>

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace lumora {

/// The open tour's own translations. A text is looked up by its wording in the tour's project language. For the
/// interface's texts see LanguageTools.
class ProjectTranslation {
public:
    /// The text in the tour's current language; unchanged when there is no translation, or the edition allows none.
    static std::string GetTranslation(std::string_view raw);
    static bool HasTranslation(std::string_view raw);
    /// The text as it was written, then in each language of the tour, whichever is on.
    static std::vector<std::string> InAllLanguages(std::string_view raw);

    /// Takes a code in any letter case, the first two letters of one, or a name.
    static void SetLanguage(std::string_view language);
    /// Whether SetLanguage finds that language.
    static bool HasLanguage(std::string_view language) { return FindLanguage(language) != nullptr; }
    /// The same for a language that nobody has just asked for here: that of a saved quiz, or of a guide.
    static void TakeOver(std::string_view language);
    static void ReturnToFirstLanguage() { TakeOver(tourProjectLanguage); }
    static const std::string& GetCurrentLanguage() { return currentTourLanguage; }
    /// Somebody has asked for a language of the tour. It may be on already.
    static inline Event<> onLanguageWanted;
    /// Everything that shows a tour's text or media must ask for it again.
    static inline Event<> onLanguageChanged;
    /// Codes and names, in the order of the tour.
    static inline OrderedMap<std::string> tourLanguages;

    /// Reads the "translations" element of a tour, and starts in the project language.
    static void StoreTourTranslations(const pugi::xml_node& translations);
    /// For texts that the tour's reader rewrites: the new wording is found too, and its translations are rewritten in
    /// the same way.
    static void AddRewritten(std::string (*rewrite)(std::string));
    /// Adds a block from the tour's skin, which wins over earlier translations.
    static void ParseSkinTranslation(std::string_view json);
    /// Call this before the next tour.
    static void ResetTranslations();

private:
    using Texts = std::unordered_map<std::string, std::string>;
    static void Parse(std::string_view json, std::string& projectLanguage);
    static const std::string* FindLanguage(std::string_view language);
    static inline std::unordered_map<std::string, Texts> tourTranslations;
    static inline std::string tourProjectLanguage, currentTourLanguage;
};

} // namespace lumora
