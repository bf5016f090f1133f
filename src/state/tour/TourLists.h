#pragma once

#include "engine/base/OrderedMap.h"

#include <string>

namespace lumora {

/// One tour in a list of tours.
struct TourXml {
    std::string path, xmlFile, title, author, image, category, error;
    int places = 0;
    bool viewed = false, favourite = false, featured = false, storage = false;
};

/// The lists of the menu, by address.
struct TourLists {
    static inline OrderedMap<TourXml> featured, favourites, viewed, storage, added, localServer;
    static inline std::string currentMenu;
    static inline int currentPage = 0;
};

} // namespace lumora
