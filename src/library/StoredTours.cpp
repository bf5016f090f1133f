#include "library/StoredTours.h"

#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "library/TourAddress.h"
#include "tour/readers/TourReader.h"

#include <algorithm>

namespace lumora {

static std::vector<Path> FoldersIn(const Path& folder) {
    std::vector<Path> found;
    std::error_code ignored;
    for (auto& entry : std::filesystem::directory_iterator(folder, ignored))
        if (entry.is_directory(ignored)) found.push_back(entry.path());
    std::ranges::sort(found, {}, [](const Path& path) { return Lower(path.filename().string()); });
    return found;
}

std::vector<TourXml> FindStoredTours(const std::vector<Path>& folders, const TourReadOptions& options,
                                     std::stop_token stop) {
    std::vector<TourXml> tours;
    for (auto& shelf : folders)
        for (auto& place : FoldersIn(shelf)) {
            if (stop.stop_requested()) return tours;
            std::string address = FindTour(place.string()).address, folder = RemoveFilenameFromUrl(address);
            if (address.empty()) continue;
            TourReading reading = TourReader::Parse(ReadFile(GetLocalUrl(address)).value_or(""), options);
            TourXml& tour = tours.emplace_back(DescribeTour(reading.tour, folder, address.substr(folder.size())));
            tour.error = reading.error;
            tour.storage = true;
        }
    return tours;
}

TourXml DescribeTour(const TourData& tour, const std::string& folder, const std::string& xmlFile) {
    TourXml entry{.path = folder, .xmlFile = xmlFile, .title = tour.tourDict["tour_title"]};
    if (entry.title.empty()) entry.title = UnescapeUrl(Path(folder).parent_path().filename().string());
    entry.image = folder + "preview.jpg";
    entry.places = int(tour.eyeNodePairs.size());
    return entry;
}

} // namespace lumora
