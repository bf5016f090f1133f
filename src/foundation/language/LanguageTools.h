#pragma once

#include "engine/base/Event.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The interface's own texts in the user's language. A term is "Category/Name". Every file in assets/texts holds the
/// terms of one language; terms that are missing there come from the English file. An edition's folder can have such
/// files too, whose terms come first. For a tour's texts see ProjectTranslation.
class LanguageTools {
public:
    /// Reads the texts and takes the user's language: until one is chosen, the edition's, else the system's. Where no
    /// user can choose one, it follows the buttons of a tour until the next tour begins. Needs the preferences.
    static void Init();

    /// The text of a term. A term without a text gives `otherwise`, else its own name, and the log says so once.
    /// Arguments replace "{0}", "{1}" and so on.
    static std::string GetTranslation(std::string_view term, std::optional<std::string_view> otherwise = {},
                                      const std::vector<std::string>& arguments = {});
    static bool HasTranslation(std::string_view term);

    /// The languages by their own names: "Deutsch", "English".
    static std::vector<std::string> GetLanguages();
    static std::string CurrentLanguage();
    /// "en", "de-AT".
    static std::string CurrentLanguageCode();
    /// Also takes an English name and a code such as "de-AT". An unknown language changes nothing. Users set the
    /// preference `language`.
    static void SetLanguage(std::string_view language);
    /// Texts on show must be asked for again; LocalizedText does this by itself.
    static inline Event<> onLanguageChanged;
};

} // namespace lumora
