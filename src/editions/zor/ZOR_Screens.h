#pragma once

#include "editions/zor/ZOR_PaginationController.h"
#include "library/MenuSheet.h"

#include <functional>
#include <string>

namespace lumora {

/// A screen of the menu with cards in pages, and what stands around them.
struct ZOR_ListScreen {
    static ZOR_ListScreen Build(std::string name, Rectangle& canvas);

    /// Stands above the first cards, and takes their row.
    void ShowHeaderImage(bool on) const;
    /// In place of cards: what is the matter, and the one thing to do about it.
    void Tell(std::string_view heading, std::string_view text, std::string_view button,
              std::function<void()> onButton) const;
    void TellNothing() const;

    Ref<MenuSheet> sheet;
    Ref<ZOR_PaginationController> paginator;
    Ref<Label> title;
    /// The logo stands before the title, once it has a texture.
    Ref<Picture> logo, headerImage;
    Ref<VRButton> back, account;

private:
    Ref<Object> notice;
    Ref<Label> noticeHeading, noticeText;
    Ref<VRButton> noticeButton;
};

/// The screen where viewers log in and out, and go over to what is kept on the device.
struct ZOR_LoginScreen {
    static ZOR_LoginScreen Build(Rectangle& canvas);

    /// How it goes, or why it does not.
    void Tell(std::string_view words, bool failed = false) const;

    Ref<MenuSheet> sheet;
    Ref<VRInputField> username, password;
    Ref<Label> heading, status;
    Ref<VRButton> login, logout, mainMenu, offline, online;
};

} // namespace lumora
