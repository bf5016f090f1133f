#pragma once

#include "engine/scene/Routine.h"

#include <string>
#include <vector>

namespace lumora {

/// What a card shows of a tour.
struct TourFacts {
    /// The file that was read, which a page or a folder may have led to.
    std::string xmlFile;
    std::string title, author;
    /// As the tour names them, the best one first.
    std::vector<std::string> pictures;
    /// Of its first place: for a tour that has no other picture.
    std::vector<std::string> views;
    int places = 0;
    bool hasQuiz = false, isFilm = false, enciphered = false;
    /// Why it will not open.
    std::string error;
    /// Size and time of a local file.
    std::string stamp;
};

/// Reads a tour's file for its card, on a worker and beside the open tour. What it has read is kept for this run.
class TourCardReader {
public:
    /// `address` is that of a file, or of a page or a folder on the web. A local file is read again when it has
    /// changed; those on the web are fetched once, one at a time.
    static Routine Read(std::string address, TourFacts& facts);
    /// Null when it has not been read yet.
    static const TourFacts* Known(const std::string& address);
    static void Forget(const std::string& address);

    /// For a tour that tells no name.
    static std::string NameOfFolder(const std::string& address);
};

} // namespace lumora
