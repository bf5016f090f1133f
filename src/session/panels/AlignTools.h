#pragma once

#include "session/panels/UsersPanel.h"

namespace lumora {

class PanelCanvas;

/// The tools of a guided session, for guides and for visitors: over the screen; on the controller of a user who wears a
/// headset; or before a user there who points with bare hands or by looking. Nothing is built before there is a
/// session. RemoteControl decides which tools are shown.
class AlignTools : public Component, public Singleton<AlignTools> {
public:
    static void Build();
    void Awake() override;
    void Update() override;

private:
    enum class Stand { Screen, Hand, Room };
    void BuildTools();
    void BuildGuidePanel(Rectangle& tools);
    void BuildPlayerPanel(Rectangle& tools);
    void BuildJoinPanel(Rectangle& tools);
    void BuildResetScorePanel(Rectangle& tools);
    void BuildWatching(Rectangle& tools);
    static Stand WantedStand();
    void Align();
    void AlignToScreen();
    void AlignToController();
    void AlignToViewer();
    void Gather(float bars, glm::vec2 list);
    void PlaceBars(glm::vec2 corner);
    void MakeWayForSkin();
    void ShowWords(bool on);
    void ShowPointingTools();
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
    Ref<Label> watchedName, watchedPlace, timeLeft, lockWords;
    Ref<VRButton> menuButton, pointerButton, arrowsButton, ownResetButton;
    glm::vec2 barCorner{0};
    double nextLookAtSkin = 0, lastPress = 0;
    Stand stand = Stand::Screen;
    bool listIsAside = false, hasWords = true, inNewPlace = false, wantedToMove = false;
    float widthWithWords = 0, lockWordsWidth = 0, timeWidth = 0;
};

} // namespace lumora
