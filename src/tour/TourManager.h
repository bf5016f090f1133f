#pragma once

#include "engine/scene/Component.h"
#include "state/tour/Navigator.h"
#include "tour/CircleGuard.h"
#include "tour/TourArrival.h"
#include "tour/TourFileLoader.h"

#include <string>
#include <string_view>

namespace lumora {

/// The tour session: opens tours from any address, leads from the menu into a tour and back, and decides what "back"
/// means. The open tour is stored in TourState and NodeState.
class TourManager : public Component, public Singleton<TourManager>, public Navigator {
public:
    /// Makes the session's object, with the loaders of tours and nodes. Call this once, when all visible objects exist.
    /// The session begins with `firstTour`. Without one, the edition decides between a tour of its own and the menu.
    static TourManager& Build(std::string firstTour = {});

    explicit TourManager(std::string firstTour) : firstTour(std::move(firstTour)) {}
    void Awake() override;
    void Start() override;

    // Tours.
    /// `address` is a web address, a "file://" or "storage://" one, or a path below the folder for tours. Calls off a
    /// tour that is still loading. When nothing can be opened there, the user is told and stays in the present tour.
    /// `forceNode` has priority over the tour's own start node.
    void StartTour(std::string_view address, TourType type, bool resetVisited,
                   std::string_view forceNode = {}) override;
    /// Starts a tour for the guided session, which has priority on a device that is led. `targetPan` says where to look
    /// in its first node.
    void StartTourFromSession(std::string_view address, TourType type, bool resetVisited,
                              std::string_view forceNode = {}, std::string_view targetPan = {});
    /// Restarts the open tour as if nothing had been visited.
    void RestartTour() override;
    /// Reads the tour's files again and opens this node.
    void RestartTourAtNode(const std::string& nodeId);
    void RestartTourAtCurrentNode();
    /// Whether a tour's file is being fetched or read.
    static bool IsTourComing();
    void CallOffLoading();

    // Nodes.
    void OpenPanorama(std::string_view nodeId, std::string_view targetPan = {}, bool reload = false) override;
    void ReloadPanorama(std::string_view targetPan = {});
    void LoadFirstPano();

    // Menu and tour.
    void ShowMenu(bool fade) override;
    void HideMenu(bool fade) override;
    void ToggleMenu();

    // The way back, and out.
    /// Reacts to the back button and the escape key: leaves an open medium or dialog, else switches between menu and
    /// tour.
    void ExitIsolatedOrToggleMenu();
    /// Set by the menu: leaves a panel that is open there. True when there was one.
    static inline std::function<bool()> leaveMenuPanel;
    /// Closes all that the user has opened over the place, but neither questions nor messages.
    void CloseAllOpened();
    void CloseIsolatedMedia();
    /// Whether the menu may open in a tour: the edition, the tour and the node can each forbid it.
    static bool TourDialogAllowed();
    void ShowTourDialog() override;
    void HideTourDialog();
    void ToggleTourDialog();
    void ShowQuitDialog();
    void HideQuitDialog();
    void QuitApp(std::string_view message, int seconds) override;

private:
    void Open(std::string_view given, TourType type, bool resetVisited, TourArrival::Place first);
    void Restart(bool resetVisited, const std::string& forceNode = {});
    /// Called when the internet is back.
    void CompleteNode();
    Routine AutoStartRoutine();
    void SplashFinished();
    /// Makes the other devices of a guided session do the same.
    void Mirror(std::string_view description, std::string_view method) const;

    std::string firstTour;
    Ref<TourFileLoader> loader;
    TourArrival arrival;
    CircleGuard circleGuard;
};

} // namespace lumora
