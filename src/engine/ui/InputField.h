#pragma once

#include "engine/ui/KeyRepeat.h"
#include "engine/ui/Selectable.h"
#include "engine/ui/TextEditor.h"

namespace lumora {

/// Typed text, of one line or many. Keys go to the field while it is selected; places count bytes of the text.
class InputField : public Selectable, public PointerDrag {
public:
    using Content = TextEditor::Content;

    InputField();
    void Update() override;
    void LateUpdate() override;
    void OnDisable() override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;
    void OnSubmit() override;
    bool OnMove(glm::ivec2 direction) override;

    /// `newLabel` shows the text, `newPlaceholder` shows while the field is empty. The label may scroll within its
    /// parent, which clips it.
    void SetParts(Label& newLabel, Graphic* newPlaceholder = nullptr);
    Label* GetLabel() const { return label.Get(); }
    void SetContent(Content content);
    Content GetContent() const { return editor.content; }
    void SetMultiLine(bool on);
    /// The most letters that fit in; 0: no limit.
    void SetMaxLength(int letters) { editor.maxLength = letters; }

    const std::string& Text() const { return editor.Text(); }
    /// Letters that the kind of content does not allow are left out.
    void SetText(std::string_view newText, bool tell = true);

    /// Starts typing, with the caret at the end.
    void Activate();
    bool Active() const { return active; }

    // Puts in text as if it were typed: for an on-screen keyboard, and for pasting.
    void Insert(std::string_view typed);
    void DeleteBackward();
    size_t Caret() const { return editor.Caret(); }
    size_t Anchor() const { return editor.Anchor(); }
    void SetSelection(size_t newAnchor, size_t newCaret);

    /// The text was changed: by the user, or by code that tells.
    Event<const std::string&> onChanged;
    /// Typing begins and ends, and Enter was pressed in a single line.
    Event<const std::string&> onSelected, onEndEdit, onSubmit;

    /// The caret's colour; none: that of the text.
    std::optional<Colour> caretColour;
    Colour selectionColour{0x55 / 255.0f, 0x77 / 255.0f, 0x80 / 255.0f, 1};

private:
    void End();
    void Shortcuts();
    void DeleteKeys();
    void MoveCaret();
    /// The next place to the left or to the right, whichever way the script runs there.
    size_t Sideways(int direction) const;
    size_t Vertically(int direction) const;
    size_t LineEdge(bool end) const;
    void Change(const std::function<void()>& edit, bool tell = true);

    // The label shows dots for a password: its places differ from the text's.
    size_t ShownPlace(size_t place) const;
    size_t PlaceAt(glm::vec2 point) const;
    std::optional<size_t> PlaceAt(const PointerEvent& event) const;
    Rect CaretAt(size_t place) const { return label->CaretAt(ShownPlace(place)); }

    void ShowText();
    void ShowMarks();
    void KeepCaretInView();
    Plate& Mark(size_t number);
    void Put(Plate& mark, const Rect& place);

    TextEditor editor;
    Ref<Label> label;
    Ref<Graphic> placeholder;
    /// The caret, and what is selected. They lie behind the label and in the same place.
    Ref<Rectangle> marks;
    std::vector<Ref<Plate>> markPool;
    glm::vec2 labelPosition{0};
    KeyRepeat keys;
    bool active = false, marksChanged = false;
    double blinkStart = 0, lastPress = -1;
};

} // namespace lumora
