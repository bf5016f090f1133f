#pragma once

#include "editions/zor/ZOR_PaginationController.h"
#include "library/MenuSheet.h"

#include <functional>
#include <string>

namespace lumora {

/// A screen of the menu with cards in pages, and everything around them.
struct ZOR_ListScreen {
    static ZOR_ListScreen Build(std::string name, Rectangle& canvas);

    /// Shows the header image in place of the first row of cards.
    void ShowHeaderImage(bool on) const;
    /// Shows a message instead of cards, with a button for what the user can do.
    void Tell(std::string_view heading, std::string_view text, std::string_view button,
              std::function<void()> onButton) const;
    void TellNothing() const;

    Ref<MenuSheet> sheet;
    Ref<ZOR_PaginationController> paginator;
    Ref<Label> title;
    /// The logo is shown before the title when it has a texture.
    Ref<Picture> logo, headerImage;
    Ref<VRButton> back, account;

private:
    Ref<Object> notice;
    Ref<Label> noticeHeading, noticeText;
    Ref<VRButton> noticeButton;
};

/// The screen for logging in and out, and for switching to the data on this device.
struct ZOR_LoginScreen {
    static ZOR_LoginScreen Build(Rectangle& canvas);

    /// Shows the progress of the login, or the reason why it has failed.
    void Tell(std::string_view words, bool failed = false) const;

    Ref<MenuSheet> sheet;
    Ref<VRInputField> username, password;
    Ref<Label> heading, status;
    Ref<VRButton> login, logout, mainMenu, offline, online;
};

} // namespace lumora
