#include "library/TourAddress.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Texts.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

namespace lumora {

/// Whether a file begins like a tour of one of the two kinds. A folder holds other XML files too.
static bool LooksLikeTour(const Path& file) {
    auto text = ReadFile(file);
    if (!text) return false;
    std::string_view start = std::string_view(*text).substr(0, 4096);
    for (std::string_view root : {"<tour", "<panorama", "<krpano", "<encrypted"})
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
        std::string address(typed);
        std::string_view path = std::string_view(address).substr(0, address.find_first_of("?#"));
        size_t host = path.find("//") + 2;
        // A tour's page has its XML file beside it, which the information file names.
        if (path.find('/', host) == std::string_view::npos) return {address + "/pano.xml", {}};
        if (path.ends_with('/')) return {std::string(path) + "pano.xml", {}};
        if (EndsWithIgnoringCase(path, ".html") || EndsWithIgnoringCase(path, ".htm"))
            return {std::string(path.substr(0, path.rfind('/') + 1)) + "pano.xml", {}};
        return {address, {}};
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
