#pragma once

#include "engine/net/Address.h"
#include "engine/scene/Routine.h"

#include <string>
#include <vector>

namespace lumora {

/// The facts that a card shows about a tour.
struct TourFacts {
    /// The file that was read; `address` may have led to a page or a folder.
    std::string xmlFile;
    /// The same file with the tour's limits: its pictures are named from here.
    Address source;
    std::string title, author;
    /// The pictures that the tour names, the best one first.
    std::vector<std::string> pictures;
    /// Pictures of the first place, for a tour that has no other picture.
    std::vector<std::string> views;
    int places = 0;
    bool hasQuiz = false, isFilm = false, enciphered = false;
    /// The reason why the tour can't be opened.
    Failure error;
    /// Its server did not answer, which may change.
    bool unreachable = false;
    /// The size and time of a local file.
    std::string stamp;
};

/// Reads a tour's file for its card, on a worker and without touching the open tour. The results are kept for this run.
class TourCardReader {
public:
    /// `address` is that of a file, or of a page or a folder on the web. A local file is read again when it has
    /// changed; files from the web are fetched once, one at a time.
    static Routine Read(Address address, TourFacts& facts);
    /// Null when the tour has not been read yet.
    static const TourFacts* Known(const std::string& address);
    static void Forget(const std::string& address);
    /// As TourFacts::stamp; empty without such a file.
    static std::string StampOf(const Path& file);
};

} // namespace lumora
