#include "library/TourAddress.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

namespace lumora {

/// Whether a file begins like a tour of one of the two kinds. A folder holds other XML files too.
static bool LooksLikeTour(const Path& file) {
    auto text = ReadFile(file);
    if (!text) return false;
    std::string_view start = std::string_view(*text).substr(0, 4096);
    for (std::string_view root : {"<tour", "<panorama", "<krpano", "<encrypted", "CipherText"})
        if (start.find(root) != std::string_view::npos) return true;
    return false;
}

static Path FindInFolder(const Path& folder) {
    if (auto text = ReadFile(folder / "gginfo.json"))
        if (auto info = ParseJson(*text)) {
            std::string named;
            if (Fill(*info, "configuration", named) && !named.empty() && Path(named).filename() == named &&
                std::filesystem::is_regular_file(folder / named))
                return folder / named;
        }
    for (const char* usual : {"pano.xml", "tour.xml"})
        if (std::filesystem::is_regular_file(folder / usual)) return folder / usual;

    std::vector<Path> others;
    std::error_code ignored;
    for (auto& entry : std::filesystem::directory_iterator(folder, ignored))
        if (entry.is_regular_file(ignored) && EqualsIgnoringCase(entry.path().extension().string(), ".xml") &&
            LooksLikeTour(entry.path()))
            others.push_back(entry.path());
    if (others.empty()) return {};
    return *std::min_element(others.begin(), others.end());
}

FoundTour FindTour(std::string_view typed) {
    if (StartsWithIgnoringCase(typed, "http://") || StartsWithIgnoringCase(typed, "https://")) {
        std::string path(typed.substr(0, typed.find_first_of("?#")));
        if (path.find('/', path.find("//") + 2) == path.npos) path += '/';
        std::string folder = RemoveFilenameFromUrl(path), ending = GetFileType(path.substr(folder.size()));
        // A tour's page has its XML file beside it.
        if (folder == path || ending == "html" || ending == "htm") return {folder, {}};
        return {ending.empty() && path == typed ? path + "/" : std::string(typed), {}};
    }
    if (typed.starts_with("file://")) typed.remove_prefix(7);

    std::error_code error;
    Path path = std::filesystem::weakly_canonical(std::filesystem::absolute(Path(typed), error), error);
    if (!std::filesystem::exists(path, error)) return {{}, fmt::format("there is nothing at {}", path.string())};
    if (!std::filesystem::is_directory(path, error)) {
        if (EqualsIgnoringCase(path.extension().string(), ".xml")) return {"file://" + path.string(), {}};
        path = path.parent_path();
    }
    // Exports are often zipped with one folder around them.
    for (int depth = 0; depth < 2; depth++) {
        if (Path found = FindInFolder(path); !found.empty()) return {"file://" + found.string(), {}};
        std::vector<Path> folders;
        for (auto& entry : std::filesystem::directory_iterator(path, error))
            if (entry.is_directory(error)) folders.push_back(entry.path());
        if (folders.size() != 1) break;
        path = folders.front();
    }
    return {{},
            fmt::format("there is no tour in {}: a tour's folder holds pano.xml or tour.xml", Path(typed).string())};
}

} // namespace lumora
