#include "hotspots/opened/ElementButton.h"

#include "engine/base/Log.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinPlaceholders.h"
#include "ui/look/Look.h"

namespace lumora {

void ElementButton::Create(std::string name, Rectangle& parent, const QuestionButton& button) {
    const char* icon = button.type == "playaudio" ? Look::Icon::sound : Look::Icon::picture;
    Look::ButtonParts parts = Look::AddButton(std::move(name), parent, button.startname, icon);
    auto& made = parts.place->GetObject().Add<ElementButton>();
    made.button = button;
    made.caption = parts.label;
    made.element = VRScript::GetElement(button.id, parent.GetObject().GetAbove<ElementControl>(true));
    parts.button->sendToRemote = true;
    parts.button->onToggle.Add(made, [&made] { made.Toggle(); });
    if (made.element) return made.Update();

    Log::Warning("[ElementButton Init] Element: {} not found", button.id);
    if (made.IsSound()) Look::SetWords(*parts.label, "Hotspot/AudioNotFound");
    parts.button->SetInteractable(false);
}

bool ElementButton::Rename(const QuestionButton& now) {
    if (!element || now.id != button.id || now.type != button.type) return false;
    button = now;
    return true;
}

bool ElementButton::IsOn() const { return IsSound() ? element->Media().playing : !element->Hidden(); }

void ElementButton::Toggle() {
    if (element) IsSound() ? element->TogglePlayPause() : element->ToggleShow();
}

void ElementButton::Update() {
    if (!element) return;
    bool stops = IsOn() && !button.stopname.empty();
    caption->SetText(SkinPlaceholders::TitleForReaders(stops ? button.stopname : button.startname));
}

void ElementButton::OnDisable() {
    if (element && IsSound()) element->Stop();
}

} // namespace lumora
