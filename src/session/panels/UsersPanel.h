#pragma once

#include "session/panels/UserBar.h"

namespace lumora {

/// The list of all users in the session. In an edition without remote control, users may slide it out of view.
class UsersPanel : public Component {
public:
    static UsersPanel& Build(Rectangle& canvas);
    void Update() override;

    /// The height of the list above which it scrolls.
    void SetRoom(float height) { room = height; }
    void ToggleUserListPosition();

    static constexpr float width = 344;

private:
    void BuildHeader(Rectangle& panel);
    void BuildList(Rectangle& panel);
    void Listen();
    void AddUserBar(PlayerScript& player);
    void RemoveUserBar(PlayerScript& player);
    UserBar* RowOf(const PlayerScript& player) const;
    void CountVisitors();

    Ref<Rectangle> userList, view;
    Ref<Label> heading;
    Ref<VRButton> handle, microphonesButton, soundsButton;
    float room = 0;
    bool hideList = false;
};

} // namespace lumora
