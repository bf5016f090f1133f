#pragma once

#include "state/tour/TourLists.h"

#include <string>
#include <string_view>

namespace lumora {

/// Keeps the favourites, the seen tours and the added ones in TourLists over runs.
class TourMemory {
public:
    static constexpr size_t mostSeen = 100;

    static void Load();
    static bool IsFavorite(std::string_view address) { return TourLists::xmlFilesFavorites.Has(address); }
    static void SetFavorite(const TourXml& tour, bool isFavorite);
    /// Puts the tour at the start of the list of seen tours.
    static void AddSeen(const TourXml& tour);
    static void SetAdded(const TourXml& tour, bool isAdded);
    /// Stores new facts about a tour in the lists that contain it.
    static void Update(const TourXml& tour);
    static void Forget(std::string_view address);
    /// Keeps a tour in its lists that has moved.
    static void Follow(const std::string& from, const std::string& to);

    /// Reads a list from its text, {"Items":[...]}. With `addPath` its addresses become those of this device.
    static TourList MakeTourDict(std::string_view jsonString, bool addPath);
    /// The address in a form that is valid on every device, wherever its folders are. It has no password.
    static std::string PortableAddress(std::string_view address);
};

} // namespace lumora
