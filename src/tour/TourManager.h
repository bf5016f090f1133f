#pragma once

#include "engine/scene/Component.h"
#include "state/tour/Navigator.h"
#include "tour/CircleGuard.h"
#include "tour/FirstTour.h"
#include "tour/NextTour.h"
#include "tour/TourArrival.h"
#include "tour/TourFileLoader.h"

#include <string>
#include <string_view>

namespace lumora {

/// The tour session: opens tours from any address, and leads from the menu into a tour and back. The open tour is
/// stored in TourState and NodeState.
class TourManager : public Component, public Singleton<TourManager>, public Navigator {
public:
    /// Makes the session's object, with the loaders of tours and nodes. Call this once, when all visible objects exist.
    /// The session begins with `firstTour`. Without one, the edition decides between a tour of its own and the menu.
    static TourManager& Build(std::string firstTour = {});

    void Awake() override;
    void Start() override;

    // Tours.
    /// A path without a scheme starts from the folder for tours. Calls off a tour that is still loading. The open tour
    /// is left only when this one can be opened: otherwise the user is told, and stays. `forceNode` has priority over
    /// the tour's own start node.
    void StartTour(const Address& tour, TourType type, bool resetVisited, std::string_view forceNode = {}) override;
    void OpenLinkedTour(const Address& tour, std::string_view forceNode, std::function<void(const Failure&)> tellAuthor,
                        FindTour find = {}) override;
    /// Leaves the open tour at once. `files`: those of the new one, if they have come already.
    void Open(const Address& asked, TourType type, bool resetVisited, TourArrival::Place first,
              const TourFiles* files = nullptr);
    /// Starts a tour for the guided session, which has priority on a device that is led. `targetPan` says where to look
    /// in its first node.
    void StartTourFromSession(const Address& tour, TourType type, bool resetVisited, std::string_view forceNode = {},
                              std::string_view targetPan = {});
    /// Restarts the open tour as if nothing had been visited, and its quiz. Where it can't be read, all stays as it is.
    void RestartTour() override;
    void OpenNewVersion(std::string_view address) override;
    void BeginAnew(std::function<bool()> nobodyCame) override;
    /// Reads the tour's files again and opens this node.
    void RestartTourAtNode(const std::string& nodeId);
    void RestartTourAtCurrentNode();
    /// Whether a tour's file is being fetched or read.
    static bool IsTourComing();
    void CallOffLoading();

    // Nodes.
    void OpenPanorama(std::string_view nodeId, std::string_view targetPan = {}, bool reload = false) override;
    /// Shows a place of the open tour where another user is, or to which this one returns.
    void OpenPanoramaFromSession(const std::string& nodeId, const std::string& targetPan);
    void ReloadPanorama(std::string_view targetPan = {});
    void LoadFirstPano();

    // Menu and tour.
    bool GiveUpTour(const std::string& reason) override;
    void ShowMenu(bool fade) override;
    void HideMenu() override;
    void ToggleMenu();

    // The menu in a tour, and the end. For the way back, see WayOut.
    /// Whether the menu may open in a tour: the edition, the tour and the node can each forbid it.
    static bool TourDialogAllowed();
    void ShowTourDialog() override;
    void ShowNearestMenu() override;
    bool HasMenu() const override;
    void HideTourDialog();
    void ToggleTourDialog();
    static bool IsTourDialogOpen();
    void ShowQuitDialog();
    void HideQuitDialog();
    void QuitApp(std::string_view message, int seconds) override;

private:
    bool MayStartTour(const Address& tour);
    /// Goes on with `open` when the tour has been read and has something to show at this node, or elsewhere. Otherwise
    /// the user is told, and `tellAuthor` gets the reason.
    void LeaveFor(const Address& tour, const std::string& node,
                  std::function<void(const Address&, const TourFiles&)> open,
                  std::function<void(const Failure&)> tellAuthor = {}, FindTour find = {});
    /// Opens a tour as soon as its package is installed, unless the user puts away the notice about that.
    Routine OpenWhenInstalled(Path tour, std::function<void()> open);
    /// Called when the internet is back.
    void CompleteNode();
    void SplashFinished();
    /// Makes the other devices of a guided session do the same.
    void Mirror(std::string_view description, std::string_view method) const;

    /// The address of a newer version that has replaced the open tour's files.
    std::string newVersion;
    RoutineHandle awaitingPackage;
    Ref<TourFileLoader> loader;
    Ref<NextTour> next;
    Ref<FirstTour> firstTour;
    TourArrival arrival;
    CircleGuard circleGuard;
};

} // namespace lumora
