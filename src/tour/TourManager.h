#pragma once

#include "engine/scene/Component.h"
#include "tour/TourArrival.h"
#include "tour/state/Navigator.h"

#include <string>
#include <string_view>

namespace lumora {

/// The tour session: opens tours from any address, leads from the menu into a tour and back, and knows what "back"
/// means. What is open stands in TourState and NodeState.
class TourManager : public Component, public Singleton<TourManager>, public Navigator {
public:
    /// Makes the session's object, with the loaders of tours and nodes. Once, when everything that is shown stands.
    static TourManager& Build();

    void Awake() override;
    void Start() override;

    // Tours.
    /// `address` is a web address, a "file://" or "storage://" one, or a path below the folder for tours. Calls off a
    /// tour that is still loading. Where nothing can open, the user is told and stays where he is.
    void StartTour(std::string_view address, TourType type, bool resetVisited, const TourXml* entry = nullptr) override;
    /// The same on behalf of the guided session, which comes first on a device that is led.
    void StartTourFromSession(std::string_view address, TourType type, bool resetVisited);
    /// The open tour from its start, as if nothing had been visited.
    void RestartTour() override;
    /// Reads the tour's files again and opens this node.
    void RestartTourAtNode(const std::string& nodeId);
    void RestartTourAtCurrentNode();

    // Nodes.
    void OpenPanorama(std::string_view nodeId, std::string_view targetPan = {}, bool reload = false) override;
    void ReloadPanorama();
    void LoadFirstPano();

    // Menu and tour.
    void ShowMenu(bool fade) override;
    void HideMenu(bool fade) override;
    void ToggleMenu();

    // Back, and out.
    /// The back button and the escape key: out of what is open on its own, else between menu and tour.
    void ExitIsolatedOrToggleMenu();
    void CloseIsolatedMedia();
    void ShowTourDialog() override;
    void HideTourDialog();
    void ToggleTourDialog();
    void ShowQuitDialog();
    void HideQuitDialog();
    void QuitApp(std::string_view message, int seconds) override;

private:
    struct Request {
        std::string address;
        TourType type = TourType::Online;
        bool resetVisited = false, fromSession = false;
    };
    void Open(Request request);
    Routine AutoStartRoutine();
    void SplashFinished();

    TourArrival arrival;
};

} // namespace lumora
