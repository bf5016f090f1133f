#include "tour/readers/TourReader.h"

#include "content/TellAuthor.h"
#include "content/TourFile.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/base/Xml.h"
#include "engine/net/LocalFile.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/Misspelt.h"
#include "hotspots/HotspotModes.h"
#include "panorama/TagHandler.h"
#include "scripts/LUMOCommands.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/skin/SkinTriggers.h"
#include "state/skin/SkinVariables.h"
#include "state/tour/ComingTours.h"
#include "state/tour/TourNames.h"
#include "tour/readers/KrpanoTour.h"
#include "tour/readers/Pano2VrHotspots.h"
#include "tour/readers/Pano2VrTour.h"

namespace lumora {

namespace {

bool IsEncrypted(const pugi::xml_node& root) {
    return std::string_view(root.name()) == "encrypted" || root.child("encrypted") || root.child("CipherText");
}

/// The node with this name as the tour writes it; empty when there is none.
std::string FindNode(const std::string& name) {
    if (TourState::open.panoDict.contains(name)) return name;
    for (auto& id : SkinPlaceholders::nodeOrder)
        if (EqualsIgnoringCase(id, name)) return id;
    return {};
}

bool HasSights(const std::string& node) {
    return !TourState::NodeValues(node)["input_tile0url"].empty() || TourState::open.tileLevels.contains(node) ||
           TourState::HasMedia(node);
}

/// The node that was asked for has priority over the tour's own start node, if the tour has it.
void ChooseStartNode(const std::string& forceNode) {
    std::string start = FindNode(forceNode);
    if (start.empty() && !forceNode.empty())
        Log::Warning("[TourReader] The tour has no node \"{}\", it begins at its own start", forceNode);
    const std::string& authored = TourState::open.tourDict["start"];
    if (FindNode(authored).empty() && !authored.empty())
        TellAuthor("start node", authored, {}, "the tour has no such node");
    std::string own = FindNode(authored);
    if (own.empty()) own = SkinPlaceholders::nodeOrder.front();
    // A tour without a title is called after this node, wherever somebody enters it.
    TourState::open.tourDict.Set("start_title", TourState::NodeValues(own)["userdata_title"]);
    if (start.empty()) start = own;
    // A node of a kind that is not shown would leave the viewer in the dark.
    if (!HasSights(start))
        if (auto shown = std::ranges::find_if(SkinPlaceholders::nodeOrder, HasSights);
            shown != SkinPlaceholders::nodeOrder.end())
            start = *shown;

    TourState::open.startNode = start;
    TourState::open.startNodeSetIndex = TourState::NodeSetIndex(TourState::open.startNode);
    TourState::open.tourDict.Set("start", TourState::open.startNode);
    TourState::open.tourDict.Set("start_nodeset", std::to_string(TourState::open.startNodeSetIndex));
}

void ResolveAddresses(Record& record) {
    for (const char* key : {"x_url", "customimage", "poster", "maskimage"})
        if (auto* address = record.Find(key); address && !address->empty())
            record.Set(key, TourState::Named(*address).Text());
}

void FinishRecords() {
    for (auto* dictionary : {&TourState::open.hotspotsDict, &TourState::open.audioDict, &TourState::open.imageDict,
                             &TourState::open.videoDict, &TourState::open.modelDict})
        for (auto& [node, records] : *dictionary)
            for (auto& record : records)
                if (!HotspotModes::command.IsOf(record)) ResolveAddresses(record);
    for (auto& node : TourState::open.hotspotsDict) TourState::UpdateHotspotDistances(node.first);
}

/// Whether a local tour is missing. A folder may hold it without the page that the hotspot names.
bool LacksTour(const std::string& address) {
    return LocalFileMissing(address) &&
           (GetFileType(address) == "xml" ||
            TourFileIn(FindLocalFile(GetLocalUrl(RemoveFilenameFromUrl(address)))).empty());
}

/// Why the hotspot can't lead on; empty when it may.
std::string DeadEnd(const Record& hotspot) {
    const std::string &target = hotspot["x_targetnode"], &url = hotspot["url"];
    if (HotspotModes::node.IsOf(hotspot) && !TourState::open.panoDict.contains(target)) {
        std::string meant = FindNode(target);
        return fmt::format("the tour has no node \"{}\"{}", target, HintAt(meant));
    }
    if (HotspotModes::url.IsOf(hotspot) && TourState::open.panoDict.contains(url))
        return fmt::format("a node's id stands in braces, \"{{{}}}\"", url);
    if (HotspotModes::tour.IsOf(hotspot) && hotspot["x_url"].empty() && !IsWebAddress(hotspot["url"]))
        return fmt::format("\"{}\" lies outside the tour's folder and the folder for tours", hotspot["url"]);
    if (HotspotModes::tour.IsOf(hotspot) && LacksTour(ComingTours::LatestPlace(hotspot["x_url"])) &&
        !ComingTours::Has(GetLocalUrl(hotspot["x_url"])))
        return fmt::format("there is no file \"{}\"", hotspot["url"]);
    return {};
}

void TellOfDeadEnds(const std::string& node, const Record& hotspot) {
    auto tell = [&](std::string_view text) {
        EventManager::onAuthorError(fmt::format("Node \"{}\": the hotspot \"{}\" {}", node, hotspot["id"], text));
    };
    if (std::string reason = DeadEnd(hotspot); !reason.empty()) tell("leads nowhere: " + reason);
    static constexpr std::string_view directions[] = {"$fwd", "$(fwd)", "$bwd", "$(bwd)"};
    std::string view = hotspot["target"].substr(0, hotspot["target"].find('/'));
    if (HotspotModes::node.IsOf(hotspot) && view.starts_with('$') && !std::ranges::count(directions, view))
        tell(fmt::format("can't look to \"{}\": $fwd is ahead, and $bwd is back", view));
    // The panel of a picture or of a text opens on this side.
    if (HotspotModes::image.IsOf(hotspot) || HotspotModes::none.IsOf(hotspot)) {
        std::string_view side = NameMeantBy(Trim(hotspot["target"]), {"left", "right", "top", "bottom", "center"});
        if (!side.empty() && !EqualsIgnoringCase(side, Trim(hotspot["target"])))
            tell(fmt::format("has the target \"{}\": is \"{}\" meant?", hotspot["target"], side));
    }
}

void TellOfScript(const std::string& owner, std::string_view property, std::string_view script) {
    for (auto& mistake : LUMOCommands::FindMistakes(script))
        EventManager::onAuthorError(fmt::format("{}: in the script {}, {}", owner, property, mistake));
}

void TellOfMistakes() {
    constexpr std::string_view start = "userdata_custom_lumo_n_onstart", hook = "lumo_h_on";
    for (auto& node : SkinPlaceholders::nodeOrder) {
        TellOfScript(fmt::format("Node \"{}\"", node), "lumo_n_onstart", TourState::NodeValues(node)[start]);
        for (auto& hotspot : TourState::RecordsOf(TourState::open.hotspotsDict, node)) {
            TellOfDeadEnds(node, hotspot);
            std::string owner = fmt::format("Node \"{}\", hotspot \"{}\"", node, hotspot["id"]);
            if (HotspotModes::command.IsOf(hotspot)) TellOfScript(owner, "url", hotspot["x_url"]);
            for (auto& [key, value] : hotspot)
                if (key.starts_with(hook)) TellOfScript(owner, key, value);
        }
    }
}

} // namespace

Pending<Failure> TourReader::ReadTour(std::string text, std::string forceNode) {
    auto reading = Look(std::move(text));
    // Holding the answer keeps the worker's job going.
    auto [answer, giver] = Pending<Failure>::Create([reading] {});
    reading.Then([giver = giver, forceNode = std::move(forceNode)](const std::shared_ptr<TourReading>& result) {
        if (giver.Wanted()) giver.Give(Open(std::move(*result), forceNode));
    });
    return answer;
}

Pending<std::shared_ptr<TourReading>> TourReader::Look(std::string text) {
    auto& settings = Customization::Get().appSettings;
    TourReadOptions options{settings.supportsPano2vrVersion, settings.legacyQuizRemapToSkin};
    auto job = Workers::Run([text = std::move(text), options](std::stop_token) {
        return std::make_shared<TourReading>(Parse(text, options));
    });
    auto [answer, giver] = Pending<std::shared_ptr<TourReading>>::Create([job] {});
    job.Then([giver = giver](const JobResult<std::shared_ptr<TourReading>>& result) {
        auto reading = result ? *result : std::make_shared<TourReading>();
        if (!result) reading->error = result.error;
        giver.Give(std::move(reading));
    });
    return answer;
}

TourReading TourReader::Parse(std::string_view text, const TourReadOptions& options) {
    TourReading reading;
    std::string clean = RemoveBOM(XmlInUtf8(text));
    auto xml = ParseXml(clean);
    if (!xml || IsWebPage(clean)) {
        reading.error =
            IsWebPage(clean) ? Failure{Failure::Kind::WebPage} : Failure{Failure::Kind::TourDamaged, xml.error};
        return reading;
    }
    reading.document = std::move(xml.document);
    if (IsEncrypted(reading.document->document_element())) {
        reading.error = {Failure::Kind::Encrypted};
        return reading;
    }

    std::vector<pugi::xml_node> krpano;
    for (auto& found : reading.document->select_nodes("//krpano")) krpano.push_back(found.node());
    if (!krpano.empty()) {
        reading.type = "krpano";
        ReadKrpanoTour(reading, krpano, options);
    } else if (FixTourXml(*reading.document)) {
        reading.type = "pano2vr";
        ReadPano2VrTour(reading, reading.document->document_element(), options);
        reading.tour.currentXmlString = std::move(clean);
    } else {
        reading.error = {Failure::Kind::NoTourData};
    }
    return reading;
}

Failure TourReader::Open(TourReading reading, const std::string& forceNode) {
    TourState::tourXmlType = reading.type;
    if (reading.error) return reading.error;
    for (auto& mistake : reading.mistakes) EventManager::onAuthorError(mistake);
    // The default title of the tool that made it.
    if (reading.tour.tourDict["tour_title"] == "Virtual Tour" && reading.type == "krpano")
        reading.tour.tourDict.Set("tour_title", NameOfFolder(TourState::loadingXmlPath));

    TourState::open = std::move(reading.tour);
    SkinPlaceholders::nodeOrder = std::move(reading.nodeOrder);
    for (auto& [name, type, value] : TourState::open.variables) SkinVariables::CreateVariable(name, type, value);
    SkinTriggers::SetTriggerData("");
    ChooseStartNode(forceNode);
    // Tags may change the distance of hotspots.
    const std::string& first = SkinPlaceholders::nodeOrder.front();
    TagHandler::ActivateTags(Scope::Tour, TourState::open.panoDict[first]["userdata_tags"], first);
    TagHandler::ActivateTags(Scope::Tour, TourState::open.tourDict["masternode_tags"], "-1");
    FinishRecords();
    ProjectTranslation::ResetTranslations();
    if (reading.translations) ProjectTranslation::StoreTourTranslations(reading.translations);
    ProjectTranslation::AddRewritten(HotspotWords);
    TellOfMistakes();
    return {};
}

} // namespace lumora
