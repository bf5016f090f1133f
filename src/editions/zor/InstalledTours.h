#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The tours that this edition has downloaded, each in a folder of its own among the users' tours. Those are all that
/// it ever deletes: not one that a user has put there, nor what another edition has.
class InstalledTours {
public:
    /// Where the tour of a package lies, with its last "/". Empty when the address names no plain file: then there is
    /// no package.
    static std::string FolderFor(std::string_view packageUrl);
    /// Asked before it is downloaded there: from now on the folder is the edition's, for this catalogue. False when
    /// somebody else's stands in its place, which a download would replace.
    static bool Claim(std::string_view packageUrl, const std::string& catalogue);
    static bool IsInstalled(std::string_view packageUrl);
    /// Whether it is the open tour, which stays.
    static bool IsOnShow(std::string_view packageUrl);

    /// It leaves its place at once and whole; its files go afterwards. False when it stays.
    static bool Delete(std::string_view packageUrl);
    /// Those that the catalogue no longer has, when these are its packages. What other accounts have fetched stays.
    static void DeleteOthers(const std::string& catalogue, const std::vector<std::string>& packageUrls);
    static void DeleteAll();
};

} // namespace lumora
