#pragma once

#include "engine/net/Http.h"
#include "engine/scene/Component.h"

#include <string>

namespace lumora {

/// The texts of a tour's skin; empty where there is no such file.
struct SkinFiles {
    std::string xml, js;
    /// What comes before the skin's own: the tour's template, else the one that comes with the program.
    std::string templateXml, templateJs;
    /// The script's address below the tour's folder, for messages.
    std::string jsName;
};

/// Fetches the files of the one tour that is being opened: its information file and its XML file side by side, then
/// those of its skin.
class TourFileLoader : public Component, public Singleton<TourFileLoader> {
public:
    void Awake() override;

    /// Starts over with the tour in this folder, an address that ends in "/". All listeners end: whoever wants its
    /// answer listens after this.
    void Load(const std::string& tourPath, const std::string& xmlFile);
    /// Calls off whatever is under way; nobody hears of it any more.
    void ResetLoader();
    /// Once the tour has been read.
    static void LoadSkinFiles(const std::string& skinXmlUrl);

    Event<const std::string& /*xml*/> onTourXmlLoaded;
    Event<const std::string& /*error*/> onTourXmlFailed;
    /// Without an XML file the tour has no skin.
    Event<const SkinFiles&> onSkinLoaded;

private:
    Routine LoadTour();
    Routine LoadSkin(std::string skinXmlUrl);

    std::string tourPath, xmlFile;
    RoutineHandle skinLoadWatchdog;
};

} // namespace lumora
