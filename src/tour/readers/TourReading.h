#pragma once

#include "state/tour/TourState.h"

#include <pugixml.hpp>

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The settings that the readers need. They run on a worker, where settings can't be asked for.
struct TourReadOptions {
    std::string supportsPano2vrVersion;
    bool legacyQuizRemapToSkin = false;
};

/// The result of reading a tour's file: a tour, or the reason why there is none.
struct TourReading {
    TourData tour;
    /// The ids of all nodes, in the order of the file.
    std::vector<std::string> nodeOrder;
    /// "pano2vr", "krpano" or "unknown".
    std::string type = "unknown";
    Failure error;
    /// Mistakes that the tour's author should correct; the tour opens all the same.
    std::vector<std::string> mistakes;

    std::unique_ptr<pugi::xml_document> document;
    /// The element with the tour's own translations, if it has one.
    pugi::xml_node translations;

    /// Call this for each node before its values are stored. False when an earlier node has the same id: this one takes
    /// its place, and is no place of its own.
    bool BeginNode(const std::string& id);
};

/// The node that is being read, and the place for its data.
struct NodeReading {
    TourReading& reading;
    const TourReadOptions& options;
    std::string id;
    /// The number of its node set.
    std::string set;
    Record& values;

    void Mistake(std::string_view what) const;
    /// Stores an attribute that must be a number. Anything else is reported as a mistake, and left out.
    void StoreNumber(Record& record, std::string_view key, const pugi::xml_node& element, const char* name) const;
};

/// What is wrong with an attribute that must be a number; empty when nothing is, or when it is missing.
std::string WhyNoNumber(const pugi::xml_node& element, const char* name);

/// Stores the attributes that exist, under `prefix` and their names.
void StoreAttributes(Record& record, const pugi::xml_node& element, std::initializer_list<const char*> names,
                     std::string_view prefix = {});
/// Stores an attribute under this key.
void StoreAttribute(Record& record, std::string_view key, const pugi::xml_node& element, const char* name);

/// The address of a media element: its own, else that of its first or last `<source>`.
enum class SourceChoice { First, Last };
void StoreMediaAddress(Record& record, const pugi::xml_node& media, SourceChoice source, bool own = true);

/// The address of a film that is given by its id, when only the skin id names the service; empty for any other skin id.
std::string VideoServiceAddress(std::string_view skinId, std::string_view video);

/// A linked tour may be given by its folder: this adds the page in it.
std::string TourPage(std::string_view url);

std::string TrimEnd(std::string_view text);

} // namespace lumora
