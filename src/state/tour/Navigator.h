#pragma once

#include "engine/net/Http.h"
#include "engine/scene/Routine.h"
#include "foundation/ports/Port.h"
#include "state/tour/TourState.h"

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

/// Orders to the tour session, from the folders below it.
class Navigator : public Port<Navigator> {
public:
    virtual void OpenPanorama(std::string_view /*nodeId*/, std::string_view /*targetPan*/ = {},
                              bool /*reload*/ = false) {}
    /// `forceNode` comes before the tour's own start.
    virtual void StartTour(const Address& /*tour*/, TourType /*type*/, bool /*resetVisited*/,
                           std::string_view /*forceNode*/ = {}) {}
    /// Replaces the address of a page or folder by that of its tour, and gives the tour's file as it has come, or the
    /// reason why there is none. No address: the tour is no longer wanted, or its user knows already.
    using FindTour = std::function<Routine(Address& tour, HttpResponse& file)>;
    /// For a mark or a script that leads to another tour: the open one is left only when the other one can be opened.
    /// Otherwise the user is told, and `tellAuthor` gets the reason.
    virtual void OpenLinkedTour(const Address& tour, std::string_view forceNode,
                                std::function<void(const Failure&)> /*tellAuthor*/, FindTour /*find*/ = {}) {
        StartTour(tour, TourType::Storage, false, forceNode);
    }
    virtual void RestartTour() {}
    /// Call this when the files of the open tour have been replaced by those of a newer version, which begins with the
    /// file at this address.
    virtual void OpenNewVersion(std::string_view /*address*/) {}
    /// For the next visitor: the first tour at its start, read anew, with nothing open. `nobodyCame` is asked when its
    /// file has come.
    virtual void BeginAnew(std::function<bool()> /*nobodyCame*/) {}
    /// For a tour that has just been opened and shows nothing: leads to the menu, and tells the user the reason. False
    /// where there is no menu.
    virtual bool GiveUpTour(const std::string& /*reason*/) { return false; }
    virtual void ShowMenu(bool /*fade*/) {}
    virtual void HideMenu() {}
    /// The open tour's menu, if it has one.
    virtual void ShowTourDialog() {}
    /// The same, or else the list of all tours. HasMenu: one of the two may open.
    virtual void ShowNearestMenu() {}
    virtual bool HasMenu() const { return false; }
    virtual void QuitApp(std::string_view /*message*/, int /*seconds*/) {}
};

} // namespace lumora
