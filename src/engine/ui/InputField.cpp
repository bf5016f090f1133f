/*
 * Lets the user edit text that a TextEditor holds and a Label shows. Selecting the field makes it
 * active; Update then turns keys into edits, and pointer presses and drags move the caret. Edits
 * pass through Change, which refreshes the label and tells listeners if the text differs. The
 * caret and selection are plates behind the label, placed in LateUpdate after the frame's edits.
 * Places count bytes of the real text and are converted where a password shows dots instead.
 */
#include "engine/ui/InputField.h"

#include "engine/base/Clock.h"
#include "engine/pointers/Pointers.h"
#include "engine/ui/PointerPlace.h"

namespace lumora {

namespace {

constexpr std::string_view dot = "•";
constexpr double blinkSeconds = 0.5, doublePressSeconds = 0.4;

bool Held(Key left, Key right) { return Input::Held(left) || Input::Held(right); }
bool ShiftHeld() { return Held(Key::LeftShift, Key::RightShift); }
bool CommandHeld() { return Held(Key::LeftControl, Key::RightControl) || Held(Key::LeftCommand, Key::RightCommand); }

} // namespace

InputField::InputField() {
    pressStays = true;
    ringShows = false; // the caret and the selected colours show already that keys go here
}

void InputField::SetParts(Label& newLabel, Graphic* newPlaceholder) {
    label = newLabel;
    placeholder = newPlaceholder;
    labelPosition = label->Place().Position();
    TextStyle style = label->Style();
    // Typed text is shown letter for letter, whatever tags it contains.
    style.tags = false;
    style.wrap = editor.multiLine;
    label->SetStyle(style);
    ShowText();
}

void InputField::SetContent(Content content) {
    editor.content = content;
    ShowText();
}

void InputField::SetMultiLine(bool on) {
    editor.multiLine = on;
    // The label's wrapping depends on this setting, so its style is set again.
    if (label) SetParts(*label, placeholder.Get());
}

void InputField::Change(const std::function<void()>& edit, bool tell) {
    std::string before = Text();
    edit();
    // Set even if the text stays the same, because an edit may only have moved the caret or the
    // selection.
    marksChanged = true;
    if (before == Text()) return;
    ShowText();
    if (tell) onChanged(Text());
}

void InputField::SetText(std::string_view newText, bool tell) {
    if (newText != Text()) Change([&] { editor.SetText(newText); }, tell);
}
void InputField::Insert(std::string_view typed) {
    Change([&] { editor.Insert(typed); });
}
void InputField::DeleteBackward() {
    Change([&] { editor.DeleteTo(editor.Places().Previous(Caret())); });
}
void InputField::SetSelection(size_t newAnchor, size_t newCaret) {
    Change([&] { editor.Select(newAnchor, newCaret); });
}

void InputField::Activate() {
    Pointers::Get().Select(&GetObject());
    // Comes after selecting, since OnSelect may have selected the whole text.
    SetSelection(Text().size(), Text().size());
}

void InputField::OnSelect() {
    Selectable::OnSelect();
    if (!CanInteract() || active) return;
    active = true;
    SetChosen(true);
    Input::Source().SetTyping(true);
    // A field reached by Tab begins with all its text selected, so that typing replaces it.
    if (Input::Down(Key::Tab)) editor.SelectAll();
    marksChanged = true;
    onSelected(Text());
}

void InputField::OnDeselect() {
    Selectable::OnDeselect();
    End();
}

void InputField::OnDisable() {
    Selectable::OnDisable();
    End();
}

void InputField::End() {
    // Deselecting and disabling both lead here, and only the first of them raises onEndEdit. The
    // flag must be off before ShowMarks, which then hides the marks and puts the label back.
    if (!std::exchange(active, false)) return;
    SetChosen(false);
    Input::Source().SetTyping(false);
    ShowMarks();
    onEndEdit(Text());
}

void InputField::OnPointerDown(PointerEvent& event) {
    Selectable::OnPointerDown(event);
    if (event.button != MouseButton::Left || !CanInteract()) return;
    Pointers::Get().Select(&GetObject());
    auto place = PlaceAt(event);
    if (!place) return;
    // Stores this press while reading the one before. The initial -1 keeps a first press at time 0
    // from counting as a second one.
    bool isSecond = Time::UnscaledNow() - std::exchange(lastPress, Time::UnscaledNow()) < doublePressSeconds;
    Change([&] {
        // A quick second press selects a word only where the first left the caret or selection.
        // Elsewhere it just moves the caret.
        if (isSecond && *place >= editor.SelectionStart() && *place <= editor.SelectionEnd())
            editor.SelectWord(*place);
        else
            editor.MoveTo(*place, ShiftHeld());
    });
}

void InputField::OnPotentialDrag(PointerEvent& event) { event.useDragThreshold = false; }

void InputField::OnDrag(PointerEvent& event) {
    auto place = active && event.button == MouseButton::Left ? PlaceAt(event) : std::nullopt;
    if (place) Change([&] { editor.MoveTo(*place, true); });
}

void InputField::OnSubmit() {
    if (!active) return;
    if (editor.multiLine) return Insert("\n");
    onSubmit(Text());
    // Asked again because a listener of onSubmit may have ended the typing already.
    if (active) Pointers::Get().Select(nullptr);
}

// Claims the directions that MoveCaret uses: sideways while active, up and down only with several
// lines.
bool InputField::OnMove(glm::ivec2 direction) { return active && (direction.x != 0 || editor.multiLine); }

void InputField::Update() {
    Selectable::Update();
    // What covers the field has the keys. Typing goes on once it has gone.
    if (!active || !Pointers::Get().KeysReach(GetObject())) return;
    // Escape ends typing but keeps what was typed; the old text is not restored.
    if (!CanInteract() || Input::Down(Key::Escape)) return Pointers::Get().Select(nullptr);
    if (!Input::State().typed.empty()) Insert(Input::State().typed);
    if (CommandHeld()) Shortcuts();
    DeleteKeys();
    MoveCaret();
}

void InputField::Shortcuts() {
    InputSource& system = Input::Source();
    bool secret = editor.content == Content::Password;
    if (keys.Acts(Key::A)) SetSelection(0, Text().size());
    if (keys.Acts(Key::V)) Insert(system.Clipboard());
    bool cut = keys.Acts(Key::X);
    // A password can be replaced by pasting, but never copied or cut.
    if (editor.Selected().empty() || secret || !(cut || keys.Acts(Key::C))) return;
    // Must come before the deletion, which takes the selected text away.
    system.SetClipboard(std::string(editor.Selected()));
    if (cut) DeleteBackward();
}

void InputField::DeleteKeys() {
    const Letters& places = editor.Places();
    bool byWord = CommandHeld();
    if (keys.Acts(Key::Backspace))
        Change([&] { editor.DeleteTo(byWord ? places.PreviousWord(Caret()) : places.Previous(Caret())); });
    if (keys.Acts(Key::Delete))
        Change([&] { editor.DeleteTo(byWord ? places.NextWord(Caret()) : places.Next(Caret())); });
}

void InputField::MoveCaret() {
    auto moveTo = [&](size_t place) { Change([&] { editor.MoveTo(place, ShiftHeld()); }); };
    if (keys.Acts(Key::Left)) moveTo(Sideways(-1));
    if (keys.Acts(Key::Right)) moveTo(Sideways(1));
    if (keys.Acts(Key::Home)) moveTo(LineEdge(false));
    if (keys.Acts(Key::End)) moveTo(LineEdge(true));
    if (!editor.multiLine) return;
    if (keys.Acts(Key::Up)) moveTo(Vertically(1));
    if (keys.Acts(Key::Down)) moveTo(Vertically(-1));
}

size_t InputField::Sideways(int direction) const {
    const Letters& places = editor.Places();
    size_t next = places.Next(Caret()), previous = places.Previous(Caret());
    if (label) {
        // The script runs towards the side on which the next letter stands.
        size_t first = next == Caret() ? previous : Caret(), second = next == Caret() ? Caret() : next;
        Rect here = CaretAt(first), there = CaretAt(second);
        // In a script that runs to the left, the next place may stand at x 40 and the caret at 50.
        // Left then means forward. Places on different lines say nothing about the direction, so
        // they are not compared.
        if (here.min.y == there.min.y && there.min.x < here.min.x) direction = -direction;
    }
    bool forward = direction > 0;
    // Without Shift, an arrow key first collapses a selection to its edge on that side, instead of
    // stepping from the caret.
    if (Caret() != Anchor() && !ShiftHeld()) return forward ? editor.SelectionEnd() : editor.SelectionStart();
    if (CommandHeld()) return forward ? places.NextWord(Caret()) : places.PreviousWord(Caret());
    return forward ? next : previous;
}

size_t InputField::Vertically(int direction) const {
    if (!label) return Caret();
    Rect here = CaretAt(Caret());
    // Looks one caret height away, with y upwards: a caret 20 high and centred at y 50 asks for
    // the place at y 70 when going up.
    return PlaceAt(here.Centre() + glm::vec2(0, here.size.y * float(direction)));
}

size_t InputField::LineEdge(bool end) const {
    // A single line, or the command key, makes Home and End go to the ends of the whole text.
    if (!editor.multiLine || CommandHeld() || !label) return end ? Text().size() : 0;
    constexpr float farAway = 1e5f;
    float line = CaretAt(Caret()).Centre().y;
    size_t left = PlaceAt(glm::vec2(-farAway, line)), right = PlaceAt(glm::vec2(farAway, line));
    // In a line that runs to the left, its beginning lies at the right, so the places are compared
    // rather than the sides.
    return end ? std::max(left, right) : std::min(left, right);
}

size_t InputField::ShownPlace(size_t place) const {
    // Counts letters, then bytes of dots. The dot takes three bytes in UTF-8, so the caret after a
    // two-byte "é" is at place 2 in the text and 3 in the label.
    return editor.content == Content::Password ? editor.Places().Number(place) * dot.size() : place;
}

size_t InputField::PlaceAt(glm::vec2 point) const {
    size_t shown = label->IndexAt(point);
    // The way back from ShownPlace: place 6 among the dots is letter 2, whose byte place the
    // editor looks up.
    return editor.content == Content::Password ? editor.Places().Place(shown / dot.size()) : shown;
}

std::optional<size_t> InputField::PlaceAt(const PointerEvent& event) const {
    auto point = label ? PlaceIn(label->Place(), event) : std::nullopt;
    return point ? std::optional(PlaceAt(*point)) : std::nullopt;
}

void InputField::ShowText() {
    if (placeholder) placeholder->GetObject().SetActive(Text().empty());
    if (!label) return;
    std::string dots;
    if (editor.content == Content::Password)
        for (size_t i = 0; i < editor.Places().Count(); i++) dots += dot;
    label->SetText(editor.content == Content::Password ? dots : Text());
    marksChanged = true;
    // While active, LateUpdate places the marks once for all edits of the frame. An idle field
    // gets no such update, so it is done here.
    if (!active) ShowMarks();
}

void InputField::LateUpdate() {
    if (!active || !label) return;
    if (std::exchange(marksChanged, false)) {
        // Restarts the blinking at each change, so that the caret is lit while someone types or
        // moves it.
        blinkStart = Time::UnscaledNow();
        ShowMarks();
    }
    // Lit for the first half of each second: still at 0.3 after a change, dark at 0.7, lit again
    // at 1.2.
    bool lit = std::fmod(Time::UnscaledNow() - blinkStart, 2 * blinkSeconds) < blinkSeconds;
    Mark(0).GetObject().SetActive(lit);
}

void InputField::ShowMarks() {
    if (!label) return;
    // Marks are hidden and used again rather than destroyed, so a shorter selection leaves no old
    // boxes on show.
    for (auto& mark : markPool)
        if (mark) mark->GetObject().SetActive(false);
    // A text that nobody is typing shows its beginning.
    if (!active) return void(label->Place().SetPosition(labelPosition));
    KeepCaretInView();
    constexpr float caretWidth = 2;
    Rect caret = CaretAt(Caret());
    // Centred on the place between two letters: a caret at x 30 covers 29 to 31.
    Put(Mark(0), {caret.min - glm::vec2(caretWidth / 2, 0), {caretWidth, caret.size.y}});
    Mark(0).SetTint(caretColour.value_or(label->Style().colour * label->Tint()));
    size_t number = 1;
    for (const Rect& box : label->BoxesOf(ShownPlace(editor.SelectionStart()), ShownPlace(editor.SelectionEnd()))) {
        Mark(number).SetTint(selectionColour);
        Put(Mark(number++), box);
    }
}

// Number 0 is the caret, and those from 1 on are the boxes of the selection. Missing marks are
// made on demand.
Plate& InputField::Mark(size_t number) {
    if (!marks) {
        Object& text = label->GetObject();
        marks = Rectangle::Create("Marks", *text.Parent());
        // Takes the label's own index among its siblings, which puts the marks before it and so
        // behind the text.
        marks->GetObject().SetSiblingIndex(text.SiblingIndex());
        marks->GetObject().Add<LayoutElement>().ignore = true;
    }
    while (markPool.size() <= number) {
        Plate& mark =
            Rectangle::Create(fmt::format("Mark-{}", markPool.size()), marks->GetObject()).GetObject().Add<Plate>();
        mark.pointerTarget = false;
        markPool.push_back(mark);
    }
    return *markPool[number];
}

void InputField::Put(Plate& mark, const Rect& place) {
    // Measures from the label's lower left corner: a box at x -80 in a label that begins at -100
    // lies 20 from the edge of the marks.
    mark.Place().Pin({0, 0}, place.min - label->Place().Local().min, place.size);
    mark.GetObject().SetActive(true);
}

void InputField::KeepCaretInView() {
    // A text that is too long moves within the place that its label was given; one that fits stays in place.
    Rectangle& text = label->Place();
    Rect home = text.Local(), caret = CaretAt(Caret()), first = CaretAt(0), last = CaretAt(Text().size());
    glm::vec2 low = glm::min(first.min, last.min), high = glm::max(first.Max(), last.Max());
    glm::vec2 shift = text.Position() - labelPosition;
    for (int axis : {0, 1}) {
        float least = home.Max()[axis] - high[axis], most = home.min[axis] - low[axis];
        float toCaret = std::max(home.min[axis] - caret.min[axis] - shift[axis], 0.0f) +
                        std::min(home.Max()[axis] - caret.Max()[axis] - shift[axis], 0.0f);
        // With a place from 0 to 100, text up to 150 and the caret's end at 150, the shift may lie
        // between -50 and 0, and the caret asks for -50. Text that ends at 60 gives the limits 40
        // and 0, which have crossed, so it is not shifted.
        shift[axis] = least >= most ? 0 : std::clamp(shift[axis] + toCaret, least, most);
    }
    text.SetPosition(labelPosition + shift);
    // Called for its side effect: it creates the holder of the marks, which the next lines use.
    Mark(0);
    marks->SetAnchors(text.AnchorMin(), text.AnchorMax()).SetPivot(text.Pivot());
    marks->SetPosition(text.Position()).SetSizeOffset(text.SizeOffset());
}

} // namespace lumora
