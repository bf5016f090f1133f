#pragma once

#include "engine/base/Event.h"
#include "engine/net/Http.h"
#include "engine/scene/Component.h"
#include "skin/reading/SkinFiles.h"
#include "state/tour/TourState.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// What has come for a tour.
struct TourFiles {
    /// The information file; none when it is missing or damaged.
    std::optional<VedezInfoData> info;
    /// The XML file, as plain text.
    HttpResponse tour;
    /// Set when the file has come, but its encryption, or the lack of one, does not suit this edition.
    Failure refusal;
    /// The XML file's own address, with the limits that the tour has.
    Address file;
};

/// Fetches the files of the tour that is being opened: its information file and its XML file side by side, then those
/// of its skin.
class TourFileLoader : public Component, public Singleton<TourFileLoader> {
public:
    void Awake() override;

    /// Starts over with this tour. For a folder, the usual names are tried.
    void Load(const Address& tour);
    /// The same for files that were fetched already.
    void Take(const TourFiles& files);
    /// Fetches a tour's files, and changes nothing. An XML file that has come already is not asked for again.
    static Routine Fetch(Address tour, TourFiles& files);
    /// Calls off everything that is under way. No events follow.
    void ResetLoader() { StopRoutines(); }
    /// Call this once the tour has been read. `isNamed`: its author has named the file, and hears when it is missing.
    static void LoadSkinFiles(const Address& skinXml, bool isNamed = false);
    /// Makes the relative paths of pictures in a template start from this folder.
    static std::string RewriteTemplateImagePaths(const std::string& xml, std::string_view folder);

    Event<const std::string& /*xml*/> onTourXmlLoaded;
    Event<const Failure&> onTourXmlFailed;
    /// The file has come, but its encryption, or the lack of one, does not suit this edition.
    Event<const Failure&> onTourXmlRefused;
    /// Empty files when the skin has no XML file: then the tour has no skin.
    Event<const SkinFiles&> onSkinLoaded;

private:
    Routine LoadTour(Address asked);
    void Publish(const TourFiles& files);
    Routine LoadSkin(Address skinXml, bool isNamed);
    /// Takes the skin's template from these answers, or where the tour has none, the player's own.
    static Routine TakeTemplate(Pending<HttpResponse> xml, Pending<HttpResponse> js, SkinFiles& files);
    Routine WatchSkin();
    /// Stores the skin's place in SkinLoadState, and returns the address of its script.
    static Address PlaceSkin(const Address& skinXml);

    RoutineHandle skinLoad, skinLoadWatchdog;
};

} // namespace lumora
