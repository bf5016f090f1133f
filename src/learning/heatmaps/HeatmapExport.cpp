/*
 * Turns the stored data into a folder of pictures for each tour and one page that links to them.
 * SaveAsPictures first removes expired sessions and the last pictures, then groups the places by
 * tour, draws them and writes the page last. The page is also the record of what was made: the
 * next export reads its links to know which pictures to remove.
 */
#include "learning/heatmaps/HeatmapExport.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "learning/heatmaps/HeatmapPicture.h"
#include "services/FileLane.h"

#include <set>

namespace lumora {

namespace {

/// A name that is valid on any USB stick and is not taken yet, in any letter case.
std::string ExportName(std::string title, std::set<std::string>& taken) {
    std::erase_if(title, [](unsigned char letter) {
        return letter < ' ' || std::string_view("/\\:*?\"<>|").find(char(letter)) != std::string_view::npos;
    });
    title = CutUtf16(title, 64);
    // Trimming follows the cut, which may itself leave a space or dot at the end. A title of dots
    // alone is erased whole and becomes "Untitled".
    title.erase(0, title.find_first_not_of(". "));
    title.erase(title.find_last_not_of(". ") + 1);
    if (title.empty()) title = "Untitled";
    std::string name = title;
    // Names are compared in lower case: after "Hall", a place called "hall" becomes "hall 2".
    for (int number = 2; !taken.insert(Lower(name)).second; number++) name = fmt::format("{} {}", title, number);
    return name;
}

Image ReadBackdrop(const Path& file) {
    Image backdrop;
    if (auto bytes = ReadFile(file)) Guarded("HeatmapExport.ReadBackdrop", [&] { backdrop = DecodeImage(*bytes); });
    return backdrop;
}

std::string TimeLooked(const HeatmapData& place, const HeatmapExport::Words& words) {
    // 1190 samples make 119 seconds and are shown so; 1200 make 120, shown as (120 + 30) / 60 = 2
    // minutes. 149 seconds still give 2 minutes, 150 give 3.
    long seconds = std::lround(double(place.Samples()) * HeatmapData::interval);
    bool isShort = seconds < 120;
    return Replace(words.at(isShort ? "LookedSeconds" : "LookedMinutes"), "{0}",
                   std::to_string(isShort ? seconds : (seconds + 30) / 60));
}

// ExportTour writes this text and RemoveLastPictures searches for it, so both must share it.
constexpr std::string_view linkBegins = R"(<a href="../Export/)";

/// The data from which the last pictures were made may be gone.
void RemoveLastPictures(const HeatmapDataStorage& storage) {
    Path page = HeatmapExport::ViewerFile(storage), all = storage.Folder() / "Export";
    std::vector<std::string> parts = Split(ReadFile(page).value_or(""), linkBegins);
    for (auto part = parts.begin() + 1; part != parts.end(); part++) {
        Path picture = (all / UnescapeUrl(part->substr(0, part->find('"')))).lexically_normal();
        Path folder = picture.parent_path();
        // With ".." resolved above, this test sees where a link leads: just a .png exactly one
        // folder below "Export" is removed.
        if (folder.parent_path() != all || picture.extension() != ".png") continue;
        std::filesystem::remove(picture);
        std::error_code missing;
        if (std::filesystem::is_empty(folder, missing)) std::filesystem::remove(folder);
    }
    // Comes last: if removing a picture throws, the page still lists it for the next try.
    std::filesystem::remove(page);
}

/// Returns the tour's section of the viewer's page.
std::string ExportTour(const HeatmapDataStorage& storage, std::vector<HeatmapData> places, const std::string& folder,
                       const HeatmapExport::Words& words) {
    // Shorter ids come first, which puts "node2" before "node10".
    std::ranges::sort(places, {}, [](auto& place) { return std::pair(place.node.size(), place.node); });
    float spread = storage.ReadSettings().spread;
    const std::string& tourTitle = places.front().tourTitle;
    std::string section = fmt::format("<h2>{}</h2>\n<section>\n", EscapeHtml(tourTitle.empty() ? folder : tourTitle));
    std::set<std::string> taken;
    for (const HeatmapData& place : places) {
        const std::string& title = place.nodeTitle.empty() ? place.node : place.nodeTitle;
        std::string name = ExportName(title, taken) + ".png";
        Image picture = DrawHeatmap(place, ReadBackdrop(storage.BackdropFile(place.PlaceKey())), spread);
        WriteFileOrThrow(storage.Folder() / "Export" / folder / name, EncodePng(picture));
        section += fmt::format(R"({0}{1}/{2}"><img src="../Export/{1}/{2}" alt="" loading="lazy">)"
                               "<b>{3}</b><small>{4}</small></a>\n",
                               linkBegins, EscapeUrl(folder), EscapeUrl(name), EscapeHtml(title),
                               EscapeHtml(TimeLooked(place, words)));
    }
    return section + "</section>\n";
}

} // namespace

HeatmapExport::Words HeatmapExport::PageWords() {
    Words words{{"Language", LanguageTools::CurrentLanguageCode()}};
    for (std::string name : {"About", "Longest", "LookedMinutes", "LookedSeconds", "Never", "Title"})
        words[name] = LanguageTools::GetTranslation("HeatmapPage/" + name);
    return words;
}

int HeatmapExport::SaveAsPictures(const HeatmapDataStorage& storage, const Words& words) {
    storage.RemoveOldSessions();
    RemoveLastPictures(storage);
    std::map<std::string, std::vector<HeatmapData>> tours;
    int count = 0;
    for (HeatmapData& place : storage.LoadAllPlaces()) {
        tours[place.tourKey].push_back(std::move(place));
        count++;
    }
    // The last pictures are gone by now, and no new page is written.
    if (count == 0) return 0;

    std::set<std::string> taken;
    std::map<std::string, std::string> sections;
    for (auto& [key, places] : tours) {
        // `taken` spans the loop, so two tours with one title get different folders. No list is
        // empty, since an entry is made by adding a place.
        std::string folder = ExportName(places.front().tourTitle, taken);
        // The map's order lists the tours by name on the page, not by key.
        sections[Lower(folder)] = ExportTour(storage, std::move(places), folder, words);
    }
    std::string list;
    Failure error;
    for (auto& [folder, section] : sections) list += section;
    auto page = ReadFile(Folders::Assets() / "texts" / "heatmaps.html", &error);
    if (!page) throw Failed(error);
    for (auto& [name, word] : words) page = Replace(*page, fmt::format("{{[{}]}}", name), EscapeHtml(word));
    // The tours go in after the words, so that a marker such as {[About]} within a title stays as
    // it is.
    WriteFileOrThrow(ViewerFile(storage), Replace(*page, "<!-- tours -->", list));
    return count;
}

} // namespace lumora
