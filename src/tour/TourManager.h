#pragma once

#include "engine/scene/Component.h"
#include "state/tour/Navigator.h"
#include "tour/CircleGuard.h"
#include "tour/TourArrival.h"
#include "tour/TourFileLoader.h"

#include <string>
#include <string_view>

namespace lumora {

/// The tour session: opens tours from any address, leads from the menu into a tour and back, and knows what "back"
/// means. What is open stands in TourState and NodeState.
class TourManager : public Component, public Singleton<TourManager>, public Navigator {
public:
    /// Makes the session's object, with the loaders of tours and nodes. Once, when everything that is shown stands.
    /// It begins with `firstTour`; without one, as the edition says: with its own tour or with the menu.
    static TourManager& Build(std::string firstTour = {});

    explicit TourManager(std::string firstTour) : firstTour(std::move(firstTour)) {}
    void Awake() override;
    void Start() override;

    // Tours.
    /// `address` is a web address, a "file://" or "storage://" one, or a path below the folder for tours. Calls off a
    /// tour that is still loading. Where nothing can open, the user is told and stays where he is. NodeState::forceNode
    /// names the node to begin with, for this one tour.
    void StartTour(std::string_view address, TourType type, bool resetVisited, const TourXml* entry = nullptr) override;
    /// The same on behalf of the guided session, which comes first on a device that is led. NodeState::targetNodePan
    /// says where its first node is entered.
    void StartTourFromSession(std::string_view address, TourType type, bool resetVisited);
    /// The open tour from its start, as if nothing had been visited.
    void RestartTour() override;
    /// Reads the tour's files again and opens this node.
    void RestartTourAtNode(const std::string& nodeId);
    void RestartTourAtCurrentNode();
    /// Its file is being fetched or read.
    static bool IsTourComing();

    // Nodes.
    void OpenPanorama(std::string_view nodeId, std::string_view targetPan = {}, bool reload = false) override;
    void ReloadPanorama();
    void LoadFirstPano();

    // Menu and tour.
    /// An edition may do without the menu, or withhold it in the tour that starts by itself.
    static bool MenuAllowed();
    void ShowMenu(bool fade) override;
    void HideMenu(bool fade) override;
    void ToggleMenu();

    // Back, and out.
    /// The back button and the escape key: out of what is open on its own, else between menu and tour.
    void ExitIsolatedOrToggleMenu();
    /// What it asks the menu first: true when a panel was open there, and has been left.
    static inline std::function<bool()> leaveMenuPanel;
    void CloseIsolatedMedia();
    /// An edition, a tour and a node may each withhold the menu in a tour.
    static bool TourDialogAllowed();
    void ShowTourDialog() override;
    void HideTourDialog();
    void ToggleTourDialog();
    void ShowQuitDialog();
    void HideQuitDialog();
    void QuitApp(std::string_view message, int seconds) override;

private:
    void Open(std::string_view given, TourType type, bool resetVisited, bool fromSession);
    void CallOffLoading();
    /// When the internet is back.
    void CompleteNode();
    Routine AutoStartRoutine();
    void SplashFinished();
    /// Tells the other devices of a guided session to do the same.
    void Mirror(std::string_view description, std::string_view method) const;

    std::string firstTour;
    Ref<TourFileLoader> loader;
    TourArrival arrival;
    CircleGuard circleGuard;
};

} // namespace lumora
