#pragma once

#include "state/tour/TourLists.h"

#include <string>
#include <string_view>

namespace lumora {

/// Keeps the favourites and the seen tours of TourLists over runs.
class TourMemory {
public:
    static constexpr size_t mostSeen = 100;

    static void Load();
    static bool IsFavorite(std::string_view address) { return TourLists::xmlFilesFavorites.Has(address); }
    static void SetFavorite(const TourXml& tour, bool isFavorite);
    /// It stands first from now on.
    static void AddSeen(const TourXml& tour);
    /// What has been learnt of a tour, for the lists that have it.
    static void Update(const TourXml& tour);
    static void Forget(std::string_view address);

    /// A list from its text, {"Items":[...]}. With `addPath` its addresses become those of this device.
    static TourList MakeTourDict(std::string_view jsonString, bool addPath);
    /// The address as every device knows it, wherever its folders lie. It has no password.
    static std::string PortableAddress(std::string_view address);
};

} // namespace lumora
