#include "ui/widgets/PreferenceWidgets.h"

#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "ui/widgets/VRToggle.h"

namespace lumora {

void VRSettingsToggle::Awake() {
    if (auto* mirrored = Get<VRToggle>()) mirrored->sendToRemote = false;
    Get<Toggle>()->onChanged.Add(
        *this, [this](bool on) { Preferences::SetBool(settingsType, settingsName, on != inverted, true); });
    Preferences::RegisterEvent(settingsType, settingsName, *this, [this](auto&, auto&, auto&) { Show(); });
}

void VRSettingsToggle::Show() {
    Get<Toggle>()->SetOn(Preferences::GetBool(settingsType, settingsName) != inverted, false);
}

/// Also called for changes in the layer of a tour or a panorama, so the value is read from the global layer.
static void FollowGlobal(const Component& owner, const std::string& key, std::function<void(const std::string&)> show) {
    Preferences::RegisterEvent(
        "global", key, owner, [show](auto&, auto& changed, auto&) { show(Preferences::GetString(changed)); }, true);
}

void PreferenceText::Start() {
    FollowGlobal(*this, prefName, [this](auto& value) {
        if (auto* label = Get<Label>()) label->SetText(Replace(text, "{0}", value));
    });
}

void PreferenceInteractivity::Start() {
    if (prefName.empty()) return;
    if (!obj) obj = GetObject();
    FollowGlobal(*this, prefName, [this](auto& value) { Apply(value); });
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
