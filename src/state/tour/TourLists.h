#pragma once

#include "engine/base/OrderedMap.h"

#include <string>
#include <string_view>

namespace lumora {

/// One tour in a list of tours.
struct TourXml {
    TourXml() = default;
    /// The address of its XML file, or of a folder with "pano.xml" in it.
    explicit TourXml(std::string_view address);

    /// These hold over what the tour's own file says.
    void SetTitle(std::string text);
    void SetAuthor(std::string text);

    int id = NextId();
    /// Whole addresses, as they are fetched.
    std::string xmlFile, imageFile;
    std::string title, author;
    bool titlesOverridden = false, isFeatured = false;
    /// The folder on this device that it has to itself; empty for any other tour.
    std::string storedIn;

private:
    static int NextId();
};

/// By the address of the XML file.
using TourList = OrderedMap<TourXml>;

/// The lists of the menu, and what it shows of them.
struct TourLists {
    /// What a server features; the menu adds the player's own tours. Those in asset packages are never shown.
    static inline TourList xmlFilesFeatured, xmlFilesAssetBundles;
    /// Starred; seen, the last one first; stored on this device.
    static inline TourList xmlFilesFavorites, xmlFilesOnline, xmlFilesStorage;
    /// The one on show.
    static inline TourList xmlFiles;
    /// "Featured", "Favorites", "Storage", "Online", "AddTour" or "Settings": devices tell each other these names.
    static inline std::string currentMenu;
    static inline int currentPage = 0;

    /// As at the start of the program.
    static void Reset();
};

} // namespace lumora
