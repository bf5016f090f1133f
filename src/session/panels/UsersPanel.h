#pragma once

#include "session/panels/UserBar.h"

namespace lumora {

/// The list of everybody in the session. Where an edition has no remote control, its users may slide it out of view.
class UsersPanel : public Component {
public:
    static UsersPanel& Build(Rectangle& canvas);
    void Update() override;

    /// In view, and how high the list may be before it scrolls.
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
    Ref<VRButton> handle;
    float room = 0;
    bool hideList = false;
};

} // namespace lumora
