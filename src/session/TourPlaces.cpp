#include "session/TourPlaces.h"

#include "engine/base/Files.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/language/LanguageParameters.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "library/TourCardReader.h"
#include "state/tour/ComingTours.h"
#include "state/tour/TourState.h"

#include <algorithm>

namespace lumora {

static constexpr std::string_view bundled = "stream://";

static std::string BundledFolder() { return (Folders::Assets() / "tours" / "").string(); }

std::string SharedAddress(std::string_view address) {
    if (IsWebAddress(address)) return WithoutCredentials(address);
    std::string path = GetLocalUrl(address), folder = BundledFolder();
    if (path.starts_with(folder)) return std::string(bundled) + path.substr(folder.size());
    std::string shared = GetUniversalUrl(address);
    return shared.starts_with("storage") ? shared : std::string();
}

std::string SharedTourAddress(std::string_view address) {
    if (std::string shared = SharedAddress(address); !shared.empty() || address.empty()) return shared;
    Path file = GetLocalUrl(address);
    return "storage://" + (file.parent_path().filename() / file.filename()).string();
}

std::string OwnAddress(std::string_view shared) {
    if (shared.starts_with(bundled))
        return FullUrl(AppInfo::filePrefix + BundledFolder() + std::string(shared.substr(bundled.size())),
                       AppInfo::filePrefix + BundledFolder());
    return FullUrl(shared, AppInfo::filePrefix + StorageManager::internalStoragePath);
}

/// A tour without a title may be any.
static bool MayBeCalled(const std::string& tour, std::string_view title) {
    const TourFacts facts = TourCardReader::ReadNow(Address::OfTour(tour));
    return facts.title.empty() || facts.enciphered || LanguageParameters::FormatText(facts.title) == Trim(title);
}

std::string OwnTourAddress(std::string_view shared, std::string_view title) {
    static const Pattern parts(R"(^storage(?:ext)?://(Tours/)?(([^/]+?)(?: \d)?)(/.*)$)");
    std::string named = OwnAddress(shared);
    auto part = parts.Find(shared);
    if (!part) return named;
    std::vector<std::string> places{named};
    auto isComing = [](auto& place) { return ComingTours::Has(GetLocalUrl(place)); };
    // A package's folder has a number where those before it are taken. Other numbers belong to the tour's own name.
    for (auto& name : {(*part)[2], (*part)[(*part)[1].empty() ? 2 : 3]})
        for (auto* content : {"storage://", "storageext://"}) {
            places.push_back(OwnAddress(fmt::format("{}{}{}", content, name, (*part)[4])));
            for (int number = 1; number <= 9; number++) {
                std::string place = OwnAddress(fmt::format("{}Tours/{}{}{}", content, name,
                                                           number == 1 ? "" : fmt::format(" {}", number), (*part)[4]));
                std::error_code ignored;
                if (!exists(Path(GetLocalUrl(place)).parent_path(), ignored) && !isComing(place)) break;
                places.push_back(place);
            }
        }
    // The open tour may lie outside these folders.
    if (SharedTourAddress(TourState::currentTourXml) == fmt::format("storage://{}{}", (*part)[2], (*part)[4]))
        places.push_back(TourState::currentTourXml);
    auto isThere = [&](auto& place) { return !LocalFileMissing(place) || isComing(place); };
    std::erase_if(places, [&](auto& place) { return place.empty() || !isThere(place); });
    if (std::ranges::all_of(places, [&](auto& place) { return place == named; })) return named;
    auto found = std::ranges::find_if(places, [&](auto& place) { return MayBeCalled(place, title); });
    return found == places.end() ? named : *found;
}

} // namespace lumora
