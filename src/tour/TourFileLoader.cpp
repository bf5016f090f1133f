#include "tour/TourFileLoader.h"

#include "content/TellAuthor.h"
#include "content/TourFile.h"
#include "content/XmlEncryption.h"
#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/base/Xml.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "hotspots/HotspotModes.h"
#include "skin/SkinGlobals.h"
#include "skin/reading/SkinTemplate.h"
#include "skin/types/SkinPictureSources.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/TourState.h"
#include "tour/readers/TourReading.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// Time limits in seconds: for a file that a tour can do without; for silence of the server before the XML file comes,
/// and before a file of the skin comes; and for the whole skin.
constexpr double optionalTimeout = 5, tourTimeout = 30, skinTimeout = 10, skinWatchdogTimeout = 60;

/// A file that a tour needs. On a slow connection it is waited for as long as data arrive, and after a failure of the
/// server it is requested once more.
class NeededFile {
public:
    NeededFile(Address address, double patience) : address(std::move(address)), patience(patience) { Ask(); }

    /// Call this in each frame until it returns true.
    bool Over() {
        if (!answer.Ready()) return Time::UnscaledNow() > *heard + patience;
        const HttpResponse& response = answer.Value();
        bool mayHelp = response.error.MayPass() && response.error != Failure::Kind::ServerSilent;
        if (!mayHelp || std::exchange(repeated, true)) return true;
        Log::Info("[TourFileLoader] Asking again for {}: {}", address.ForLog(), response.error);
        Ask();
        return false;
    }
    HttpResponse Take() {
        if (answer.Ready()) return answer.Take();
        return {.error = {Failure::Kind::ServerSilent}};
    }

private:
    void Ask() {
        answer = Http::Send(
            {.address = address, .onProgress = [heard = heard](int64_t, int64_t) { *heard = Time::UnscaledNow(); }});
    }

    Address address;
    double patience;
    Pending<HttpResponse> answer;
    std::shared_ptr<double> heard = std::make_shared<double>(Time::UnscaledNow());
    bool repeated = false;
};

/// Empty when the file is missing.
std::string TextOf(const HttpResponse& response) {
    std::string text = response.Ok() ? RemoveBOM(response.body) : std::string();
    return IsWebPage(text) ? std::string() : text;
}

std::vector<std::string> TextsOf(const Json& object, std::string_view name) {
    std::vector<std::string> texts;
    if (const Json* list = FindMember(object, name); list && list->is_array())
        for (auto& item : *list)
            if (item.is_string()) texts.push_back(item.get<std::string>());
    return texts;
}

/// The contents of the information file. A missing or damaged file counts as none.
std::optional<VedezInfoData> ReadInfo(const HttpResponse& response) {
    if (!response.Ok()) {
        Log::Info("[TourFileLoader] No gginfo.json found (optional): {}", response.error);
        return {};
    }
    std::string error = "it is no object";
    auto file = ParseJson(TextOf(response), &error);
    if (!file || !file->is_object()) {
        Log::Info("[TourFileLoader] Failed to parse gginfo.json: {}", error);
        if (!TextOf(response).empty()) EventManager::onAuthorError("The file gginfo.json can't be read: " + error);
        return {};
    }
    VedezInfoData info;
    Fill(*file, "configuration", info.configuration);
    if (auto* skin = FindMember(*file, "skin")) Fill(*skin, "js", info.skinJs);
    if (auto* skin = FindMember(*file, "vrskin")) Fill(*skin, "js", info.vrskinJs);
    if (auto* external = FindMember(*file, "external")) info.externalJs = TextsOf(*external, "js");
    return info;
}

/// Plain text, which nearly every tour has, is not sent through a worker.
Routine Unwrap(std::string& xml, std::string address, XmlEncryption::Kind kind, Failure* refusal = nullptr) {
    bool takesTime = XmlEncryption::MayBeWrapper(xml);
    auto open = [text = std::move(xml), address, kind](std::stop_token) mutable {
        std::pair<std::string, Failure> opened;
        opened.first = XmlEncryption::ProcessXmlString(std::move(text), address, kind, &opened.second);
        return opened;
    };
    std::pair<std::string, Failure> opened;
    if (!takesTime)
        opened = open({});
    else if (auto job = co_await Workers::Run(std::move(open)))
        opened = std::move(*job);
    xml = std::move(opened.first);
    if (refusal) *refusal = opened.second;
}

/// The first mark that shows and opens nothing beside a sound that waits: the skin's script may join the two. Empty
/// when there is none.
std::string MarkWithoutSound() {
    auto waits = [](const Record& sound) { return sound["loop"] == "-1" && sound["id"] != "_background"; };
    auto isMute = [](const Record& mark) {
        return HotspotModes::none.IsOf(mark) && !mark["skinid"].empty() && mark["description"].empty() &&
               mark["lumo_h_onclick"].empty();
    };
    for (auto& node : SkinPlaceholders::nodeOrder) {
        auto& marks = TourState::RecordsOf(TourState::open.hotspotsDict, node);
        auto mark = std::ranges::find_if(marks, isMute);
        if (mark != marks.end() && std::ranges::any_of(TourState::RecordsOf(TourState::open.audioDict, node), waits))
            return (*mark)["id"];
    }
    return {};
}

