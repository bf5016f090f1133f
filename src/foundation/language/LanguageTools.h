#pragma once

#include "engine/base/Event.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The interface's own texts in the user's language. A term is "Category/Name"; the files in assets/texts hold the
/// terms of one language each, and what one lacks comes from the English one. A tour's texts are ProjectTranslation's.
class LanguageTools {
public:
    /// Reads the texts and takes the user's language; at first the edition's, else the system's. Needs the preferences.
    static void Init();

    /// The text of a term. Nobody has to know whether it exists: one without text gives `otherwise`, else its name, and
    /// the log says so once. Arguments stand for "{0}", "{1}" and so on.
    static std::string GetTranslation(std::string_view term, std::optional<std::string_view> otherwise = {},
                                      const std::vector<std::string>& arguments = {});
    static bool HasTranslation(std::string_view term);

    /// By its own name: "Deutsch", "English".
    static std::vector<std::string> GetLanguages();
    static std::string CurrentLanguage();
    /// "en", "de-AT".
    static std::string CurrentLanguageCode();
    /// Also takes an English name and a code such as "de-AT". An unknown language changes nothing. The preference
    /// "sLanguage" is what users set.
    static void SetLanguage(std::string_view language);
    /// What is shown must be asked for again; LocalizedText does it by itself.
    static inline Event<> onLanguageChanged;
};

} // namespace lumora
