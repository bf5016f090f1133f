#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/Address.h"

#include <string>
#include <string_view>

namespace lumora {

/// A tour in a list of tours.
struct TourXml {
    TourXml() = default;
    /// The address of its XML file, or of a folder with "pano.xml" in it.
    explicit TourXml(std::string_view address);

    /// Title and author that are set here replace those in the tour's own file.
    void SetTitle(std::string text);
    void SetAuthor(std::string text);

    int id = NextId();
    /// Complete addresses that can be fetched.
    std::string xmlFile, imageFile;
    /// The folder of the tour that has led here, whose files this one may name too. Empty: only its own.
    std::string home;
    /// On: another device, or a server elsewhere, has named it.
    bool ofOtherDevice = false;
    Address Where() const { return ofOtherDevice ? Address::OfOtherDevice(xmlFile) : Address::OfTour(xmlFile, home); }
    /// The limits within which its card asks for it by itself, as the text of a TourReach; empty: none. For a tour that
    /// came from the internet, its server's name may mean another machine by now, even this one.
    std::string reach;
    void CameFrom(const Address& source) { reach = source.Reach() == TourReach() ? TourReach().Text() : ""; }
    Address ForCard() const { return reach.empty() ? Where() : Address::Kept(xmlFile, reach); }
    std::string title, author;
    bool titlesOverridden = false, isFeatured = false;
    /// The tour's own folder on this device; empty for a tour without one.
    std::string storedIn;

private:
    static int NextId();
};

/// Tours by the address of their XML file.
using TourList = OrderedMap<TourXml>;

/// The lists of the menu, and the one that it shows.
struct TourLists {
    /// Tours that a server features, to which the menu adds the player's own. Those in asset packages are never shown.
    static inline TourList xmlFilesFeatured, xmlFilesAssetBundles;
    /// Tours that were starred; those that were seen, the last one first; those on this device; and those that the user
    /// has added by their addresses.
    static inline TourList xmlFilesFavorites, xmlFilesOnline, xmlFilesStorage, xmlFilesAdded;
    /// The list that is shown.
    static inline TourList xmlFiles;
    /// "Featured", "Favorites", "Storage", "Online", "AddTour" or "Settings": devices tell each other these names.
    static inline std::string currentMenu;
    static inline int currentPage = 0;

    /// Restores the state at the start of the program.
    static void Reset();
};

} // namespace lumora
