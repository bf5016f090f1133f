/*
 * Builds panels and runs them while they are open. Create lays out a hidden panel with a title and
 * a scrolling message, and AddButton adds buttons that close it and then report their name. Open
 * and Close keep the `open` flag, the timer, the pointer's selection and the fade in step; each
 * does nothing when there is nothing to change. Update handles keys and the gamepad for the
 * uppermost open panel while nothing is selected.
 */
#include "ui/DialogPanel.h"

#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "foundation/Customization.h"
#include "ui/CanvasGroupFader.h"
#include "ui/PanelCanvas.h"

namespace lumora {

namespace {

bool AnyArrow() {
    glm::vec2 stick = Input::State().gamepadLeftStick;
    return Input::Down(Key::Left) || Input::Down(Key::Right) || Input::Down(Key::Up) || Input::Down(Key::Down) ||
           glm::length(stick) > 0.5f;
}

bool AnySubmit() {
    return Input::Down(Key::Enter) || Input::Down(Key::KeypadEnter) || Input::State().gamepadSouth.down;
}

/// 0 to 1 for "46%", in whatever sentence it stands.
std::optional<float> PercentageIn(std::string_view text) {
    // Takes the first percent sign and walks back over the digits before it: in "Loaded 46% so
    // far" `start` stops at the 4, and 46 / 100 gives 0.46.
    size_t sign = text.find('%'), start = sign;
    if (sign == std::string_view::npos) return {};
    while (start > 0 && std::isdigit(static_cast<unsigned char>(text[start - 1]))) start--;
    auto number = ReadInteger(text.substr(start, sign - start));
    return number ? std::optional(float(*number) / 100) : std::nullopt;
}

} // namespace

DialogPanel& DialogPanel::Create(std::string name, Rectangle& canvas, std::string_view heading, std::string_view text) {
    constexpr float width = 480;
    constexpr int mostLines = 18; // what a screen holds with a long heading
    Rectangle& place = Look::AddPanelColumn(std::move(name), canvas, width);
    Object& object = place.GetObject();
    // Hidden while it is being filled; Open shows it through the fader.
    object.SetActive(false);
    auto& panel = object.Add<DialogPanel>();
    Rectangle& top = *Look::AddRow("Top", place).Get<Rectangle>();
    panel.title = Look::AddText("Title", top, heading, Look::heading, Customization::Get().colorSettings.dialogTitle);
    panel.title->GetObject().Add<LayoutElement>().flexible.x = 1;
    panel.message = ScrollingText::Create("Message", place, Look::text, mostLines);
    panel.message->GetLabel().SetTint(Customization::Get().colorSettings.dialogText);
    panel.message->SetText(text);
    return panel;
}

Look::ButtonParts DialogPanel::AddButton(std::string name, std::string_view words, bool main) {
    constexpr float above = 12;
    // The row comes with the first button, so a panel without buttons has no empty space below its
    // message.
    if (!buttons) {
        LineLayout& row = Look::AddRow("Buttons", *Get<Rectangle>());
        row.alignment.x = 1;
        row.padding.w = above;
        buttons = row.Get<Rectangle>();
    }
    auto kind = main ? Look::ButtonKind::Main : Look::ButtonKind::Usual;
    auto parts = Look::AddButton(name, *buttons, words, nullptr, kind);
    // Closes first, so that a listener finds the panel closed and may open it again at once. The
    // name is captured by value because the parameter is gone by then.
    parts.button->onClick.Add(*this, [this, name] {
        Close();
        onButton(name);
    });
    // The first button becomes the back button and the latest the main one: after "No" and "Yes",
    // back presses No and Enter presses Yes. A single button is both. The flag `main` changes the
    // look, not this choice.
    if (!backButton) backButton = parts.button;
    mainButton = parts.button;
    return parts;
}

void DialogPanel::Open() {
    bool above = IsOpen() && IsLastActiveSibling();
    if (above) return;
    Object& object = GetObject();
    // Recentres just when the panel was closed. One that was open behind another is brought to the
    // front without moving the canvas.
    if (!std::exchange(open, true))
        if (auto* canvas = object.GetAbove<PanelCanvas>(true)) canvas->Recentre();
    object.MoveToLastSibling();
    CanvasGroupFader::ShowPanel(object);
    onOpened();
    if (!Pointers::Exists() || !modal) return;
    // Remembered before the main button is selected, so that Close can give the selection back.
    selectedBefore = Pointers::Get().Selected();
    // Who came with the keys goes on with them.
    bool withKeys = selectedBefore || Input::State().keysDown.any() || Input::State().gamepadSouth.down;
    if (withKeys) SelectWithKeys();
}

void DialogPanel::SelectWithKeys() {
    if (mainButton) Pointers::Get().Select(&mainButton->GetObject());
}

void DialogPanel::Close() {
    // A second call ends here, so onClosed is heard once for each opening, even when a button and
    // the timer both ask.
    if (!std::exchange(open, false)) return;
    // A timer left running would close the panel during a later opening.
    closing.Stop();
    if (Pointers::Exists()) {
        Object* selected = Pointers::Get().Selected();
        // Gives the selection back if it is still inside this panel; one that has moved elsewhere
        // stays there.
        if (selected && selected->IsBelow(GetObject())) Pointers::Get().Select(selectedBefore.Get());
    }
    CanvasGroupFader::HidePanel(GetObject());
    onClosed();
}

void DialogPanel::Update() {
    // Once something is selected this steps aside, so the first arrow press merely selects the
    // main button. The last test keeps Enter from answering a panel that lies under another.
    if (!open || !mainButton || !Pointers::Exists() || Pointers::Get().Selected() || !IsLastActiveSibling()) return;
    if (AnySubmit())
        mainButton->OnSubmit();
    else if (AnyArrow())
        SelectWithKeys();
}

void DialogPanel::OnPointerClick(PointerEvent&) {
    if (!mainButton) Close();
}

void DialogPanel::SetTexts(const std::optional<std::string>& newTitle, const std::optional<std::string>& newMessage) {
    if (title && newTitle) Look::SetWords(*title, *newTitle);
    if (message && newMessage) message->SetText(*newMessage);
    // A message without a percentage empties the ring.
    if (progress && newMessage) progress->SetFill(PercentageIn(*newMessage).value_or(0));
}

void DialogPanel::CloseAfter(float seconds) {
    // A new time replaces the old one; zero or less just cancels it.
    closing.Stop();
    if (seconds > 0) closing = After(seconds, [this] { Close(); });
}

bool DialogPanel::IsLastActiveSibling() const {
    const Object& object = GetObject();
    auto& siblings = object.Parent()->Children();
    // Looks at the siblings after this one and skips those that are closed or no panels: with A, B
    // and C in this order and C closed, B counts as the last.
    return std::none_of(siblings.begin() + object.SiblingIndex() + 1, siblings.end(), [](Object* sibling) {
        auto* panel = sibling->Get<DialogPanel>();
        return panel && panel->IsOpen();
    });
}

} // namespace lumora
