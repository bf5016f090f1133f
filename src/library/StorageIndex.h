#pragma once

#include "engine/base/Event.h"
#include "engine/base/Files.h"
#include "engine/scene/Component.h"
#include "state/tour/TourLists.h"

#include <string>
#include <string_view>

namespace lumora {

/// Knows which tours lie on this device, and keeps TourLists::xmlFilesStorage. It reads no tour: that is left to the
/// cards which are shown.
class StorageIndex : public Component, public Singleton<StorageIndex> {
public:
    /// Below a content folder: where packages are looked for, and where they are installed.
    static constexpr const char *packagesFolder = "Packages", *toursFolder = "Tours";
    /// The one of the player's own tours that people meet first.
    static constexpr const char* sampleTour = "lighthouse-point";

    void Awake() override { Claim(*this); }

    /// Looks into the folders again, on a worker. The first time, the first pages are told before the rest.
    void Refresh();
    /// The same, unless nobody has asked for the list so far.
    void FoldersChanged();
    /// Whether the list is what the folders held at some time.
    bool Listed() const { return listed; }
    Event<> onListed;

    /// The tours that come with the player.
    static Path OwnFolder();
    const TourList& OwnTours();

    /// Only a tour of the list that has a folder to itself, and is not open.
    static bool CanDelete(std::string_view address);
    /// It leaves its place at once and whole; its files go afterwards. The answer is empty, or why it is still there.
    std::string Delete(const std::string& address);

private:
    Routine List();

    RoutineHandle listing;
    bool listed = false;
    TourList ownTours;
};

} // namespace lumora
