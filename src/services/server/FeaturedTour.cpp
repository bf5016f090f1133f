/*
 * Turns one featured entry into a tour in a list, with relative addresses completed from the
 * folder of the source, and drops entries without an address.
 */
#include "services/server/FeaturedTour.h"

#include "engine/net/LocalAddress.h"
#include "foundation/storage/Addresses.h"

namespace lumora {

bool IsOnThisMachine(std::string_view server) { return !IsWebAddress(server) || IsLoopback(server); }

void AddFeaturedTour(TourList& tours, std::string_view source, const FeaturedTour& featured) {
    // The query goes first, since a slash in it could pass for part of the path:
    // "a/list.json?x=b/c" is cut to "a/list.json".
    std::string folder = RemoveFilenameFromUrl(source.substr(0, source.find('?')));
    std::string address = featured.url.empty() ? "" : FullUrl(featured.url, folder);
    if (address.empty()) return;
    TourXml tour(address);
    if (tours.Has(tour.xmlFile)) return;
    // When the server gives no name, the one in the tour's own file is used.
    if (!featured.title.empty()) tour.SetTitle(featured.title);
    if (!featured.author.empty()) tour.SetAuthor(featured.author);
    if (!featured.image.empty()) tour.imageFile = FullUrl(featured.image, folder);
    tour.isFeatured = true;
    tour.ofOtherDevice = !IsOnThisMachine(source);
    tours[tour.xmlFile] = tour;
}

} // namespace lumora
