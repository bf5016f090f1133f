#pragma once

#include "session/RemoteControl.h"
#include "session/panels/UsersPanel.h"

namespace lumora {

class PanelCanvas;

/// The tools of a guided session, for guides and for visitors: over the screen; on the controller of a user who wears a
/// headset; or before a user there who points with bare hands or by looking. Nothing is built before there is a
/// session. RemoteControl does what the buttons are for.
class AlignTools : public Component, public Singleton<AlignTools> {
public:
    static void Build();
    /// Shows the tools that fit the session's mode and this user's role. Call this when one of them has changed: the
    /// list of users stays as its user has left it until then.
    static void ShowModePanels(RemoteControl::ServerMode mode);
    void ToggleUserPanel();
    /// Opens or closes the question whether this user's points may go.
    void AskToResetScore(bool on);
    /// The bar with a guide's tools; null before there is a session.
    const Rectangle* GuideBar() const { return guidePanel.Get(); }
    void Awake() override;
    void Update() override;

private:
    enum class Stand { Screen, Hand, Room };
    /// What guides and visitors have alike.
    struct CommonButtons {
        /// Null where the edition allows no microphones.
        Ref<VRButton> microphone;
        Ref<VRButton> speaker, userList;
    };
    void BuildTools();
    void BuildGuidePanel(Rectangle& tools);
    void BuildPlayerPanel(Rectangle& tools);
    void BuildJoinPanel(Rectangle& tools);
    void BuildResetScorePanel(Rectangle& tools);
    void BuildWatching(Rectangle& tools);
    void AddCommonButtons(Rectangle& bar, CommonButtons& buttons);
    static Stand WantedStand();
    void Align();
    void AlignToScreen();
    void PlaceList();
    void AlignToController();
    void AlignToViewer();
    void Gather(float bars, glm::vec2 list);
    void PlaceBars(glm::vec2 corner);
    const Rectangle* ShownBar() const;
    void MakeWayForSkin();
    void ShowWords(bool on);
    void ShowWhatIsOn();
    void ShowPointingTools(const PlayerScript& user);
    bool HasRoom(const Label& words, float& width) const;
    void ShowVisitorsTools();
    void ShowWhomWeWatch();
    bool IsNarrow() const;
    void PutListAside();
    bool MouseHoldsBars() const;
    bool WatchingStandsAbove() const;
    void TellWhatIsTaken() const;

    /// The parents of all tools.
    Ref<Rectangle> remoteCanvas, screen;
    Ref<CanvasGroup> remoteFadeGroup;
    Ref<Rectangle> guidePanel, playerPanel, joinPanel, resetScorePanel, watching;
    Ref<UsersPanel> userPanel;
    /// Tells a visitor why nothing else answers.
    Ref<Rectangle> lockSign;
    Ref<PlayerScript> shownVisitor;
    Ref<Label> watchedName, watchedPlace, points, timeLeft, lockWords;
    Ref<VRButton> menuButton, followMeButton, lockButton, pointerButton, arrowsButton, ownResetButton;
    CommonButtons guideButtons, playerButtons;
    glm::vec2 barCorner{0};
    double nextLookAtSkin = 0, lastPress = 0;
    Stand stand = Stand::Screen;
    bool listInCorner = true, listIsAside = false, hasWords = true, inNewPlace = false, wantedToMove = false;
    float widthWithWords = 0, lockWordsWidth = 0, timeWidth = 0;
};

} // namespace lumora
