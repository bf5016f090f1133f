#include "ui/headset/ClickAdvice.h"

#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

namespace {

struct AdviceRow : Component {
    void Update() override {
        row->SetActive(XRManager::vrActive);
        ClickAdvice now = ClickAdvice::Now();
        if (std::exchange(told, now.words) == now.words) return;
        icon->SetText(now.icon);
        Look::SetWords(*text, now.words);
    }
    Ref<Object> row;
    Ref<Label> icon, text;
    std::string_view told;
};

} // namespace

ClickAdvice ClickAdvice::Now() {
    switch (ControllerHandler::Modality()) {
    case InputModality::Controllers: return {Look::Icon::pointer, "Tour/PullToClick"};
    case InputModality::Hands: return {Look::Icon::pointer, "Tour/PinchToClick"};
    case InputModality::Gaze: return {Look::Icon::watched, "Tour/LookToClick"};
    default: break;
    }
    // In a simulated headset the mouse also turns the head.
    bool hasMouse = ControllerHandler::MouseActive() && Headset::Get().HasScreens();
    if (hasMouse) return {Look::Icon::pointer, byMouse};
    return {Look::Icon::watched, "Tour/TurnToLook"};
}

void ClickAdvice::AddTo(Rectangle& panel) {
    constexpr float iconSize = 24;
    Rectangle& row = *Look::AddRow("HowToClick", panel).Get<Rectangle>();
    auto& advice = panel.GetObject().Add<AdviceRow>();
    advice.row = row.GetObject();
    advice.icon = Look::AddIcon("Icon", row, "", iconSize, Look::mist);
    advice.text = Look::AddText("Text", row, {}, Look::text, Look::mist);
    Look::TakeRest(advice.text->Place());
    row.GetObject().SetActive(false);
}

} // namespace lumora
