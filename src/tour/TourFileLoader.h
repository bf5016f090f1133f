#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "skin/reading/SkinFiles.h"

#include <string>
#include <string_view>

namespace lumora {

/// Fetches the files of the tour that is being opened: its information file and its XML file side by side, then those
/// of its skin.
class TourFileLoader : public Component, public Singleton<TourFileLoader> {
public:
    void Awake() override;

    /// Starts over with the tour in this folder, an address that ends in "/". Without a file's name the usual names are
    /// tried.
    void Load(const std::string& folder, const std::string& xmlFile);
    /// Calls off everything that is under way. No events follow.
    void ResetLoader() { StopRoutines(); }
    /// Call this once the tour has been read.
    static void LoadSkinFiles(const std::string& skinXmlUrl);
    /// Makes the relative paths of pictures in a template start from this folder.
    static std::string RewriteTemplateImagePaths(const std::string& xml, std::string_view folder);

    Event<const std::string& /*xml*/> onTourXmlLoaded;
    Event<const std::string& /*error*/> onTourXmlFailed;
    /// The file has come, but its encryption, or the lack of one, does not suit this edition.
    Event<const std::string& /*reason*/> onTourXmlRefused;
    /// Empty files when the skin has no XML file: then the tour has no skin.
    Event<const SkinFiles&> onSkinLoaded;

private:
    Routine LoadTour(std::string xmlFile);
    Routine LoadSkin(std::string skinXmlUrl);
    Routine WatchSkin();
    /// Stores the skin's place in SkinLoadState, and returns the address of its script.
    std::string PlaceSkin(const std::string& skinXmlUrl) const;

    std::string tourPath;
    RoutineHandle skinLoad, skinLoadWatchdog;
};

} // namespace lumora
