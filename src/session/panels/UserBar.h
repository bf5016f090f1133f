#pragma once

#include "session/PlayerScript.h"
#include "ui/look/Look.h"

namespace lumora {

/// A visitor's row in the list: who it is, where, which way they look and what they do. A press opens what can be done
/// with them.
class UserBar : public Component {
public:
    /// How this device's user and the visitor are to each other.
    enum class Whereabouts {
        Here,      ///< the same place, or the same page of the menu
        SameTour,  ///< another place of the tour
        InMenu,    ///< one of the two is in the menu
        Elsewhere, ///< another tour
        Away,      ///< takes no part just now
    };
    static Whereabouts WhereIs(const PlayerScript& user, const PlayerScript& local);

    static UserBar& Create(Rectangle& list, PlayerScript& player);
    void Update() override;
    PlayerScript* Player() const { return player.Get(); }

    /// After a change of roles, of places, or of who is viewed.
    void UpdateButtons();
    void UpdateStatusIcons();
    void ShowScore();

    /// What can be done with the visitor. Of all rows, one is open at most.
    void ShowPanoInfo(bool enable);
    void TogglePanoInfo();

    // What the buttons do.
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
    void UpdateRadar();
    std::string PlaceName(Whereabouts where) const;
    std::vector<UserBar*> AllRows() const;

    Ref<PlayerScript> player;
    Look::ButtonParts userButton, liveViewButton, gotoPanoButton, guideButton, laserButton, scoreButton;
    Ref<Rectangle> panoInfoPanel, resetConfirm;
    Ref<Label> usernameText, placeText, scoreText, statusIcon;
    Ref<Ring> radar, radarView;
};

} // namespace lumora
