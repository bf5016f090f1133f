#include "content/TourFile.h"

#include "engine/base/Json.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/base/Xml.h"
#include "foundation/storage/Addresses.h"

#include <algorithm>
#include <fstream>

namespace lumora {

namespace {

constexpr const char *infoFile = "gginfo.json", *usualPage = "index.html";

struct Candidate {
    std::string name;
    /// Off: it is the tour only if it looks like one, as pages name other XML files too.
    bool isSure = true;
};

/// The files that may be the folder's tour, the likeliest first: what its information file says, what its web page
/// opens, and the usual names.
std::vector<Candidate> CandidatesIn(std::string_view info, std::string_view page) {
    std::string configured;
    if (auto json = ParseJson(WithoutBom(info))) Fill(*json, "configuration", configured);
    if (!IsPlainName(configured)) configured.clear();
    std::vector<Candidate> candidates{{configured}, {XmlFileNamedIn(page), false}, {"pano.xml"}, {"tour.xml"}};
    std::erase_if(candidates, [](auto& candidate) { return candidate.name.empty(); });
    return candidates;
}

constexpr size_t lengthOfStart = 4096;

/// Whether a file begins like a tour, plain or enciphered: a folder may hold other XML files too.
bool LooksLikeTour(std::string start, std::string_view name) {
    static const Pattern root(R"(<!--[\s\S]*?-->|<([A-Za-z][\w.:-]*))");
    // Only plain letters are kept: the last letter may be cut in half, and names in XML are plain.
    std::erase_if(start, [](unsigned char letter) { return letter > 127; });
    for (auto& tag : root.FindAll(start)) {
        if (tag[0].starts_with("<!--")) continue;
        if (std::ranges::count(tourRoots, tag[1]) > 0 || tag[1] == "encrypted") return true;
        return start.find("CipherText") != start.npos && !StartsWithIgnoringCase(name, "skin");
    }
    return false;
}

bool LooksLikeTour(const Path& file) {
    std::string start(lengthOfStart, ' ');
    std::ifstream(file, std::ios::binary).read(start.data(), std::streamsize(start.size()));
    return LooksLikeTour(std::move(start), file.filename().string());
}

/// Whether this is one of krpano's files for settings or a skin: they look like the tour's own, but have no places.
bool LacksScenes(const Path& file) {
    std::string text = ReadFile(file).value_or("");
    return text.find("<krpano") != text.npos && text.find("<scene") == text.npos;
}

/// Everything else is a folder, whatever its name: "museum v1.2".
bool IsPage(const Address& place) {
    static constexpr std::string_view endings[] = {"html", "htm", "php", "asp", "aspx", "jsp"};
    return std::ranges::count(endings, place.Ending()) > 0 ||
           (place.OnWeb() && place.Name().find('?') != std::string::npos);
}

} // namespace

bool IsPlainName(std::string_view name) {
    return !name.empty() && UnescapeUrl(name).find_first_of("/\\") == std::string::npos;
}

Path TourFileIn(const Path& folder) {
    std::error_code ignored;
    auto text = [&](const char* name) { return ReadFile(folder / name).value_or(""); };
    for (auto& [name, isSure] : CandidatesIn(text(infoFile), text(usualPage)))
        if (IsPlainName(name) && std::filesystem::is_regular_file(folder / name, ignored) &&
            (isSure || LooksLikeTour(folder / name)))
            return folder / name;

    std::vector<Path> others;
    for (auto& entry : std::filesystem::directory_iterator(folder, ignored))
        if (EqualsIgnoringCase(entry.path().extension().string(), ".xml") && entry.is_regular_file(ignored) &&
            LooksLikeTour(entry.path()))
            others.push_back(entry.path());
    std::ranges::sort(others);
    auto tour = std::ranges::find_if_not(others, LacksScenes);
    if (tour == others.end()) tour = others.begin();
    return tour == others.end() ? Path() : *tour;
}

Routine FindTourFile(Address place, std::function<Pending<HttpResponse>(Address)> fetch, FoundTourFile& found) {
    found = {};
    bool isPage = IsPage(place);
    if (!isPage && !place.Name().empty()) place = place.ServedAt(place.Text() + "/");
    Pending<HttpResponse> info = fetch(place.Named(infoFile));
    HttpResponse page = co_await fetch(isPage ? place : place.Named(usualPage));
    // A server may show a page of another name for a folder.
    if (!isPage && place.OnWeb() && page.error.IsMissing()) page = co_await fetch(place);
    found.answer.error = page.Ok() ? Failure{Failure::Kind::PageWithoutTour} : page.error;
    // Where nobody answers, the next files would only be waited for in vain.
    if (page.error && page.status == 0) co_return;

    Address folder = page.machine.empty() ? place : place.AnsweredBy(page.machine);
    std::vector<Candidate> candidates = CandidatesIn((co_await info).body, page.Ok() ? page.body : "");
    if (place.OnDisk()) {
        auto look = [path = place.Folder().File()](std::stop_token) { return TourFileIn(path); };
        if (auto other = co_await Workers::Run(std::move(look))) candidates.push_back({other->filename().string()});
    }
    for (auto& [name, isSure] : candidates) {
        Address file = folder.Named(name);
        if (!file || (place.OnWeb() && !file.OnWeb())) continue;
        HttpResponse answer = co_await fetch(file);
        bool isTour = isSure ? !IsWebPage(RemoveBOM(answer.body))
                             : LooksLikeTour(answer.body.substr(0, lengthOfStart), file.Name());
        bool isHere = answer.Ok() && isTour;
        if (isHere || (answer.error.MayPass() && !found.address)) found = {std::move(file), std::move(answer)};
        if (isHere) co_return;
    }
}

} // namespace lumora
