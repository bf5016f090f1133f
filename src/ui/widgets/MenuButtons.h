#pragma once

#include "ui/look/Look.h"

#include <functional>
#include <string>

namespace lumora {

// The buttons of the screen of tours. Each stands beside a VRButton, and is repeated under its own name on the other
// devices of a guided session.

/// Opens a section, and looks chosen while TourLists::currentMenu names it.
class MenuButtonVR : public Component {
public:
    static MenuButtonVR& Create(Rectangle& parent, std::string menuItem, std::string_view words);
    /// On a button of another look.
    static MenuButtonVR& AddTo(VRButton& button, std::string menuItem);

    void Start() override;
    void Update() override;

    void OnClicked();
    Event<> onClicked;
    /// For a section that cannot always be used, such as one that needs a connection.
    std::function<bool()> available;

private:
    void UpdateButton();

    std::string menuItem;
    bool inList = false;
};

/// Makes its page TourLists::currentPage, and looks chosen while it is.
class PageButton : public Component {
public:
    /// Pages count from 0, and show from 1.
    static PageButton& Create(Rectangle& parent, int pageNumber);

    void Update() override;

    /// Nothing happens on the page that is shown.
    void OnClicked();
    Event<> onClicked;
    /// Looking at it turns no page.
    bool clickOnly = false;

private:
    int pageNumber = 0;
};

} // namespace lumora
