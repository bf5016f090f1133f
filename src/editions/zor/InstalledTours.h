#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The tours that this edition has downloaded. Each has its own folder among the users' tours. Only these are ever
/// deleted: no tours that a user has put there, and none of another edition.
class InstalledTours {
public:
    /// The folder for the tour of a package, with a "/" at the end. Empty if the address names no usable file; then
    /// there is no package.
    static std::string FolderFor(std::string_view packageUrl);
    /// Must be called before the download: marks the folder as the edition's, for this catalogue. False if there is a
    /// folder that somebody else has made, because the download would replace it.
    static bool Claim(std::string_view packageUrl, const std::string& catalogue);
    static bool IsInstalled(std::string_view packageUrl);
    static bool AreAny();
    /// Whether this tour is open. An open tour can't be deleted.
    static bool IsOnShow(std::string_view packageUrl);

    /// Moves the tour away at once, then deletes its files. False if it could not be moved.
    static bool Delete(std::string_view packageUrl);
    /// Deletes the tours of this catalogue that are not among these packages. Tours of other catalogues stay.
    static void DeleteOthers(const std::string& catalogue, const std::vector<std::string>& packageUrls);
    static void DeleteAll();
};

} // namespace lumora
