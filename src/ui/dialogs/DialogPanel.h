#pragma once

#include "ui/look/Look.h"
#include "ui/widgets/ScrollingText.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// One panel of the program's own: a question with its buttons, a notice, the menu in a tour. DialogManager knows it by
/// the name of its object.
class DialogPanel : public Component, public PointerClick, public KeyListener {
public:
    /// Before the arrow keys turn the view.
    static constexpr int updateOrder = -10;

    DialogPanel();
    /// A closed one, 480 wide, in the middle of the canvas. Words are plain text or terms of LanguageTools; without
    /// any of its own the panel shows what it is given when it opens.
    static DialogPanel& Create(std::string name, Rectangle& canvas, std::string_view heading, std::string_view text);

    void Update() override;
    /// A panel without buttons can be clicked away.
    void OnPointerClick(PointerEvent& event) override;
    /// Keys go from button to button, and never rest on the ground between them.
    bool TakesKeys() const override { return false; }

    /// Null where the panel has no such text.
    Ref<Label> title;
    Ref<ScrollingText> message;
    /// Fills with the percentage that the message names.
    Ref<Ring> progress;
    /// What Enter presses while nothing is selected, and what the back control presses.
    Ref<VRButton> mainButton, backButton;
    /// Nothing behind it can be used while it is open.
    bool modal = true;
    /// Off: only the program closes it.
    bool dismissible = true;
    /// Elsewhere it stays open, but is neither seen nor in the way.
    bool inMenuOnly = false, inTourOnly = false;
    /// In a headset the viewer is taken out of the tour or the menu while it shows.
    bool isolateCamera = false;

    /// At the right end of the last row, which is made with the first one. It closes the panel, then tells `onButton`.
    Look::ButtonParts AddButton(std::string name, std::string_view words, bool main = false);
    Event<const std::string& /*the button's object's name*/> onButton;

    void Open();
    void Close();
    /// One that is still fading out is closed.
    bool IsOpen() const { return open; }
    /// Open, and where it belongs.
    bool IsShown() const;
    Event<> onOpened, onClosed;
    /// Texts that are not given stay.
    void SetTexts(const std::optional<std::string>& newTitle, const std::optional<std::string>& newMessage);
    /// In place of an earlier order to close; 0: not by itself.
    void CloseAfter(float seconds);
    /// Whether no other panel of its canvas lies over it.
    bool IsLastActiveSibling() const;

private:
    void Appear();
    void Disappear();
    void Isolate(bool on);
    void AnswerKeys();
    void SelectWithKeys();

    bool open = false, isolating = false;
    std::optional<double> closesAt;
    Ref<Object> selectedBefore;
    Ref<Rectangle> buttons;
};

} // namespace lumora
