#pragma once

#include "engine/ui/Dropdown.h"

namespace lumora {

/// The drop-down beside it shows a preference that is one of several texts, sets it and saves it.
class ChoiceList : public Component {
public:
    struct Choice {
        /// Plain text, or a term of LanguageTools.
        std::string name;
        std::string value;
    };
    ChoiceList(std::string settingsName, std::vector<Choice> choices, bool sortOptions = false,
               std::string settingsType = "global")
        : settingsName(std::move(settingsName)), settingsType(std::move(settingsType)), choices(std::move(choices)),
          sortOptions(sortOptions) {}
    void Awake() override;
    void OnEnable() override { UpdateChoices(); }

private:
    void UpdateChoices();
    /// The first one when what is stored is none of them; that stays stored until the user chooses.
    void ShowStored();
    int IndexOf(std::string_view value) const;

    /// The key, and its layer.
    const std::string settingsName, settingsType;
    const std::vector<Choice> choices;
    const bool sortOptions;
    /// As they are shown.
    std::vector<Choice> shown;
};

} // namespace lumora
