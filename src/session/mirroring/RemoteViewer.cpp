#include "session/mirroring/RemoteViewer.h"

#include "engine/base/Texts.h"
#include "engine/sound/SoundMixer.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "library/MainMenu.h"
#include "library/TourMemory.h"
#include "session/TourPlaces.h"
#include "session/joining/CustomNetworkDiscovery.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourLists.h"
#include "state/tour/TourState.h"
#include "ui/canvases/Fades.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/GazeControl.h"

namespace lumora {

void RemoteViewer::ShowStatus(std::string_view text) const {
    if (auto* label = remoteStatusText ? remoteStatusText->Get<Label>() : nullptr) label->SetText(text);
}

void RemoteViewer::FreezeTime() {
    if (std::exchange(timeFrozen, true)) return;
    volume = std::exchange(SoundMixer::Get().masterVolume, 0.0f);
    bool connected = GuidedSession::Get().Status().joined;
    ShowStatus(LanguageTools::GetTranslation(connected ? "RemoteViewer/Held" : "RemoteViewer/Connecting"));
    FadeToBlack(0, 0, "remote");
}

void RemoteViewer::LateUpdate() {
    if (StateManager::fadeState != FadeState::Black) FadeToBlack(0, 0, "remote");
    if (float& now = SoundMixer::Get().masterVolume; now > 0) volume = std::exchange(now, 0.0f);
}

void RemoteViewer::UnfreezeTime() {
    if (!std::exchange(timeFrozen, false)) return;
    if (auto* mixer = SoundMixer::Instance()) mixer->masterVolume = volume;
    ShowStatus("");
    if (!NodeState::nodesLoading) FadeFromBlack(0, 0, "remote");
}

std::string RemoteViewer::CreateBaseString() {
    std::string line = "SB";
    auto add = [&](std::string_view key, std::string_view value) {
        line += fmt::format("|{}={}", key, Replace(std::string(value), "|", ":"));
    };
    auto addFlag = [&](std::string_view key, bool value) { add(key, value ? "True" : "False"); };
    add("PC", Customization::Get().appSettings.projectCode);
    add("ID", IdOfVisitor());
    add("VE", std::to_string(AppInfo::appVersionCode));
    addFlag("MS", StateManager::IsMenu());
    add("MC", TourLists::currentMenu);
    add("HV", preferences.hotspotsMarkVisitedPanoramas.Text());
    add("HM", preferences.hotspotsAddMenuHotspot.Text());
    add("HA", preferences.hotspots3dArrows.Text());
    add("HH", preferences.hotspots3dArrowsHorizontal.Text());
    add("HC", preferences.showCompass.Text());
    add("HP", preferences.nodePreviews.Text());
    add("HF", preferences.nodeThumbnails.Text());
    add("GT", WriteFixed(preferences.gazeTimer.Get(), 1));
    add("GD", preferences.hideSettings.Text());
    add("GF", preferences.showFavOnly.Text());
    add("SB", preferences.backButtonTourMenu.Text());
    add("FI", SharedTourAddress(TourState::currentTourXml));
    add("LP", ControllerHandler::ActiveControllerName());
    addFlag("LH", ControllerHandler::controllerHide);
    addFlag("UG", GazeControl::timerActive);
    add("NO", NodeState::currentTourNode);
    add("TP", NodeState::targetNodePan);
    add("PR", WriteNumber(NodeState::currentNorthPan));
    add("RR", WriteNumber(NodeState::currentRigPanTour));
    return line + "|";
}

void RemoteViewer::ReceiveTourJSON(std::string_view menuName, std::string_view tourJSON) {
    struct Section {
        std::string_view name;
        TourList& list;
        void (MainMenu::*show)();
    };
    static const Section sections[] = {{"Favorites", TourLists::xmlFilesFavorites, &MainMenu::GetFavorites},
                                       {"Online", TourLists::xmlFilesOnline, &MainMenu::GetOnline},
                                       {"Storage", TourLists::xmlFilesStorage, &MainMenu::GetStorage},
                                       {"Featured", TourLists::xmlFilesFeatured, &MainMenu::GetFeatured}};
    auto section = std::ranges::find(sections, menuName, &Section::name);
    if (section == std::end(sections)) return;
    section->list = TourMemory::MakeTourDict(tourJSON, true);
    if (auto* menu = MainMenu::Instance(); menu && TourLists::currentMenu == menuName) (menu->*section->show)();
}

} // namespace lumora
