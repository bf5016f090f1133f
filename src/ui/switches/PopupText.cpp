/*
 * Shows a short explanation while a pointer is on a button. PopupText chooses the text by the
 * active child sign and passes it to the shared PopupTextObject, which fades in and hides again
 * after 5 seconds or when the pointer leaves.
 */
#include "ui/switches/PopupText.h"

#include "ui/look/Look.h"

namespace lumora {

void PopupTextObject::Awake() {
    auto& group = GetObject().GetOrAdd<CanvasGroup>();
    group.alpha = 0;
    group.blocksRays = false;
    // A label that is already there keeps its own look.
    if (auto* place = Get<Rectangle>(); place && !GetObject().GetBelow<Label>(true)) {
        constexpr float inset = 12;
        Look::AddSmallPlate(*place);
        Look::AddText("Text", *place, {}, Look::small, Look::white, AlignX::Centre).Place().Fill(inset, 0, inset, 0);
    }
    SetWords({});
}

void PopupTextObject::SetWords(std::string_view words) {
    if (auto* label = GetObject().GetBelow<Label>(true)) Look::SetWords(*label, words);
}

void PopupTextObject::Show(std::string_view message) {
    constexpr double stay = 5;
    if (message.empty()) return Hide();
    SetWords(message);
    GetObject().GetOrAdd<CanvasGroup>().FadeTo(1, 0.3f);
    // Otherwise the timer of an earlier message would hide this one too soon.
    staying.Stop();
    staying = After(stay, [this] { Hide(); });
}

void PopupTextObject::Hide() {
    SetWords({});
    GetObject().GetOrAdd<CanvasGroup>().FadeTo(0, 0.2f);
}

bool PopupText::Shows(std::string_view child) const {
    Object* sign = GetObject().Child(child);
    return sign && sign->ActiveInScene();
}

void PopupText::SetPopupText() {
    bool hasStates = GetObject().Child("On") || GetObject().Child("Off");
    // Empty when neither sign is active; a button that has signs then shows no text.
    isOn = Shows("On") || Shows("Off") ? std::optional(Shows("On")) : std::nullopt;
    if (popupTextObject && (isOn || !hasStates))
        popupTextObject->GetOrAdd<PopupTextObject>().Show(isOn.value_or(true) ? textWhenOn : textWhenOff);
}

void PopupText::OnPointerMove(PointerEvent&) {
    // A click can swap the signs under a resting pointer, so the text is chosen again.
    if (isOn && Shows(*isOn ? "Off" : "On")) SetPopupText();
}

void PopupText::OnPointerExit(PointerEvent&) {
    isOn.reset();
    if (popupTextObject) popupTextObject->GetOrAdd<PopupTextObject>().Hide();
}

} // namespace lumora
