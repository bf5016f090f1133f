#include "library/settings/SettingsPage.h"

#include "foundation/preferences/Preferences.h"
#include "ui/widgets/PreferenceWidgets.h"

namespace lumora {

SettingsRow& SettingsPage::AddSwitch(const std::string& key, std::string_view words, bool inverted) {
    SettingsRow& row = AddRow(key, words);
    Look::AddSwitch("Switch", row.End()).GetObject().Add<VRSettingsToggle>(key, "global", inverted);
    return row;
}

SettingsRow& SettingsPage::AddChoice(const std::string& key, std::string_view words,
                                     std::vector<ChoiceList::Choice> choices, bool sorted) {
    SettingsRow& row = AddRow(key, words);
    Look::AddDropdown("Choice", row.End(), controlWidth).GetObject().Add<ChoiceList>(key, std::move(choices), sorted);
    return row;
}

SettingsRow& SettingsPage::AddSpinner(const std::string& key, std::string_view words, NumberSpinner::Steps steps) {
    SettingsRow& row = AddRow(key, words);
    auto addButton = [&row](const char* name, const char* icon) -> VRButton& {
        VRButton& button =
            *Look::AddButton(name, row.End(), {}, icon, Look::ButtonKind::Usual, VRButton::VRButtonTypes::Setting)
                 .button;
        button.isKey = true;
        return button;
    };
    VRButton& less = addButton("Less", Look::Icon::minus);
    Object& number =
        Look::AddText("Number", row.End(), {}, Look::OneLine(Look::name), Look::white, AlignX::Centre).GetObject();
    number.Add<LayoutElement>().preferred.x = 64;
    auto& spinner = number.Add<NumberSpinner>(key, std::move(steps));
    less.onClick.Add(spinner, [&spinner] { spinner.NumberDown(); });
    addButton("More", Look::Icon::plus).onClick.Add(spinner, [&spinner] { spinner.NumberUp(); });
    return row;
}

SettingsRow& SettingsPage::AddSlider(const std::string& key, std::string_view words, float lowest, float highest) {
    // With so few steps, the middle is easy to hit.
    constexpr float steps = 20;
    SettingsRow& row = AddRow(key, words);
    VRSlider& slider = Look::AddSlider("Slider", row.End(), controlWidth);
    slider.wholeNumbers = true;
    slider.SetLimits(0, steps);
    bool byFactors = lowest > 0;
    slider.onChanged.Add(slider, [=](float step) {
        float part = step / steps;
        float value = byFactors ? lowest * std::pow(highest / lowest, part) : glm::mix(lowest, highest, part);
        Preferences::SetFloat("global", key, value, true);
    });
    auto show = [=, &slider](auto&&...) {
        float value = std::clamp(Preferences::GetFloat(key), lowest, highest);
        float part =
            byFactors ? std::log(value / lowest) / std::log(highest / lowest) : (value - lowest) / (highest - lowest);
        slider.SetValue(part * steps, false);
    };
    Preferences::RegisterEvent("global", key, slider, show, true);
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
