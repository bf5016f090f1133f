#pragma once

#include "foundation/ports/Port.h"
#include "state/tour/TourState.h"

#include <string_view>

namespace lumora {

/// Orders to the tour session, from the folders below it.
class Navigator : public Port<Navigator> {
public:
    virtual void OpenPanorama(std::string_view /*nodeId*/, std::string_view /*targetPan*/ = {},
                              bool /*reload*/ = false) {}
    /// `forceNode` comes before the tour's own start.
    virtual void StartTour(std::string_view /*address*/, TourType /*type*/, bool /*resetVisited*/,
                           std::string_view /*forceNode*/ = {}) {}
    virtual void RestartTour() {}
    virtual void ShowMenu(bool /*fade*/) {}
    virtual void HideMenu(bool /*fade*/) {}
    virtual void ShowTourDialog() {}
    virtual void QuitApp(std::string_view /*message*/, int /*seconds*/) {}
};

} // namespace lumora
