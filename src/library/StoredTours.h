#pragma once

#include "engine/base/Files.h"
#include "state/tour/TourLists.h"
#include "tour/readers/TourReading.h"

#include <stop_token>
#include <vector>

namespace lumora {

/// The tours that lie in these folders, each in a folder of its own, in the order of their names. One that can't be
/// read is listed too, with its error. Reads every tour's file: for a worker.
std::vector<TourXml> FindStoredTours(const std::vector<Path>& folders, const TourReadOptions& options,
                                     std::stop_token stop = {});

/// What a list shows of a tour that has been read from this folder, an address that ends in "/".
TourXml DescribeTour(const TourData& tour, const std::string& folder, const std::string& xmlFile);

} // namespace lumora
