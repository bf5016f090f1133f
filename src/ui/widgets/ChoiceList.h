#pragma once

#include "engine/ui/Dropdown.h"
#include "foundation/preferences/Preference.h"

namespace lumora {

/// Makes the drop-down beside it show a preference that has one of several texts, set it and save it.
class ChoiceList : public Component {
public:
    struct Choice {
        /// Plain text, or a term of LanguageTools.
        std::string name;
        std::string value;
    };
    ChoiceList(UserChoice<std::string>& preference, std::vector<Choice> choices, bool sortOptions = false)
        : preference(preference), choices(std::move(choices)), sortOptions(sortOptions) {}
    void Awake() override;
    void OnEnable() override { UpdateChoices(); }

private:
    void UpdateChoices();
    /// Shows the first choice when the stored value is none of them. That value stays stored until the user chooses.
    void ShowStored();
    int IndexOf(std::string_view value) const;

    UserChoice<std::string>& preference;
    const std::vector<Choice> choices;
    const bool sortOptions;
    /// The choices in the order in which they are shown.
    std::vector<Choice> shown;
};

} // namespace lumora
