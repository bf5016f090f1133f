/*
 * Turns the texts of a skin into live elements. Load resets the old skin and starts one routine,
 * which hands the script and the XML to workers and waits for their results. SkinReading then
 * makes the element trees from the merged parts, removes the elements that serve as patterns for
 * copies, and sets up one root after the other. It pauses until the next frame whenever the time
 * for building is used up. The rules begin after the last root is finished. Progress is kept in
 * the counters of SkinLoadState.
 */
#include "skin/reading/SkinLoader.h"

#include "LUMO-Tools/SkinParser.h"
#include "engine/base/Clock.h"
#include "engine/base/DiagTimer.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinRules.h"
#include "skin/pointers/FaderOverlay.h"
#include "skin/reading/SkinCreator.h"
#include "skin/reading/SkinDocument.h"
#include "skin/reading/TreeBuild.h"
#include "skin/types/SkinSound.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"

namespace lumora {

namespace {

// CallOff swaps this for an empty handle, so a second call doesn't stop the same routine again.
RoutineHandle skinOnItsWay;

/// Builds the elements of a document, in each frame for as long as the budget allows.
class SkinReading {
public:
    Routine SkinParseXml(std::vector<pugi::xml_node> parts);

private:
    Routine MakeRoots(pugi::xml_node elements);
    void MakeRoot(const pugi::xml_node& node);
    Routine Work();

