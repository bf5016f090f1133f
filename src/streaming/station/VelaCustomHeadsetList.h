#pragma once

#include "streaming/station/VelaCustomHeadsetButton.h"

namespace lumora {

class ManualHeadsetDialog;
class VelaConnectionManager;

/// The headsets that the guide can watch, in a panel that slides out at the left edge; in the menu it opens at the
/// right one, beside the tours.
class VelaCustomHeadsetList : public Component {
public:
    static VelaCustomHeadsetList& Build(Rectangle& canvas, VelaConnectionManager& connection,
                                        VelaHeadsetDiscovery& discovery, ManualHeadsetDialog& dialog);

    /// Connects this headset instead of the one that is watched now.
    void OnHeadsetButtonClick(const std::string& headset);
    /// Connects the headset at this address, which need not have announced itself.
    void ConnectTo(const std::string& address);
    /// Connects it a moment later, once it shows a picture, unless another is connected by then.
    Routine ConnectByItself(std::string address);
    /// Opens or closes the panel.
    void ToggleScrollView();

    void Update() override;

private:
    void BuildPanel(Rectangle& canvas);
    void MakeWayForSkin();
    void StandInTour();
    void StandInMenu();
    void GiveWay();
    void RefreshServerList();
    VelaCustomHeadsetButton& ButtonOf(const std::string& headset);
    void FitHeight();

    VelaConnectionManager* connection = nullptr;
    VelaHeadsetDiscovery* discovery = nullptr;
    ManualHeadsetDialog* dialog = nullptr;
    Ref<Rectangle> button, panel, scrollViewContent;
    Ref<Object> nobody;
    /// From the upper left.
    glm::vec2 placeInTour;
    double lastRefresh = 0, nextLook = 0;
    /// How often the guide has closed a picture, or begun a LIVE VIEW.
    int choices = 0;
    bool changed = true, isScrollViewVisible = false, standsInMenu = false;
};

} // namespace lumora
