#pragma once

#include "library/settings/SettingsRow.h"
#include "ui/widgets/ChoiceList.h"
#include "ui/widgets/NumberSpinner.h"

namespace lumora {

/// Adds rows to a section of the settings. A row for a preference shows and sets it. The code that reads the
/// preference follows it, so a change works at once. Texts are terms of LanguageTools.
class SettingsPage {
public:
    explicit SettingsPage(Rectangle& rows) : rows(rows) {}

    /// `inverted`: the switch is on while the preference is off.
    SettingsRow& AddSwitch(UserChoice<bool>& preference, std::string_view words, bool inverted = false);
    SettingsRow& AddChoice(UserChoice<std::string>& preference, std::string_view words,
                           std::vector<ChoiceList::Choice> choices, bool sorted = false);
    SettingsRow& AddSpinner(UserChoice<float>& preference, std::string_view words, NumberSpinner::Steps steps);
    /// When `lowest` is above 0, the slider moves by factors, so that half and double are equally far from the middle.
    SettingsRow& AddSlider(UserChoice<float>& preference, std::string_view words, float lowest, float highest);
    SettingsRow& AddButton(std::string name, std::string_view words, std::string_view buttonWords,
                           std::function<void()> action);
    /// Adds a row without a control. The caller may put one at its End.
    SettingsRow& AddRow(std::string name, std::string_view words) {
        return SettingsRow::Create(std::move(name), rows, words);
    }

    /// The width of lists, sliders and fields.
    static constexpr float controlWidth = 264;

private:
    Rectangle& rows;
};

} // namespace lumora
