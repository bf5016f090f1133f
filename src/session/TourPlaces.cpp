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
#include "state/tour/TourNames.h"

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

/// Where a tour from a folder of this name may lie. A package's folder is in "Tours", and has a number where those
/// before it are taken.
static std::vector<std::string> PlacesOf(const std::string& folder, const std::string& file) {
    std::vector<std::string> places;
    for (std::string content : {"storage://", "storageext://"}) {
        places.push_back(OwnAddress(content + folder + file));
        for (int number = 1; number <= 9; number++) {
            std::string name = number == 1 ? folder : fmt::format("{} {}", folder, number);
            std::string package = fmt::format("{}{}{}", content, ComingTours::packaged, name);
            places.push_back(OwnAddress(package + file));
            if (LocalFileMissing(OwnAddress(package))) break;
        }
    }
    return places;
}

Routine FindOwnTour(std::string shared, std::string title, std::string& own) {
    const std::string open = own, openName = SharedTourAddress(open);
    own = openName == shared ? open : OwnAddress(shared);
    static const Pattern parts(R"(^storage(?:ext)?://(Tours/)?(([^/]+?)(?: \d)?)(/.*)$)");
    auto part = parts.Find(shared);
    if (!part || own.empty()) co_return;
    std::vector<std::string> folders{(*part)[2]}, places{own};
    if (!(*part)[1].empty()) folders.push_back((*part)[3]); // other numbers belong to the tour's own name
    for (auto& folder : folders) {
        std::ranges::move(PlacesOf(folder, (*part)[4]), std::back_inserter(places));
        if (openName == "storage://" + folder + (*part)[4]) places.push_back(open);
    }
    std::erase_if(places, [](auto& place) {
        return place.empty() || (LocalFileMissing(place) && !ComingTours::Has(GetLocalUrl(place)));
    });
    if (std::ranges::count(places, own) == std::ssize(places)) co_return;
    // A tour without a title goes by its address, or by its folder, which may have another number there.
    static const Pattern number(R"( \d$)");
    auto unnumbered = [](const std::string& name) { return number.ReplaceAll(name, [](auto&) { return ""; }); };
    const bool isUntitled = title == shared || unnumbered(title) == unnumbered(NameOfFolder(shared));
    std::string possible;
    for (auto& place : places) {
        TourFacts facts;
        co_await TourCardReader::Read(Address::OfTour(place), facts);
        if (facts.title == Trim(title)) {
            own = place;
            co_return;
        }
        // Some titles name the program or its user, and are other ones on each device.
        bool mayBeAny = facts.error || facts.enciphered || (facts.title.empty() && isUntitled) ||
                        LanguageParameters::FormatText(facts.title) != facts.title;
        if (mayBeAny && possible.empty()) possible = place;
    }
    if (!possible.empty()) own = possible;
}

} // namespace lumora