    // One stack of steps serves all roots. Work empties it before the next root adds its own.
    TreeBuild build;
    // Both references are tested before use: Make may have returned null, and a root may be
    // destroyed as a marker template before its setup.
    std::vector<std::pair<Ref<SkinCanvasHolder>, Ref<SkinElement>>> roots;
    // The first slice begins with this object, so declaring the variables and sizing the canvas
    // count towards it.
    double sliceBegan = Time::Real();
};

// The names of the child tags become the keys, so the sound finds its settings under the names
// used in the XML.
void ProcessSound(const pugi::xml_node& node) {
    Record values;
    for (auto& child : node.children()) values.Set(child.name(), InnerText(child));
    Object& holder = *SkinGlobals::SoundHolder;
    Object::Create(SkinCreator::ObjectName(values["id"], holder), holder).Add<SkinSound>().Init(values);
}

/// This size is only for headsets: over a screen, a canvas has the screen's shape.
void SizeRootCanvas(const std::vector<pugi::xml_node>& parts) {
    // Each stylesheet replaces the result of the one before, so the last one counts. Without any,
    // the edition's size is used.
    std::optional<glm::vec2> authored;
    for (auto& part : parts)
        if (std::string_view(part.name()) == "embeddedstylesheet")
            authored = CssVRStyles::ParseLUMOStyles(InnerText(part)).canvasScaleReference;
    SkinGlobals::RootCanvas = authored.value_or(Customization::Get().appSkinSettings.canvasSize);
}

// An element that contains the copier stays, because destroying it would take the copier along.
void RemoveLook(const std::string& id, const SkinElement& copier) {
    for (auto& look : SkinGlobals::ElementsWithId(id)) {
        if (!look || copier.GetObject().IsBelow(look->GetObject())) continue;
        if (look->parentElement) std::erase(look->parentElement->childElements, look);
        look->GetObject().Destroy();
    }
}

/// Elements that maps and markers copy are not shown themselves. Their nodes stay in `skinXmlElementNodes`.
void RemoveMarkerTemplates() {
    // A mark can name two looks, a map one. The copier is tested again for each key, as removing
    // an earlier look may have destroyed it.
    for (auto& copier : SkinGlobals::SkinElements())
        for (auto [type, key] :
             {std::pair("map", "mapmarkercloneid"), {"mark", "normalcloneid"}, {"mark", "activecloneid"}})
            if (copier && copier->skin_type == type) RemoveLook(copier->elementDict.GetDictString(key), *copier);
}

// Variables are declared before the first element is made, so they exist when the build steps read
// the elements' rules.
Routine SkinReading::SkinParseXml(std::vector<pugi::xml_node> parts) {
    for (auto& skin : SkinGlobals::document->select_nodes("//skin")) SkinRules::DeclareVariables(skin.node());
    SizeRootCanvas(parts);
    for (auto& part : parts) {
        std::string_view kind = part.name();
        if (kind == "elements") co_await MakeRoots(part);
        if (kind == "sound") ProcessSound(part);
    }

    // This waits until all parts are built, because a map can name a look that comes later in the
    // document. It precedes the setup, so that no work goes into looks that are thrown away.
    RemoveMarkerTemplates();
    SkinLoadState::skinParseInitTotal = int(SkinGlobals::ElementCount());
    // Each root is set up and laid out before the next begins. A canvas whose element is missing
    // is still finished, with null in its place.
    for (auto& [holder, root] : roots) {
        if (root) build.SetUp(*root);
        co_await Work();
        if (holder) SkinCreator::FinishCanvas(*holder, root.Get());
    }
}

Routine SkinReading::MakeRoots(pugi::xml_node elements) {
    auto nodes = elements.children("element");
    // Added up, since a document can have several parts with elements. Only the outermost elements
    // count here.
    SkinLoadState::skinParseRootsTotal += int(std::distance(nodes.begin(), nodes.end()));
    for (auto& node : nodes) {
        MakeRoot(node);
        // New steps go before older ones, so this root's steps are done before the next root is
        // made.
        co_await Work();
    }
}

void SkinReading::MakeRoot(const pugi::xml_node& node) {
    std::string id = ChildText(node, "id");
    // The number is given before any of the returns below. Elements that are left out thus have a
    // place in the order too, and the counter still reaches the total: three roots get 0, 1 and 2.
    SkinGlobals::xmlDefinitionOrder[id] = SkinLoadState::skinParseRootsCreated++;
    if (SkinCreator::IsOnlyForBrowsers(id)) return;
    if (ChildText(node, "type") == "hotspot") return SkinCreator::AddHotspotTemplate(node);
    // An empty list allows every id. Hotspot templates have already returned above, so the list
    // doesn't limit them.
    auto& allowed = Customization::Get().appSkinSettings.allowElements;
    if (!allowed.empty() && std::ranges::find(allowed, id) == allowed.end()) return;

    SkinCanvasHolder& holder = SkinCanvasHolder::CreateRoot(node);
    roots.emplace_back(holder, build.Make(node, holder.Content(), nullptr));
}

// The slice carries over from one call to the next, so several small roots can share a frame. It
// begins anew only after a wait for the next frame.
Routine SkinReading::Work() {
    while (build.StepWithinSlice(sliceBegan)) {
        co_await NextFrame();
        sliceBegan = Time::Real();
    }
}

void TakeSkinScript(JobResult<SkinParserData> script) {
    // An unreadable script is reported, but doesn't end the loading: the elements are still built.
    if (!script) return SkinCreator::ReportMistake("The skin's script can't be read: " + script.error.ForLog());
    SkinGlobals::skinJsData = std::move(*script);
    for (auto& block : SkinGlobals::skinJsData.Translations) ProjectTranslation::ParseSkinTranslation(block);
}

Routine ReadSkinFiles(SkinFiles files) {
    // The template's script comes first. The line break keeps its last line from running into the
    // first line of the skin's script.
    auto parsing = Workers::Run([text = files.templateJs + "\n" + files.js, name = files.jsName](std::stop_token) {
        return SkinParser::Parse(text, name);
    });
    auto merging = Workers::Run([xml = std::move(files.xml), added = std::move(files.templateXml)](std::stop_token) {
        return SkinDocument::MergeSkinTemplate(xml, added);
    });

    JobResult<SkinDocument> read = co_await std::move(merging);
    // A mistake can come together with a usable document. It is reported then, and the loading
    // goes on; only a missing document ends it.
    if (std::string mistake = read ? read->mistake : "The skin can't be read: " + read.error.ForLog(); !mistake.empty())
        SkinCreator::ReportMistake(mistake);
    if (!read || !read->document) co_return SkinLoadState::MarkSkinLoadSettled(false);
    TakeSkinScript(co_await std::move(parsing));
    SkinGlobals::document = read->document;

    // The steps hold the address of the TreeBuild in this object. It lives in the routine's frame,
    // and so outlasts the waits between steps.
    SkinReading reading;
    co_await reading.SkinParseXml(std::move(read->parts));
    SkinLoadState::SetParsed(true);
    Log::Info("[SkinLoader] The skin stands, with {} elements", SkinGlobals::ElementCount());
    DIAG(LogReport("component"));
    FaderOverlay::DetectFaderElements();
    SkinRules::Begin();
    // The skin's first actions may open another tour.
    if (SkinLoadState::skinParsed) SkinLoadState::MarkSkinLoadSettled(true);
}

} // namespace

void SkinLoader::Load(SkinFiles files) {
    SkinGlobals::ResetSkin();
    // No XML means no skin: this is settled at once, without a routine.
    if (files.xml.empty()) return SkinLoadState::MarkSkinLoadSettled(false);
    SkinLoadState::BeginLoading();
    skinOnItsWay = SkinGlobals::Build().StartRoutine(ReadSkinFiles(std::move(files)));
}

void SkinLoader::CallOff() {
    std::exchange(skinOnItsWay, {}).Stop();
    // The stopped routine no longer reaches its own end, so the counters and the deferring of
    // events are put back here.
    SkinLoadState::skinParseRootsTotal = SkinLoadState::skinParseRootsCreated = 0;
    SkinLoadState::skinParseInitTotal = SkinLoadState::skinParseInitDone = 0;
    SkinEvents::deferEventsDuringParse = false;
}

} // namespace lumora
