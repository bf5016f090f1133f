#include "library/TourCardReader.h"

#include "content/TourFile.h"
#include "content/XmlEncryption.h"
#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "tour/readers/TourReader.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

std::unordered_map<std::string, TourFacts> knownFacts;

/// Only one file is fetched at a time: an object of this class holds the turn.
struct TurnToFetch {
    static inline bool taken = false;
    TurnToFetch() { taken = true; }
    TurnToFetch(const TurnToFetch&) = delete;
    ~TurnToFetch() { taken = false; }
};

std::string FirstText(std::initializer_list<std::string> texts) {
    for (const std::string& text : texts)
        if (!Trim(text).empty()) return std::string(Trim(text));
    return {};
}

/// The front of a node's cube. With several resolutions, the sharpest one that fits into a single tile.
std::string FrontOf(const TourData& tour, const std::string& nodeId, const Record& node) {
    auto found = tour.tileLevels.find(nodeId);
    if (found == tour.tileLevels.end()) return node["input_tile0url"];
    const std::vector<int>& widths = found->second.widths;
    double tile = ReadInteger(node["input_leveltilesize"]).value_or(512);
    auto best = std::ranges::min_element(widths, {}, [&](int width) { return width > 1.1 * tile ? width : -width; });
    return best == widths.end() ? "" : found->second.Address(int(best - widths.begin()), {});
}

void DescribePlainTour(TourFacts& facts, TourReading& reading) {
    const TourData& tour = reading.tour;
    const Record& values = tour.tourDict;
    std::string start = tour.panoDict.contains(values["start"]) ? values["start"] : reading.nodeOrder.front();
    const Record& node = reading.tour.panoDict[start];
    // The default title that krpano's tool gives to every tour.
    bool stock = reading.type == "krpano" && values["tour_title"] == "Virtual Tour";
    facts.title = stock ? "" : FirstText({values["tour_title"], node["userdata_title"]});
    facts.author = FirstText({values["tour_author"], values["masternode_author"], node["userdata_author"]});
    facts.pictures = {values["thumbnail"],
                      reading.document->document_element().child("scene").attribute("thumburl").value()};
    facts.views = {FrontOf(tour, start, node), node["prev0url"]};
    facts.places = int(tour.eyeNodePairs.size());
    facts.hasQuiz = tour.tourHasQuestions;
    facts.isFilm = !node["input_video_url"].empty();
}

/// May be called on any thread.
TourFacts DescribeFiles(const std::string& xml, const std::string& info, const TourReadOptions& options) {
    TourFacts facts;
    if (auto onWrapper = XmlEncryption::TitleOf(xml))
        facts = {.title = *onWrapper, .enciphered = true};
    else if (TourReading reading = TourReader::Parse(xml, options); !reading.error)
        DescribePlainTour(facts, reading);
    else
        facts.error = reading.error;
    if (auto json = ParseJson(WithoutBom(info)))
        if (const Json* preview = FindMember(*json, "preview")) Fill(*preview, "img", facts.pictures.emplace_back());
    std::erase(facts.pictures, "");
    std::erase(facts.views, "");
    return facts;
}

TourFacts DescribeLocalTour(const Address& address, TourFacts before, const TourReadOptions& options) {
    Path file = address.File();
    std::string stamp = TourCardReader::StampOf(file);
    if (!stamp.empty() && stamp == before.stamp) return before;
    Failure error;
    auto xml = ReadFile(file, &error);
    if (!xml) return {.error = error};
    TourFacts facts = DescribeFiles(*xml, ReadFile(file.parent_path() / "gginfo.json").value_or(""), options);
    facts.stamp = stamp;
    return facts;
}

Pending<HttpResponse> FetchForCard(Address address) {
    return Http::Send({.address = std::move(address), .timeout = 10, .largestBody = 8 << 20});
}

/// Servers that generate a tour's file often send it with a web page's type.
bool BeginsLikePage(std::string_view text) {
    text = text.substr(0, 2048);
    size_t page = std::min(LowerAscii(text).find("<html"), LowerAscii(text).find("<!doctype html"));
    // A tour's file may hold whole web pages in its descriptions.
    return std::ranges::all_of(tourRoots, [&](auto root) { return page < text.find(fmt::format("<{}", root)); });
}

Routine DescribeWebTour(Address address, TourReadOptions options, TourFacts& facts) {
    while (TurnToFetch::taken) co_await NextFrame();
    TurnToFetch turn;
    HttpResponse answer = co_await FetchForCard(address);
    auto wasAnswered = [&answer] {
        return answer.error == Failure::Kind::Refused || answer.error == Failure::Kind::Redirected;
    };
    bool leadsOn = answer.Ok() ? BeginsLikePage(answer.body) : wasAnswered();
    // A list that names only a folder means this file, unless the folder's tour is another one.
    bool isGuessed = address.Name() == "pano.xml";
    if (leadsOn && (isGuessed || address.Ending() != "xml")) {
        FoundTourFile found;
        co_await FindTourFile(isGuessed ? address.Folder() : address, FetchForCard, found);
        if (found.address) std::tie(address, answer) = std::tie(found.address, found.answer);
    }
    bool unreachable = !answer.Ok() && !wasAnswered();
    address = address.AnsweredBy(answer.machine);
    facts = {.xmlFile = address.Text(), .source = address, .error = answer.error, .unreachable = unreachable};
    if (answer.Ok() && BeginsLikePage(answer.body)) facts.error = {Failure::Kind::PageWithoutTour};
    if (facts.error) co_return;

    HttpResponse info = co_await FetchForCard(address.Named("gginfo.json"));
    auto describe = [xml = std::move(answer.body), info = std::move(info.body), options](std::stop_token) {
        return DescribeFiles(xml, info, options);
    };
    JobResult<TourFacts> read = co_await Workers::Run(std::move(describe));
    facts = read.value.value_or(TourFacts{.error = read.error});
    facts.xmlFile = address.Text();
    facts.source = address;
}

} // namespace

Routine TourCardReader::Read(Address address, TourFacts& facts) {
    const AppSettings& settings = Customization::Get().appSettings;
    TourReadOptions options{settings.supportsPano2vrVersion, settings.legacyQuizRemapToSkin};
    const TourFacts* known = Known(address.Text());
    facts = known ? *known : TourFacts();
    if (!address.OnWeb()) {
        auto describe = [address, before = facts, options](std::stop_token) {
            return DescribeLocalTour(address, before, options);
        };
        JobResult<TourFacts> read = co_await Workers::Run(std::move(describe));
        facts = read.value.value_or(TourFacts{.error = read.error});
        facts.xmlFile = address.Text();
        facts.source = address;
    } else if (!known || facts.error) {
        co_await DescribeWebTour(address, options, facts);
    }
    knownFacts[address.Text()] = knownFacts[facts.xmlFile] = facts;
}

const TourFacts* TourCardReader::Known(const std::string& address) {
    auto found = knownFacts.find(address);
    return found == knownFacts.end() ? nullptr : &found->second;
}

void TourCardReader::Forget(const std::string& address) { knownFacts.erase(address); }

std::string TourCardReader::StampOf(const Path& file) {
    std::error_code problem;
    auto size = std::filesystem::file_size(file, problem);
    auto time = std::filesystem::last_write_time(file, problem).time_since_epoch().count();
    return problem ? "" : fmt::format("{} {}", size, time);
}

} // namespace lumora
