/*
 * Builds the rows of a settings section, each with a control that is bound to a preference or an
 * action. Each method gets a row from AddRow, puts its control at the row's End and returns the
 * row, so that the caller can add explanations and conditions. The controls keep references to the
 * preferences, which must therefore outlive the rows.
 */
#include "library/settings/SettingsPage.h"

#include "ui/widgets/PreferenceWidgets.h"

namespace lumora {

SettingsRow& SettingsPage::AddSwitch(UserChoice<bool>& preference, std::string_view words, bool inverted) {
    SettingsRow& row = AddRow(preference.name, words);
    Look::AddSwitch("Switch", row.End()).GetObject().Add<VRSettingsToggle>(preference, inverted);
    return row;
}

SettingsRow& SettingsPage::AddChoice(UserChoice<std::string>& preference, std::string_view words,
                                     std::vector<ChoiceList::Choice> choices, bool sorted) {
    SettingsRow& row = AddRow(preference.name, words);
    Look::AddDropdown("Choice", row.End(), controlWidth)
        .GetObject()
        .Add<ChoiceList>(preference, std::move(choices), sorted);
    return row;
}

SettingsRow& SettingsPage::AddSpinner(UserChoice<float>& preference, std::string_view words,
                                      NumberSpinner::Steps steps) {
    SettingsRow& row = AddRow(preference.name, words);
    auto addButton = [&row](const char* name, const char* icon) -> VRButton& {
        VRButton& button =
            *Look::AddButton(name, row.End(), {}, icon, Look::ButtonKind::Usual, VRButton::VRButtonTypes::Setting)
                 .button;
        button.isKey = true;
        return button;
    };
    // The controls stand in the order in which they are added: less, number, more. The handler of
    // this button follows later, because it needs the spinner, which sits on the number.
    VRButton& less = addButton("Less", Look::Icon::minus);
    Object& number =
        Look::AddText("Number", row.End(), {}, Look::OneLine(Look::name), Look::white, AlignX::Centre).GetObject();
    // A set width, so that the buttons need not move when the number gets longer.
    number.Add<LayoutElement>().preferred.x = 64;
    auto& spinner = number.Add<NumberSpinner>(preference, std::move(steps));
    less.onClick.Add(spinner, [&spinner] { spinner.NumberDown(); });
    addButton("More", Look::Icon::plus).onClick.Add(spinner, [&spinner] { spinner.NumberUp(); });
    return row;
}

// `highest` must be above `lowest`, since `show` divides by their distance or by the logarithm of
// their ratio.
SettingsRow& SettingsPage::AddSlider(UserChoice<float>& preference, std::string_view words, float lowest,
                                     float highest) {
    // With so few steps, the middle is easy to hit.
    constexpr float steps = 20;
    SettingsRow& row = AddRow(preference.name, words);
    // At the ends of its line, half of the head stands beyond it.
    constexpr float halfHead = 12;
    row.End().Get<LineLayout>()->padding = {halfHead, 0, halfHead, 0};
    VRSlider& slider = Look::AddSlider("Slider", row.End(), controlWidth - 2 * halfHead);
    slider.wholeNumbers = true;
    slider.SetLimits(0, steps);
    bool byFactors = lowest > 0;
    slider.onChanged.Add(slider, [=, &preference](float step) {
        float part = step / steps;
        // From 0.5 to 2, step 10 of 20 gives 0.5 * 4^0.5 = 1, the middle by factors. From 0 to 1
        // it gives 0.5.
        float value = byFactors ? lowest * std::pow(highest / lowest, part) : glm::mix(lowest, highest, part);
        preference.Set(value);
    });
    // The way back from value to step: 1 between 0.5 and 2 gives log 2 / log 4 = 0.5, so step 10.
    // A value beyond the limits is shown at the end of the slider, while the preference keeps it.
    auto show = [=, &preference, &slider](Scope) {
        float value = std::clamp(preference.Chosen(), lowest, highest);
        float part =
            byFactors ? std::log(value / lowest) / std::log(highest / lowest) : (value - lowest) / (highest - lowest);
        // Showing must not count as a change by the user: 0.33 between 0 and 1 is step 6.6, and if
        // that were rounded to 7 and written back, the preference would become 0.35.
        slider.SetValue(part * steps, false);
    };
    // Called once by hand, as onChange tells only of later changes.
    show(Scope::Global);
    preference.onChange.Add(slider, show);
    return row;
}

SettingsRow& SettingsPage::AddButton(std::string name, std::string_view words, std::string_view buttonWords,
                                     std::function<void()> action) {
    SettingsRow& row = AddRow(std::move(name), words);
    Look::AddButton("Button", row.End(), buttonWords, nullptr, Look::ButtonKind::Usual,
                    VRButton::VRButtonTypes::Setting)
        .button->onClick.Add(row, std::move(action));
    return row;
}

} // namespace lumora