bool PlaysSounds(std::string_view script) {
    return std::ranges::any_of(std::array{"playSound(", "playPauseSound(", "playStopSound("},
                               [=](const char* call) { return script.find(call) != script.npos; });
}

} // namespace

void TourFileLoader::Awake() { Claim(*this); }

void TourFileLoader::Load(const Address& tour) {
    ResetLoader();
    StartRoutine(LoadTour(tour));
}

void TourFileLoader::Take(const TourFiles& files) {
    ResetLoader();
    Publish(files);
}

Routine TourFileLoader::LoadTour(Address asked) {
    TourFiles files;
    co_await Fetch(std::move(asked), files);
    Publish(files);
}

Routine TourFileLoader::Fetch(Address asked, TourFiles& files) {
    FoundTourFile found{asked, std::move(files.tour)};
    auto fetch = [](Address file) {
        double limit = file.Ending() == "xml" ? 0 : optionalTimeout;
        return Http::Get(std::move(file), limit);
    };
    if (found.answer.status == 0) {
        found.answer.error = {Failure::Kind::Unknown};
        if (asked.Name().empty()) co_await FindTourFile(asked, fetch, found);
    }
    files.file = found.address ? found.address : asked.Named("pano.xml");
    std::optional<NeededFile> wanted;
    if (!found.answer.Ok()) wanted.emplace(files.file, tourTimeout);
    files.info = ReadInfo(co_await Http::Get(asked.Named("gginfo.json"), optionalTimeout));
    if (wanted) co_await Until([&wanted] { return wanted->Over(); });
    HttpResponse tour = wanted ? wanted->Take() : std::move(found.answer);

    std::string named = files.info ? files.info->configuration : "";
    if (IsPlainName(named) && named != files.file.Name()) {
        Log::Info("[TourFileLoader] Configuration mismatch: gginfo says '{}', retrying", named);
        NeededFile other(asked.Named(named), tourTimeout);
        co_await Until([&other] { return other.Over(); });
        HttpResponse retry = other.Take();
        if (!retry.Ok()) Log::Info("[TourFileLoader] Configuration retry also failed: {}", retry.error);
        // If this fails too, the file that came first is better than nothing.
        if (retry.Ok() || !tour.Ok()) {
            tour = std::move(retry);
            files.file = asked.Named(named);
        }
    }
    files.tour = std::move(tour);
    if (!files.tour.Ok()) co_return;
    files.file = files.file.AnsweredBy(files.tour.machine);
    co_await Unwrap(files.tour.body, files.file.Text(), XmlEncryption::Kind::Tour, &files.refusal);
}

void TourFileLoader::Publish(const TourFiles& files) {
    TourState::currentVedezInfo = files.info.value_or(VedezInfoData());
    TourState::hasVedezInfo = files.info.has_value();
    TourState::ggInfoReady = true;
    EventManager::onGGInfoReady();
    if (!files.tour.Ok()) return onTourXmlFailed(files.tour.error);
    // From here on the tour has its own limits, and one name, whether it was asked for by its folder or its file.
    TourState::SetTour(files.file);
    if (files.refusal)
        onTourXmlRefused(files.refusal);
    else
        onTourXmlLoaded(files.tour.body);
}

void TourFileLoader::LoadSkinFiles(const Address& skinXml, bool isNamed) {
    auto* loader = Instance();
    if (!loader) return;
    Log::Info("[TourFileLoader] Loading skin: {}", skinXml.ForLog());
    SkinLoadState::BeginLoading();
    loader->skinLoad.Stop();
    loader->skinLoadWatchdog.Stop();
    loader->skinLoadWatchdog = loader->StartRoutine(loader->WatchSkin());
    loader->skinLoad = loader->StartRoutine(loader->LoadSkin(skinXml, isNamed));
}

Address TourFileLoader::PlaceSkin(const Address& skinXml) {
    std::string folder = skinXml.Folder().Text(), file = skinXml.Name();
    SkinLoadState::skinPath = folder == TourState::loadingXmlPath ? folder + "skin/" : folder;
    // An export puts the skin's script beside the tour, and the rest of the skin into a folder of its own.
    if (folder.ends_with("/skin/") && file == "skin.xml") folder.resize(folder.size() - 5);
    return skinXml.ServedAt(folder + Path(file).replace_extension(".js").string());
}

