#pragma once

#include "engine/base/Event.h"
#include "engine/base/Files.h"
#include "engine/scene/Component.h"
#include "state/tour/TourLists.h"

#include <string>
#include <string_view>

namespace lumora {

/// Knows which tours are on this device, and fills TourLists::xmlFilesStorage. It does not read the tours: only visible
/// cards do.
class StorageIndex : public Component, public Singleton<StorageIndex> {
public:
    /// The folders, below a content folder, for packages and for the tours that are installed from them.
    static constexpr const char *packagesFolder = "Packages", *toursFolder = "Tours";
    /// The folder of the player's own tour with which new users start.
    static constexpr const char* sampleTour = "lighthouse-point";

    void Awake() override { Claim(*this); }

    /// Searches the folders again, on a worker. The first time, the first pages are reported before the rest.
    void Refresh();
    /// Refreshes the list, unless nobody has asked for it yet.
    void FoldersChanged();
    /// Whether the folders have been searched at least once.
    bool Listed() const { return listed; }
    Event<> onListed;
    /// The files of a deleted tour are gone. A new version may have waited for that, and needs the room.
    Event<> onDeleted;

    /// The tours that come with the player.
    static Path OwnFolder();
    const TourList& OwnTours();
    /// Whether a tour has come with the player, and a newer version has it no more.
    static bool IsGone(std::string_view address);

    /// Only for a tour in the list that has a folder to itself, and is not open.
    static bool CanDelete(std::string_view address);
    /// Deletes a tour. Its folder is moved away at once and as a whole, and its files are deleted later. The answer is
    /// empty, or the reason why the tour is still there.
    std::string Delete(const std::string& address);

private:
    Routine List();

    RoutineHandle listing;
    bool listed = false, deletes = false;
    TourList ownTours;
};

} // namespace lumora
