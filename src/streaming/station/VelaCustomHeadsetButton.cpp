#include "streaming/station/VelaCustomHeadsetButton.h"

#include "foundation/language/LanguageTools.h"

namespace lumora {

VelaCustomHeadsetButton& VelaCustomHeadsetButton::Create(Rectangle& list, VelaHeadsetDiscovery& discovery,
                                                         std::string headset) {
    constexpr float height = 64, dot = 14;
    LineLayout& line = Look::AddRow("HeadsetButton_" + headset, list, 0);
    auto& button = line.GetObject().Add<VelaCustomHeadsetButton>();
    button.discovery = discovery;
    button.uniqueId = std::move(headset);
    button.row = Look::AddButton("Row", *line.Get<Rectangle>(), {}, nullptr, Look::ButtonKind::Quiet);
    Rectangle& place = *button.row.place;
    Look::TakeRest(place);
    auto& content = *place.Get<LineLayout>();
    content.padding = {12, 0, 12, 0};
    content.spacing = 12;
    content.alignment = {0, 0.5f};
    place.Get<LayoutElement>()->preferred.y = height;

    Rectangle& signPlace = Rectangle::Create("Sign", place, glm::vec2(dot));
    signPlace.GetObject().Add<LayoutElement>().preferred = glm::vec2(dot);
    button.sign = Look::AddPlate(signPlace, dot / 2, Look::white, 2, Look::edge);
    button.sign->pointerTarget = false;
    Rectangle& texts = *Look::AddColumn("Texts", place, 0).Get<Rectangle>();
    texts.Get<LineLayout>()->fillAcross = true;
    Look::TakeRest(texts);
    TextStyle name = Look::OneLine(Look::name), small = Look::OneLine(Look::small);
    name.tags = small.tags = false; // the headset has chosen these texts, so tags are not applied
    button.userNameText = Look::AddText("Name", texts, {}, name);
    button.deviceSerialText = Look::AddText("State", texts, {}, small, Look::mist);
    button.row.button->AddColours(*button.userNameText, {Look::white, Look::ink, Look::ink, Look::white, Look::edge});
    button.row.button->AddColours(*button.deviceSerialText, {Look::mist, Look::ink, Look::ink, Look::mist, Look::edge});
    button.row.button->onClick.Add(button, [&button] { button.onClick(); });

    auto edit = Look::AddIconButton("Edit", *line.Get<Rectangle>(), "LiveView/Edit", Look::Icon::settings,
                                    Look::ButtonKind::Quiet);
    edit.button->onClick.Add(button, [&button] { button.onEdit(); });
    button.UpdateDisplay();
    return button;
}

std::string VelaCustomHeadsetButton::StateOf(const VelaCustomHeadsetInfo& headset) const {
    if (headset.isConnected) return LanguageTools::GetTranslation("LiveView/Connected");
    if (headset.isConnecting) return LanguageTools::GetTranslation("LiveView/Connecting");
    if (headset.wasConnectionLost) return LanguageTools::GetTranslation("LiveView/Lost");
    if (!discovery->IsHeadsetInteractable(headset.uniqueId)) return LanguageTools::GetTranslation("LiveView/Away");
    if (headset.isManual) return fmt::format("{}:{}", headset.serverIP, headset.velaServerPort);
    return headset.deviceSerial.empty() ? "N/A" : headset.deviceSerial;
}

void VelaCustomHeadsetButton::UpdateDisplay() {
    VelaCustomHeadsetInfo* headset = discovery ? discovery->GetHeadset(uniqueId) : nullptr;
    if (!headset) return;
    userNameText->SetText(headset->DisplayName());
    deviceSerialText->SetText(StateOf(*headset));
    sign->SetTint(headset->isConnected         ? Look::leaf
                  : headset->isConnecting      ? Look::sun
                  : headset->wasConnectionLost ? Look::clay
                                               : Look::none);
    row.button->SetInteractable(discovery->IsHeadsetInteractable(uniqueId));
}

} // namespace lumora
