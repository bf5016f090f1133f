#include "services/server/TourFeed.h"

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/Texts.h"
#include "engine/base/Xml.h"
#include "engine/scene/World.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/Addresses.h"
#include "images/ImageLoaders.h"
#include "services/server/FeaturedTour.h"

#include <limits>

namespace lumora {

namespace {

int IntegerOf(const pugi::xml_node& node, const char* name, int otherwise) {
    return ReadInteger(node.attribute(name).value()).value_or(otherwise);
}

pugi::xml_node FirstNamed(const pugi::xml_document& feed, const std::string& name) {
    return feed.select_node(("//" + name).c_str()).node();
}

pugi::xml_node ToursFor(const pugi::xml_document& feed) {
    XRDeviceBrand brand = LumoraConfig::Get().buildForBrand;
    bool isPhone = brand == XRDeviceBrand::Cardboard || brand == XRDeviceBrand::Tablet;
    pugi::xml_node own = FirstNamed(feed, isPhone ? "tourlist_cardboard" : "tourlist_vr");
    return own ? own : FirstNamed(feed, "tourlist_featured");
}

void Fill(TourList& tours, const pugi::xml_node& list, std::string_view address) {
    pugi::xml_node variant = TourFeed::FindMatchingVariant(list, AppInfo::appVersionCode);
    for (auto& tour : (variant ? variant : list).children("tour"))
        AddFeaturedTour(tours, address,
                        {tour.attribute("url").value(), tour.attribute("title").value(),
                         tour.attribute("author").value(), tour.attribute("image0").value()});
}

} // namespace

std::string TourFeed::Apply(std::string_view text, std::string_view address) {
    XmlResult feed = ParseXml(RemoveBOM(text));
    if (!feed) return feed.error;
    pugi::xml_node tours = ToursFor(*feed.document), bundles = FirstNamed(*feed.document, "tourlist_assetbundles");
    // The sign-in page of a network may be valid XML too. A server that features no tours sends no list.
    if (!tours && !bundles && !FirstNamed(*feed.document, "lumora")) return "there is no list of tours in it";

    TourLists::xmlFilesFeatured.Clear();
    TourLists::xmlFilesAssetBundles.Clear();
    Fill(TourLists::xmlFilesFeatured, tours, address);
    Fill(TourLists::xmlFilesAssetBundles, bundles, address);
    for (auto* picture : {"splash", "menupano", "screenlogo"})
        if (pugi::xml_node announced = FirstNamed(*feed.document, picture))
            AnnouncePicture(address, picture, announced.attribute("url").value(),
                            announced.attribute("version").value());
    Log::Info("[TourFeed] Applied '{}' ({} featured, {} asset bundles)", tours.name(),
              TourLists::xmlFilesFeatured.Size(), TourLists::xmlFilesAssetBundles.Size());
    return {};
}

pugi::xml_node TourFeed::FindMatchingVariant(const pugi::xml_node& list, int version) {
    pugi::xml_node best;
    int bestMinimum = -1;
    for (auto& variant : list.children("variant")) {
        int minimum = IntegerOf(variant, "min_version_code", 0);
        int maximum = IntegerOf(variant, "max_version_code", std::numeric_limits<int>::max());
        if (version < minimum || version > maximum || minimum <= bestMinimum) continue;
        best = variant;
        bestMinimum = minimum;
    }
    return best;
}

void TourFeed::AnnouncePicture(std::string_view server, std::string_view imageId, std::string_view address,
                               std::string_view version) {
    if (address.empty()) return;
    int number = ReadInteger(version).value_or(int(TextHash(version) >> 1));
    for (auto* picture : World::Get().All<LoadTexture>(true))
        if (picture->imageId == imageId)
            picture->SetImage(IsOnThisMachine(server) ? Address::OfProgram(address) : Address::OfOtherDevice(address),
                              number);
}

} // namespace lumora
