#pragma once

#include "engine/base/Files.h"
#include "state/tour/TourState.h"

#include <string>

namespace lumora {

class FileLane;

/// The quizzes in progress that everybody has left on this device: a file for each tour and user. Call these while no
/// quiz is on its way to the disk.
class SavedQuizzes {
public:
    static Path PathFor(const std::string& user, const std::string& tour = TourState::tour.Text());
    /// Whether this user has answered anything, in whatever tour.
    static bool HasAnyOf(const std::string& user);
    /// The same user has another name now. Where something is saved under that already, both stay as they are.
    static void FollowUser(FileLane& disk, const std::string& from, const std::string& to);

    /// A newer version of this tour, or of all in this folder, lies in another place: as soon as the next quiz opens,
    /// everybody's saved answers do too.
    static void FollowTour(const std::string& from, const std::string& to);
    /// By now the tour that was open while its newer version came has been left, with the last answers there.
    static void MoveToNewPlaces();
    /// Takes over answers to the open tour that an older player has saved under another text of its address.
    static void AdoptOlderFile(const Path& file, const std::string& user);
};

} // namespace lumora
