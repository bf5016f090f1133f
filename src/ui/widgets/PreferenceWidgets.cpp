#include "ui/widgets/PreferenceWidgets.h"

#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "ui/widgets/VRToggle.h"

namespace lumora {

void VRSettingsToggle::Awake() {
    if (auto* mirrored = Get<VRToggle>()) mirrored->sendToRemote = false;
    Get<Toggle>()->onChanged.Add(*this, [this](bool on) { preference.Set(on != inverted); });
    preference.onChange.Add(*this, [this](Scope) { Show(); });
}

void VRSettingsToggle::Show() { Get<Toggle>()->SetOn(preference.Chosen() != inverted, false); }

/// Also called for changes in the layer of a tour or a panorama, so the value is read from the global layer.
static void FollowByName(const Component& owner, const std::string& name,
                         std::function<void(const std::string&)> show) {
    AnyPreference* preference = Preferences::Find(name);
    if (!preference) return;
    show(preference->Text());
    preference->onChange.Add(owner, [=](Scope) { show(preference->Text()); });
}

void PreferenceText::Start() {
    FollowByName(*this, prefName, [this](auto& value) {
        if (auto* label = GetObject().GetBelow<Label>(true)) label->SetText(Replace(text, "{0}", value));
    });
}

void PreferenceInteractivity::Start() {
    if (prefName.empty()) return;
    if (!obj) obj = GetObject();
    FollowByName(*this, prefName, [this](auto& value) { Apply(value); });
}

void PreferenceInteractivity::Apply(const std::string& value) {
    if (!obj) return;
    bool contains = !stringMustContain.empty() && value.find(stringMustContain) != value.npos;
    bool on = (value == stringMustMatch || contains) != invertValue;
    if (responseType == ResponseType::Active)
        obj->SetActive(on);
    else if (auto* control = obj->Get<Selectable>())
        control->SetInteractable(on);
}

} // namespace lumora
