#pragma once

#include "ui/look/Look.h"
#include "ui/widgets/ScrollingText.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// A panel of the program: a question with its buttons, a notice, the menu in a tour. DialogManager finds it by the
/// name of its object.
class DialogPanel : public Component, public PointerClick, public ClickRelay, public KeyListener {
public:
    /// Before the arrow keys turn the view.
    static constexpr int updateOrder = -10;

    DialogPanel();
    /// Makes a closed panel, 480 wide, in the middle of the canvas. Texts are plain text or terms of LanguageTools. A
    /// panel without a text of its own shows the one that it gets when it opens.
    static DialogPanel& Create(std::string name, Rectangle& canvas, std::string_view heading, std::string_view text);

    void Update() override;
    /// A panel without buttons can be clicked away.
    void OnPointerClick(PointerEvent& event) override;
    Object* Clickable() const override;
    /// Keys go from button to button, and never rest on the ground between them.
    bool TakesKeys() const override { return false; }

    /// Null when the panel has no such text.
    Ref<Label> title;
    Ref<ScrollingText> message;
    /// Shows the percentage in the message.
    Ref<Ring> progress;
    /// The button that Enter presses while nothing is selected, and the one that the back control presses.
    Ref<VRButton> mainButton, backButton;
    /// On: nothing behind the open panel can be used.
    bool modal = true;
    /// Off: only the program closes it.
    bool dismissible = true;
    /// Outside its place the panel stays open, but is neither visible nor in the way.
    bool inMenuOnly = false, inTourOnly = false;
    /// On: in a headset, the viewer is taken out of the tour or the menu while the panel shows.
    bool isolateCamera = false;

    /// Adds a button at the right end of the last row; the first button also makes that row. The button closes the
    /// panel, then raises `onButton`.
    Look::ButtonParts AddButton(std::string name, std::string_view words, bool main = false);
    Event<const std::string& /*the button's object's name*/> onButton;

    void Open();
    void Close();
    /// A panel that is still fading out counts as closed.
    bool IsOpen() const { return open; }
    /// Whether the panel is open, and in its place.
    bool IsShown() const;
    Event<> onOpened, onClosed;
    /// Changes the texts that are given; the others stay.
    void SetTexts(const std::optional<std::string>& newTitle, const std::optional<std::string>& newMessage);
    /// Whether Enter was pressed in this frame for nobody: nothing is selected, and no panel has opened or closed by
    /// it. The main button of what is open takes it.
    static bool EnterIsFree();
    /// Replaces an earlier order to close; 0: the panel does not close by itself.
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
