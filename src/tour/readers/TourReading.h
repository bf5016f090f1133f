#pragma once

#include "state/tour/TourState.h"

#include <pugixml.hpp>

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// What the readers need to know beside the file: they run on a worker, where no setting may be asked.
struct TourReadOptions {
    std::string supportsPano2vrVersion;
    bool legacyQuizRemapToSkin = false;
};

/// What came out of a tour's file: a tour, or the reason why there is none.
struct TourReading {
    TourData tour;
    /// All nodes in the order of the file.
    std::vector<std::string> nodeOrder;
    /// "pano2vr", "krpano" or "unknown".
    std::string type = "unknown";
    /// A sentence for the user.
    std::string error;
    /// What the tour's author should mend; the tour opens all the same.
    std::vector<std::string> mistakes;

    std::unique_ptr<pugi::xml_document> document;
    /// The element with the tour's own translations, if it has one.
    pugi::xml_node translations;
};

/// The node that is being read, and where things of it go.
struct NodeReading {
    TourReading& reading;
    const TourReadOptions& options;
    std::string id;
    /// The number of its node set.
    std::string set;
    Record& values;

    void Mistake(std::string_view what) const;
    /// Stores an attribute that must be a number; anything else is a mistake, and left out.
    void StoreNumber(Record& record, std::string_view key, const pugi::xml_node& element, const char* name) const;
};

/// Stores the attributes that the element has, under `prefix` and their names.
void StoreAttributes(Record& record, const pugi::xml_node& element, std::initializer_list<const char*> names,
                     std::string_view prefix = {});
/// The same under one key of its own.
void StoreAttribute(Record& record, std::string_view key, const pugi::xml_node& element, const char* name);

/// The address of a media element: its own, else that of its first `<source>`, or of the last one.
enum class SourceChoice { First, Last };
void StoreMediaAddress(Record& record, const pugi::xml_node& media, SourceChoice source, bool own = true);

/// Whether an address leads to a film on YouTube or Vimeo.
bool IsVideoService(std::string_view url);
/// The same film by its id, where only the skin id tells the service; empty for another skin id.
std::string VideoServiceAddress(std::string_view skinId, std::string_view video);

/// A linked tour may be named by its folder: the page in there.
std::string TourPage(std::string_view url);

std::string TrimEnd(std::string_view text);

} // namespace lumora