Routine TourFileLoader::LoadSkin(Address skinXmlUrl, bool isNamed) {
    const AppSkinSettings& settings = Customization::Get().appSkinSettings;
    Address scriptUrl = PlaceSkin(skinXmlUrl);
    std::optional<NeededFile> script(std::in_place, scriptUrl, skinTimeout),
        xml(std::in_place, skinXmlUrl, skinTimeout);
    Pending<HttpResponse> templateXml, templateJs;
    if (settings.allowSkinTemplateFiles) {
        Address folder = skinXmlUrl.ServedAt(SkinLoadState::skinPath);
        templateXml = Http::Get(folder.Named("skin-template.xml"), optionalTimeout);
        templateJs = Http::Get(folder.Named("skin-template.js"), optionalTimeout);
    }

    SkinFiles files;
    co_await Until([&xml] { return xml->Over(); });
    HttpResponse answer = xml->Take();
    files.xml = TextOf(answer);
    // Most tours have no skin, and some servers refuse what they do not have.
    if (answer.error == Failure::Kind::NotAllowed || answer.error.MayPass() || (answer.error && isNamed))
        TellAuthor("skin", {}, skinXmlUrl.Text(), answer.error);
    Address fallback = TourState::Named(settings.fallbackSkinPath);
    if (files.xml.empty() && !settings.fallbackSkinPath.empty() && fallback != skinXmlUrl) {
        Log::Info("[TourFileLoader] Skin XML failed; retrying with fallback: {}", fallback.ForLog());
        scriptUrl = PlaceSkin(fallback);
        script.emplace(scriptUrl, skinTimeout);
        xml.emplace(fallback, skinTimeout);
        co_await Until([&xml] { return xml->Over(); });
        files.xml = TextOf(xml->Take());
    }
    Failure refusal;
    co_await Unwrap(files.xml, skinXmlUrl.Text(), XmlEncryption::Kind::Skin, &refusal);
    if (refusal) EventManager::onAuthorError("The skin is left out. " + refusal.ForLog());
    if (files.xml.empty()) {
        Log::Info("[TourFileLoader] Skin XML failed; settling skin load without waiting for skin.js/template");
        onSkinLoaded(files);
        if (Path local = scriptUrl.File(); answer.error.IsMissing() && !isNamed && !local.empty() && exists(local))
            EventManager::onAuthorError(
                fmt::format("The skin is left out: there is {0}.js, but no {0}.xml", local.stem().string()));
        std::string mark = MarkWithoutSound();
        if (mark.empty()) co_return;
        co_await Until([&script] { return script->Over(); });
        if (PlaysSounds(TextOf(script->Take())))
            EventManager::onAuthorError(fmt::format(
                "The mark \"{}\" does nothing, as others may: its sound waits for {}, which is not run. Give it "
                "the property lumo_h_onclick, such as play(Sound01);",
                mark, scriptUrl.Name()));
        co_return;
    }

    co_await Until([&script] { return script->Over(); });
    files.js = TextOf(script->Take());
    const std::string &scriptText = scriptUrl.Text(), &tourPath = TourState::loadingXmlPath;
    files.jsName = scriptText.starts_with(tourPath) ? scriptText.substr(tourPath.size()) : scriptText;
    if (settings.allowSkinTemplateFiles) co_await TakeTemplate(std::move(templateXml), std::move(templateJs), files);
    onSkinLoaded(files);
}

Routine TourFileLoader::TakeTemplate(Pending<HttpResponse> xml, Pending<HttpResponse> js, SkinFiles& files) {
    co_await SkinTemplate::WaitForExtraction();
    std::string folder = (SkinTemplate::Folder() / "").string(), builtIn = AppInfo::filePrefix + folder;
    files.templateXml = TextOf(co_await xml);
    co_await Unwrap(files.templateXml, "skin-template.xml", XmlEncryption::Kind::Skin);
    if (files.templateXml.empty()) {
        std::string text = TextOf(co_await Http::Get(Address::OfProgram(builtIn + "skin-template.xml")));
        files.templateXml = RewriteTemplateImagePaths(text, folder + "skin/");
    }
    files.templateJs = TextOf(co_await js);
    if (files.templateJs.empty())
        files.templateJs = TextOf(co_await Http::Get(Address::OfProgram(builtIn + "skin-template.js")));
}

Routine TourFileLoader::WatchSkin() {
    co_await RealSeconds(skinWatchdogTimeout);
    if (!SkinLoadState::skinLoading) co_return;
    Log::Error("[TourFileLoader SkinLoadingWatchdog] skinLoading still true after {}s, force-clearing",
               skinWatchdogTimeout);
    EventManager::onAuthorError(fmt::format("The skin is left out: it did not stand after {} s", skinWatchdogTimeout));
    skinLoad.Stop();
    SkinGlobals::ResetSkin();
    SkinLoadState::MarkSkinLoadSettled(false);
}

std::string TourFileLoader::RewriteTemplateImagePaths(const std::string& xml, std::string_view folder) {
    if (xml.empty()) return xml;
    XmlResult parsed = ParseXml(xml);
    if (!parsed) {
        Log::Error("[TourFileLoader RewriteTemplateImagePaths] Parse failed, leaving XML untouched: {}", parsed.error);
        return xml;
    }
    for (auto& found : parsed.document->select_nodes("//image | //imageover | //imageactive")) {
        std::string path(Trim(InnerText(found.node())));
        bool whole = path.find("://") != path.npos || path.find(':') == 1 || path.find_first_of("/\\") == 0;
        if (path.empty() || whole || PictureInPlaceOfName(path)) continue;
        found.node().remove_children();
        found.node().text() = (std::string(folder) + path).c_str();
    }
    return WriteXml(*parsed.document);
}

} // namespace lumora
