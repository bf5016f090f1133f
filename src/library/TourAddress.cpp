#include "library/TourAddress.h"

#include "content/TourFile.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "library/TourPackage.h"

#include <fmt/format.h>

#include <unistd.h>

namespace lumora {

bool LiesAside(std::string_view name) { return name.starts_with('.') || name == "__MACOSX" || name.ends_with(".part"); }

/// The folders in these ones, in the order of their names. Links are left out: they could lead round in a circle.
static std::vector<Path> FoldersIn(const std::vector<Path>& folders) {
    std::vector<Path> inner;
    std::error_code ignored;
    for (const Path& folder : folders)
        for (auto& entry : std::filesystem::directory_iterator(folder, ignored))
            if (!LiesAside(entry.path().filename().string()) && is_directory(entry.symlink_status(ignored)))
                inner.push_back(entry.path());
    std::ranges::sort(inner);
    return inner;
}

Path TourFileBelow(const Path& folder) {
    // Somebody's whole archive may lie here, without a tour in it.
    constexpr size_t mostFolders = 4000;
    size_t seen = 0;
    for (std::vector<Path> level{folder}; !level.empty() && seen < mostFolders; level = FoldersIn(level)) {
        for (const Path& each : level)
            if (Path found = TourFileIn(each); !found.empty()) return found;
        seen += level.size();
    }
    return {};
}

bool MayNotRead(const Path& path) {
    std::error_code ignored;
    int wanted = std::filesystem::is_directory(path, ignored) ? R_OK | X_OK : R_OK;
    return eaccess(path.c_str(), wanted) != 0 && errno == EACCES;
}

static FoundTour NoteThatItIsPacked(std::string_view typed) {
    return {{},
            fmt::format("{} is packed: unpack it, or put it into Lumora/Packages among your documents, where it "
                        "installs itself",
                        typed)};
}

FoundTour FindTour(std::string_view typed) {
    if (IsWebAddress(typed)) {
        std::string path(typed.substr(0, typed.find_first_of("?#")));
        if (path.find('/', path.find("//") + 2) == path.npos) path += '/';
        if (TourPackage::IsPackage(path)) return NoteThatItIsPacked(typed);
        std::string folder = RemoveFilenameFromUrl(path), ending = GetFileType(path.substr(folder.size()));
        // A tour's web page has its XML file beside it.
        if (folder == path || ending == "html" || ending == "htm") return {folder, {}};
        return {ending.empty() && path == typed ? path + "/" : std::string(typed), {}};
    }
    if (typed.starts_with("file://")) typed.remove_prefix(7);

    std::error_code error;
    Path path = std::filesystem::absolute(Path(typed), error);
    if (MayNotRead(path)) return {{}, fmt::format("you may not read {}", path.string())};
    path = std::filesystem::weakly_canonical(path, error);
    if (!std::filesystem::exists(path, error)) return {{}, fmt::format("there is nothing at {}", path.string())};
    if (TourPackage::IsPackage(path) && std::filesystem::is_regular_file(path, error)) return NoteThatItIsPacked(typed);
    bool isFolder = std::filesystem::is_directory(path, error);
    if (!isFolder && EqualsIgnoringCase(path.extension().string(), ".xml")) return {"file://" + path.string(), {}};
    Path found = isFolder ? TourFileBelow(path) : TourFileIn(path.parent_path());
    if (!found.empty()) return {"file://" + found.string(), {}};
    return {{},
            fmt::format("there is no tour in {}: a tour's folder holds pano.xml or tour.xml", Path(typed).string())};
}

} // namespace lumora
