#include "ui/widgets/VRInputField.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/graphics/Display.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/TypedChange.h"
#include "state/skin/SkinVariables.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/widgets/OnScreenKeyboard.h"
#include "xr/devices/XRManager.h"

namespace lumora {

static const bool vrInputFieldRepeatable = MethodTable::AddRepeatable<VRInputField>(
    "SetInputFieldValue", [](VRInputField& field, std::string_view value) { field.SetInputFieldValue(value); });

bool VRInputField::IsThereAKeyboard() {
    XRDeviceBrand brand = LumoraConfig::Get().buildForBrand;
    return !XRManager::vrActive && brand != XRDeviceBrand::Cardboard && brand != XRDeviceBrand::Tablet;
}

void VRInputField::Awake() {
    onChanged.Add(*this, [this](auto&) {
        if (useCalculator) calculator.Read(Replace(Text(), ",", ".")); // a text keeps its comma
        // In the middle of a sum, the rest of it must stay as it is.
        if (GetContent() == Content::Sum && Caret() == Text().size()) SetText(calculator.Sum(), false);
        SendToRemote();
    });
    onSelected.Add(*this, [this](auto&) {
        // Which pointer has pressed the field is known with the click that follows.
        AskForKeyboard(Input::State().gamepadLeftStick == glm::vec2(0));
        SendToRemote();
    });
    onEndEdit.Add(*this, [this](auto&) { Commit(); });
}

void VRInputField::OnEnable() {
    InputField::OnEnable();
    Load();
}

void VRInputField::OnDisable() {
    InputField::OnDisable();
    OnScreenKeyboard::Get().HideKeyboard(*this);
    if (Text() != setValue) Commit();
}

void VRInputField::OnPointerEnter(PointerEvent& event) {
    if (CurrentState() == State::Normal) sounds.Hover();
    InputField::OnPointerEnter(event);
}

/// Typing began with the press or earlier, perhaps without the on-screen keyboard.
void VRInputField::OnPointerClick(PointerEvent& event) {
    if (event.button != MouseButton::Left || !CanInteract()) return;
    sounds.Click();
    if (event.pointer == PointerId::Gaze) Activate();
    AskForKeyboard(event.pointer == PointerId::Mouse);
}

void VRInputField::OnSubmit() {
    const std::string typed = Text();
    WorkOut();
    if (Text() == typed) InputField::OnSubmit();
}

void VRInputField::WorkOut() {
    if (GetContent() != Content::Sum) return;
    calculator.Read(Text());
    calculator.Finish();
    SetText(calculator.Sum());
}

void VRInputField::Load() {
    if (!preference) return;
    SetText(startWithEmptyPreferenceValue ? std::string() : preference->Text(), false);
    setValue = Text();
}

/// Fields that are never sent ignore this: the text would be stored when the field is hidden.
void VRInputField::SetInputFieldValue(std::string_view value) {
    if (IsShared()) SetText(value, false);
}

void VRInputField::AwaitKeys() {
    if (!Pointers::Get().KeysReach(GetObject())) return;
    // The calculator comes along where it hides neither the question and its picture nor a guide's tools: it stands at
    // the right, and needs this part of the width.
    constexpr float calculatorsPart = 0.28f;
    float room = float(Display::Size().x) * (1 - ScreenEdges::taken.x) * (1 - calculatorsPart);
    bool hasRoom = !calculatorAtLeft && Get<Rectangle>()->WorldCorners()[3].x < room;
    // The device that leads opens the field everywhere; its text is sent once somebody types.
    bool asks = std::exchange(asksForKeyboard, asksForKeyboard && useCalculator && hasRoom),
         sends = std::exchange(shared, false);
    Activate();
    asksForKeyboard = asks, shared = sends;
}

void VRInputField::PasteFromClipboard() { Exchange(Input::Source().Clipboard()); }

void VRInputField::Exchange(std::string_view newText) {
    SetText(newText);
    Activate();
}

/// A desktop's users type with real keys. A public screen may have none: so a finger, a gamepad or a look still opens
/// the on-screen ones in a tour.
void VRInputField::AskForKeyboard(bool fromRealDevices) {
    if (!asksForKeyboard || OnScreenKeyboard::UseNativeKeyboard()) return;
    if (IsThereAKeyboard() && (StateManager::IsMenu() || (fromRealDevices && !useCalculator))) return;
    openKeyboard ? openKeyboard() : OnScreenKeyboard::Get().ShowKeyboard(*this, GetWorldAnchorForKeyboard());
}

glm::vec3 VRInputField::GetWorldAnchorForKeyboard() const {
    const Object& base = anchorForKeyboardTransform ? *anchorForKeyboardTransform : GetObject();
    glm::vec3 point = base.ToWorld({anchorForKeyboard.x, anchorForKeyboard.y, 0});
    if (!Camera::Main()) return point;
    glm::vec3 way = Camera::Main()->GetObject().Position() - point;
    return point + Normalised(way) * std::min(anchorForKeyboard.z, glm::length(way));
}

void VRInputField::SendToRemote() const {
    if (IsShared())
        GuidedSession::Get().SendClick("VRInputField", GetObject(), "VRInputField", "SetInputFieldValue", Text());
}

void VRInputField::Commit() {
    setValue = Text();
    if (preference && (!TypedChange::mayApply || TypedChange::mayApply(*preference, setValue)))
        preference->SetText(setValue);
    if (!customVariableName.empty())
        SkinVariables::SetVariableValue(customVariableName, VariableOperation::Set, Seal(setValue),
                                        customVariableOverride, true);
}

} // namespace lumora
