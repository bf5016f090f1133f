#pragma once

#include "ui/look/Look.h"

#include <functional>
#include <string>

namespace lumora {

// The buttons of the menu of tours. They stand beside a VRButton, and are repeated under their own names on the other
// devices of a guided session.

/// Opens a section. The button looks chosen while TourLists::currentMenu names that section.
class MenuButtonVR : public Component {
public:
    static MenuButtonVR& Create(Rectangle& parent, std::string menuItem, std::string_view words);
    /// For a button of another look.
    static MenuButtonVR& AddTo(VRButton& button, std::string menuItem);

    void Start() override;
    void Update() override;

    void OnClicked();
    Event<> onClicked;
    /// For a section that can't always be used, for example because it needs a connection.
    std::function<bool()> available;

private:
    void UpdateButton();
    void KeepWidth();

    std::string menuItem;
    /// The text and the typeface for which there is room.
    std::string measured;
    bool inList = false;
};

/// Opens a page: sets TourLists::currentPage, and looks chosen while that page shows.
class PageButton : public Component {
public:
    /// Pages count from 0, but the label counts from 1.
    static PageButton& Create(Rectangle& parent, int pageNumber);

    void Update() override;

    /// Does nothing for the page that is shown already.
    void OnClicked();
    Event<> onClicked;
    /// On: looking at the button does not turn the page.
    bool clickOnly = false;

private:
    int pageNumber = 0;
};

} // namespace lumora
