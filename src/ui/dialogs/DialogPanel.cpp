#include "ui/dialogs/DialogPanel.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "state/tour/NodeObjects.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/canvases/PanelCanvas.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

namespace {

bool AnyArrow() {
    glm::vec2 stick = Input::State().gamepadLeftStick;
    return Input::Down(Key::Left) || Input::Down(Key::Right) || Input::Down(Key::Up) || Input::Down(Key::Down) ||
           glm::length(stick) > 0.5f;
}

/// The frame in which a panel last opened or closed. The key that caused this must not press a button of the next panel
/// too.
long lastChange = -1;

/// The fraction for "46%" in any sentence, from 0 to 1.
std::optional<float> PercentageIn(std::string_view text) {
    size_t sign = text.find('%'), start = sign;
    if (sign == std::string_view::npos) return {};
    while (start > 0 && std::isdigit(static_cast<unsigned char>(text[start - 1]))) start--;
    auto number = ReadInteger(text.substr(start, sign - start));
    return number ? std::optional(float(*number) / 100) : std::nullopt;
}

/// Places buttons side by side, or below each other when their texts need more room: "Yes, I agree to all..." must not
/// be cut.
struct ButtonLine : LineLayout {
    void Arrange(int axis) override {
        if (axis == 0) {
            column = false;
            column = fillAcross = Measure(axis).preferred > Get<Rectangle>()->Size().x;
        }
        LineLayout::Arrange(axis);
    }
};

} // namespace

DialogPanel& DialogPanel::Create(std::string name, Rectangle& canvas, std::string_view heading, std::string_view text) {
    constexpr float width = 480;
    constexpr int mostLines = 14; // as many as a tablet's screen has room for below a long heading
    Rectangle& place = Look::AddPanelColumn(std::move(name), canvas, width);
    Object& object = place.GetObject();
    object.SetActive(false);
    auto& panel = object.Add<DialogPanel>();
    Rectangle& top = *Look::AddRow("Top", place).Get<Rectangle>();
    TextStyle style = Look::heading;
    style.maxLines = 3;
    panel.title = Look::AddText("Title", top, heading, style, Customization::Get().colorSettings.dialogTitle);
    Look::TakeRest(panel.title->Place());
    panel.message = ScrollingText::Create("Message", place, Look::text, mostLines);
    panel.message->GetLabel().SetTint(Customization::Get().colorSettings.dialogText);
    panel.message->SetText(text);
    return panel;
}

Look::ButtonParts DialogPanel::AddButton(std::string name, std::string_view words, bool main) {
    constexpr float distance = 12;
    if (!buttons) {
        buttons = Rectangle::Create("Buttons", *Get<Rectangle>());
        auto& line = buttons->GetObject().Add<ButtonLine>();
        line.alignment = {1, 0.5f};
        line.padding.w = line.spacing = distance;
    }
    auto kind = main ? Look::ButtonKind::Main : Look::ButtonKind::Usual;
    auto parts = Look::AddButton(name, *buttons, words, nullptr, kind);
    parts.button->onClick.Add(*this, [this, name] {
        if (!IsShown()) return; // the click came from another device
        Close();
        onButton(name);
    });
    if (!backButton) backButton = parts.button;
    mainButton = parts.button;
    return parts;
}

DialogPanel::DialogPanel() {
    StateManager::appState.onChanged.Add(*this, [this](auto, auto) {
        if (open && (inMenuOnly || inTourOnly)) IsShown() ? Appear() : Disappear();
    });
}

bool DialogPanel::IsShown() const { return open && !(StateManager::IsMenu() ? inTourOnly : inMenuOnly); }

void DialogPanel::Open() {
    if (std::exchange(open, true) && IsLastActiveSibling()) return;
    GetObject().MoveToLastSibling();
    onOpened();
    if (IsShown()) Appear();
}

void DialogPanel::Appear() {
    lastChange = Time::Frame();
    if (auto* canvas = GetObject().GetAbove<PanelCanvas>(true)) canvas->Recentre();
    CanvasGroupFader::ShowPanel(GetObject());
    EventManager::onOpened();
    GazeControl::ResetGaze();
    if (!Pointers::Exists()) return;
    Pointers::Get().BeginKeysAnewIn(GetObject());
    if (!modal) return;
    selectedBefore = Pointers::Get().Selected();
    // A user who has opened the panel with keys goes on with them.
    bool withKeys = selectedBefore || Input::State().keysDown.any() || Input::State().gamepadSouth.down;
    if (withKeys) SelectWithKeys();
}

void DialogPanel::SelectWithKeys() {
    if (mainButton) Pointers::Get().Select(&mainButton->GetObject());
}

void DialogPanel::Close() {
    if (!std::exchange(open, false)) return;
    closesAt.reset();
    Disappear();
    onClosed();
}

void DialogPanel::Disappear() {
    lastChange = Time::Frame();
    Isolate(false);
    if (Pointers::Exists()) {
        Object* selected = Pointers::Get().Selected();
        if (selected && selected->IsBelow(GetObject())) Pointers::Get().Select(selectedBefore.Get());
    }
    CanvasGroupFader::HidePanel(GetObject());
}

void DialogPanel::Isolate(bool on) {
    bool before = std::exchange(isolating, on);
    if (!NodeObjects::rig || !(on || before)) return;
    NodeObjects::rig->SetPosition(on                       ? ViewDistances::isolatedPosition
                                  : StateManager::IsMenu() ? ViewDistances::menuPosition
                                                           : ViewDistances::tourPosition);
}

bool DialogPanel::EnterIsFree() {
    bool down = Input::Down(Key::Enter) || Input::Down(Key::KeypadEnter) || Input::State().gamepadSouth.down;
    return down && lastChange != Time::Frame() && !Pointers::Get().Selected();
}

void DialogPanel::Update() {
    if (closesAt && Time::Now() >= *closesAt) Close();
    if (!IsShown() || !IsLastActiveSibling()) return;
    auto* canvas = GetObject().GetAbove<PanelCanvas>();
    Isolate(isolateCamera && canvas && canvas->InWorld());
    AnswerKeys();
}

/// While nothing is selected, Enter presses the main button, and an arrow key selects it.
void DialogPanel::AnswerKeys() {
    if (!mainButton || !Pointers::Exists()) return;
    Pointers& pointers = Pointers::Get();
    if (pointers.Selected() || !pointers.KeysReach(mainButton->GetObject())) return;
    if (EnterIsFree())
        mainButton->OnSubmit();
    else if (AnyArrow())
        SelectWithKeys();
}

void DialogPanel::OnPointerClick(PointerEvent&) {
    if (Clickable()) Close();
}

Object* DialogPanel::Clickable() const { return !mainButton && dismissible ? &GetObject() : nullptr; }

void DialogPanel::SetTexts(const std::optional<std::string>& newTitle, const std::optional<std::string>& newMessage) {
    if (title && newTitle) Look::SetWords(*title, *newTitle);
    if (message && newMessage) message->SetText(*newMessage);
    if (progress && newMessage) progress->SetFill(PercentageIn(*newMessage).value_or(0));
}

void DialogPanel::CloseAfter(float seconds) {
    closesAt = seconds > 0 ? std::optional(Time::Now() + seconds) : std::nullopt;
}

bool DialogPanel::IsLastActiveSibling() const {
    const Object& object = GetObject();
    auto& siblings = object.Parent()->Children();
    return std::none_of(siblings.begin() + object.SiblingIndex() + 1, siblings.end(), [](Object* sibling) {
        auto* panel = sibling->Get<DialogPanel>();
        return panel && panel->IsShown();
    });
}

} // namespace lumora
