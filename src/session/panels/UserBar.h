#pragma once

#include "session/PlayerScript.h"
#include "ui/look/Look.h"

namespace lumora {

/// A visitor's row in the list: name, place, direction of view and state. A press opens the actions for the visitor.
class UserBar : public Component {
public:
    /// The visitor's place compared with that of this device's user.
    enum class Whereabouts {
        Here,      ///< the same place, or the same page of the menu
        SameTour,  ///< another place of the same tour
        InMenu,    ///< one of the two users is in the menu
        Elsewhere, ///< another tour
        Away,      ///< takes no part at present
    };
    static Whereabouts WhereIs(const PlayerScript& user, const PlayerScript& local);

    static UserBar& Create(Rectangle& list, PlayerScript& player);
    void Update() override;
    PlayerScript* Player() const { return player.Get(); }

    /// Call this after a change of roles, of places, or of the viewed user.
    void UpdateButtons();
    void UpdateStatusIcons();
    void ShowName();
    void ShowScore();

    /// Shows the actions for the visitor. They are open in only one row at a time.
    void ShowPanoInfo(bool enable);
    void TogglePanoInfo();

    // Functions of the buttons.
    void ToggleGuide();
    void ToggleLaser();
    void ToggleViewUser();
    void GotoPlayerPanorama();
    void ResetScoreRequest();
    void ResetScore();
    void CloseResetRequest();

private:
    void BuildRow(Rectangle& column);
    void BuildRadar(Rectangle& row);
    void BuildInfo(Rectangle& column);
    void BuildResetConfirm(Rectangle& column);
    Routine ScrollToAll();
    void UpdateRadar();
    std::string PlaceName(Whereabouts where) const;
    std::vector<UserBar*> AllRows() const;

    Ref<PlayerScript> player;
    Look::ButtonParts userButton, liveViewButton, gotoPanoButton, guideButton, laserButton, scoreButton;
    Ref<Rectangle> panoInfoPanel, resetConfirm;
    Ref<Label> usernameText, placeText, scoreText, guideSign, statusIcon;
    Ref<Ring> radar, radarView;
};

} // namespace lumora
