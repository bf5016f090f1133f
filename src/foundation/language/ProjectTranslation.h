#pragma once

#include "engine/base/Event.h"
#include "engine/base/OrderedMap.h"

#include <pugixml.hpp>

#include <string>
#include <string_view>
#include <unordered_map>

namespace lumora {

/// The open tour's own translations. A text stands in the tour in its project language and is looked up by itself.
/// The interface's texts are LanguageTools'.
class ProjectTranslation {
public:
    /// The text in the tour's current language; itself when there is no other, or the edition allows none.
    static std::string GetTranslation(std::string_view raw);
    static bool HasTranslation(std::string_view raw);

    /// By code in any letter case, by the first two letters of one, or by name.
    static void SetLanguage(std::string_view language);
    static const std::string& GetCurrentLanguage() { return currentTourLanguage; }
    /// Everything that shows a tour's text or media asks for it again.
    static inline Event<> onLanguageChanged;
    /// Codes and names, in the order of the tour.
    static inline OrderedMap<std::string> tourLanguages;

    /// Reads the "translations" element of a tour, and starts in the project language.
    static void StoreTourTranslations(const pugi::xml_node& translations);
    /// For texts that the tour's reader rewrites: they are found in their new form too, and so are their translations.
    static void AddRewritten(std::string (*rewrite)(std::string));
    /// Adds a block from the tour's skin; it wins over what is there.
    static void ParseSkinTranslation(std::string_view json);
    /// Before the next tour.
    static void ResetTranslations();

private:
    using Texts = std::unordered_map<std::string, std::string>;
    static void Parse(std::string_view json, std::string& projectLanguage);
    static inline std::unordered_map<std::string, Texts> tourTranslations;
    static inline std::string tourProjectLanguage, currentTourLanguage;
};

} // namespace lumora
