#pragma once

#include "ui/Look.h"
#include "ui/ScrollingText.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// One panel of the program's own: a question with its buttons, a notice, the menu in a tour. DialogManager knows it by
/// the name of its object.
class DialogPanel : public Component, public PointerClick {
public:
    /// Before the arrow keys turn the view.
    static constexpr int updateOrder = -10;

    void Update() override;
    /// A panel without buttons can be clicked away.
    void OnPointerClick(PointerEvent& event) override;

    /// Null where the panel has no such text.
    Ref<Label> title;
    Ref<ScrollingText> message;
    /// Fills with the percentage that the message names.
    Ref<Ring> progress;
    /// What Enter presses while nothing is selected, and what the back control presses.
    Ref<VRButton> mainButton, backButton;
    /// Nothing behind it can be used while it is open.
    bool modal = true;

    /// Adds a button to a row. It closes the panel, then tells `onButton`.
    Look::ButtonParts AddButton(std::string name, Rectangle& row, std::string_view words, bool main = false);
    Event<const std::string& /*the button's object's name*/> onButton;

    void Open();
    void Close();
    /// One that is still fading out is closed.
    bool IsOpen() const { return open; }
    Event<> onClosed;
    /// Texts that are not given stay. After so many seconds it closes by itself; 0: never.
    void SetDialog(const std::optional<std::string>& newTitle, const std::optional<std::string>& newMessage,
                   float timeout = 0);
    /// Whether no other open panel of its canvas lies over it.
    bool IsLastActiveSibling() const;

private:
    void SelectWithKeys();

    bool open = false;
    Ref<Object> selectedBefore;
    RoutineHandle closing;
};

} // namespace lumora
