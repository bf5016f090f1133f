#include "ui/widgets/ChoiceList.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"

namespace lumora {

void ChoiceList::Awake() {
    Get<Dropdown>()->onChanged.Add(*this, [this](int index) { preference.Set(shown[index].value); });
    preference.onChange.Add(*this, [this](Scope) { ShowStored(); });
    LanguageTools::onLanguageChanged.Add(*this, [this] { UpdateChoices(); });
}

void ChoiceList::UpdateChoices() {
    shown = choices;
    for (Choice& choice : shown)
        if (LanguageTools::HasTranslation(choice.name)) choice.name = LanguageTools::GetTranslation(choice.name);
    if (sortOptions) std::ranges::stable_sort(shown, {}, [](auto& choice) { return SortingKey(choice.name); });
    std::vector<std::string> names;
    for (const Choice& choice : shown) names.push_back(choice.name);
    Get<Dropdown>()->SetOptions(std::move(names));
    ShowStored();
}

int ChoiceList::IndexOf(std::string_view value) const {
    for (int i = int(shown.size()) - 1; i >= 0; i--)
        if (EqualsIgnoringCase(shown[i].value, value)) return i;
    return -1;
}

void ChoiceList::ShowStored() {
    std::string stored = preference.Chosen();
    int index = IndexOf(stored);
    // An older release used this name for the list of seen tours. Changing the preference calls this function again.
    if (index < 0 && EqualsIgnoringCase(stored, "Viewed") && IndexOf("Online") >= 0) return preference.Set("Online");
    if (index < 0) Log::Warning("[ChoiceList] '{}' is none of the choices for {}", stored, preference.name);
    Get<Dropdown>()->SetIndex(std::max(index, 0), false);
}

} // namespace lumora
