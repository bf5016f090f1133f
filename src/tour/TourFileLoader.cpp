#include "tour/TourFileLoader.h"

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
#include "skin/SkinGlobals.h"
#include "skin/reading/SkinTemplate.h"
#include "skin/types/SkinPictureSources.h"
#include "state/skin/SkinLoadState.h"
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
    NeededFile(std::string address, double patience) : address(std::move(address)), patience(patience) { Ask(); }

    /// Call this in each frame until it returns true.
    bool Over() {
        if (!answer.Ready()) return Time::UnscaledNow() > *heard + patience;
        const HttpResponse& response = answer.Value();
        bool mayHelp = response.failure == HttpResponse::Failure::Connection || response.status >= 500;
        if (!mayHelp || std::exchange(repeated, true)) return true;
        Log::Info("[TourFileLoader] Asking again for {}: {}", WithoutSecrets(address), response.error);
        Ask();
        return false;
    }
    HttpResponse Take() {
        if (answer.Ready()) return answer.Take();
        return {.failure = HttpResponse::Failure::Timeout, .error = "the server does not answer"};
    }

private:
    void Ask() {
        answer = Http::Send(
            {.address = address, .onProgress = [heard = heard](int64_t, int64_t) { *heard = Time::UnscaledNow(); }});
    }

    std::string address;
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

/// Publishes the contents of the information file. A missing or damaged file counts as empty.
void PublishInfo(const HttpResponse& response) {
    std::string error = "it is no object";
    auto file = response.Ok() ? ParseJson(TextOf(response), &error) : std::nullopt;
    VedezInfoData& info = TourState::currentVedezInfo = {};
    TourState::hasVedezInfo = file && file->is_object();
    if (TourState::hasVedezInfo) {
        Fill(*file, "configuration", info.configuration);
        if (auto* skin = FindMember(*file, "skin")) Fill(*skin, "js", info.skinJs);
        if (auto* skin = FindMember(*file, "vrskin")) Fill(*skin, "js", info.vrskinJs);
        if (auto* external = FindMember(*file, "external")) info.externalJs = TextsOf(*external, "js");
    } else if (response.Ok()) {
        Log::Info("[TourFileLoader] Failed to parse gginfo.json: {}", error);
        if (!IsWebPage(TextOf(response))) EventManager::onAuthorError("The file gginfo.json can't be read: " + error);
    } else {
        Log::Info("[TourFileLoader] No gginfo.json found (optional): {}", response.error);
    }
    TourState::ggInfoReady = true;
    EventManager::onGGInfoReady();
}

/// An information file may name any XML file beside it, and nothing elsewhere.
bool IsPlainName(std::string_view name) {
    return !name.empty() && UnescapeUrl(name).find_first_of("/\\") == std::string::npos;
}

/// Plain text, which nearly every tour has, is not sent through a worker.
Routine Unwrap(std::string& xml, std::string address, XmlEncryption::Kind kind, std::string* refusal = nullptr) {
    bool takesTime = XmlEncryption::MayBeWrapper(xml);
    auto open = [text = std::move(xml), address, kind](std::stop_token) mutable {
        std::pair<std::string, std::string> opened;
        opened.first = XmlEncryption::ProcessXmlString(std::move(text), address, kind, &opened.second);
        return opened;
    };
    std::pair<std::string, std::string> opened;
    if (!takesTime)
        opened = open({});
    else if (auto job = co_await Workers::Run(std::move(open)))
        opened = std::move(*job);
    xml = std::move(opened.first);
    if (refusal) *refusal = opened.second;
}

} // namespace

void TourFileLoader::Awake() { Claim(*this); }

void TourFileLoader::Load(const std::string& folder, const std::string& xmlFile) {
    ResetLoader();
    tourPath = folder;
    StartRoutine(LoadTour(xmlFile));
}

Routine TourFileLoader::LoadTour(std::string xmlFile) {
    bool guessed = xmlFile.empty();
    if (guessed) xmlFile = "pano.xml";
    NeededFile asked(tourPath + xmlFile, tourTimeout);
    HttpResponse info = co_await Http::Get(tourPath + "gginfo.json", optionalTimeout);
    PublishInfo(info);
    co_await Until([&asked] { return asked.Over(); });
    HttpResponse tour = asked.Take();

    std::string named = TourState::currentVedezInfo.configuration;
    if (guessed && named.empty() && tour.failure == HttpResponse::Failure::Status) named = "tour.xml";
    if (IsPlainName(named) && named != xmlFile) {
        Log::Info("[TourFileLoader] Configuration mismatch: gginfo says '{}', retrying", named);
        NeededFile other(tourPath + named, tourTimeout);
        co_await Until([&other] { return other.Over(); });
        HttpResponse retry = other.Take();
        if (!retry.Ok()) Log::Info("[TourFileLoader] Configuration retry also failed: {}", retry.error);
        // If this fails too, the file that came first is better than nothing.
        if (retry.Ok() || !tour.Ok()) {
            tour = std::move(retry);
            xmlFile = named;
        }
    }
    if (!tour.Ok()) co_return onTourXmlFailed(tour.error);
    TourReach::SetCurrent(TourReach(tour.machine));
    std::string refusal;
    co_await Unwrap(tour.body, tourPath + xmlFile, XmlEncryption::Kind::Tour, &refusal);
    if (refusal.empty())
        onTourXmlLoaded(tour.body);
    else
        onTourXmlRefused(refusal);
}

void TourFileLoader::LoadSkinFiles(const std::string& skinXmlUrl) {
    auto* loader = Instance();
    if (!loader) return;
    Log::Info("[TourFileLoader] Loading skin: {}", WithoutSecrets(skinXmlUrl));
    SkinLoadState::BeginLoading();
    loader->skinLoad.Stop();
    loader->skinLoadWatchdog.Stop();
    loader->skinLoadWatchdog = loader->StartRoutine(loader->WatchSkin());
    loader->skinLoad = loader->StartRoutine(loader->LoadSkin(skinXmlUrl));
}

std::string TourFileLoader::PlaceSkin(const std::string& skinXmlUrl) const {
    std::string folder = RemoveFilenameFromUrl(skinXmlUrl), file = skinXmlUrl.substr(folder.size());
    SkinLoadState::skinPath = folder == tourPath ? folder + "skin/" : folder;
    // An export puts the skin's script beside the tour, and the rest of the skin into a folder of its own.
    if (folder.ends_with("/skin/") && file == "skin.xml") folder.resize(folder.size() - 5);
    return folder + Path(file).replace_extension(".js").string();
}

Routine TourFileLoader::LoadSkin(std::string skinXmlUrl) {
    const AppSkinSettings& settings = Customization::Get().appSkinSettings;
    std::string scriptUrl = PlaceSkin(skinXmlUrl);
    std::optional<NeededFile> script(std::in_place, scriptUrl, skinTimeout),
        xml(std::in_place, skinXmlUrl, skinTimeout);
    Pending<HttpResponse> templateXml, templateJs;
    if (settings.allowSkinTemplateFiles) {
        templateXml = Http::Get(SkinLoadState::skinPath + "skin-template.xml", optionalTimeout);
        templateJs = Http::Get(SkinLoadState::skinPath + "skin-template.js", optionalTimeout);
    }

    SkinFiles files;
    co_await Until([&xml] { return xml->Over(); });
    files.xml = TextOf(xml->Take());
    std::string fallback = tourPath + settings.fallbackSkinPath;
    if (files.xml.empty() && !settings.fallbackSkinPath.empty() && fallback != skinXmlUrl) {
        Log::Info("[TourFileLoader] Skin XML failed; retrying with fallback: {}", WithoutSecrets(fallback));
        scriptUrl = PlaceSkin(fallback);
        script.emplace(scriptUrl, skinTimeout);
        xml.emplace(fallback, skinTimeout);
        co_await Until([&xml] { return xml->Over(); });
        files.xml = TextOf(xml->Take());
    }
    std::string refusal;
    co_await Unwrap(files.xml, skinXmlUrl, XmlEncryption::Kind::Skin, &refusal);
    if (!refusal.empty()) EventManager::onAuthorError("The skin is left out. " + refusal);
    if (files.xml.empty()) {
        Log::Info("[TourFileLoader] Skin XML failed; settling skin load without waiting for skin.js/template");
        onSkinLoaded(files);
        co_return;
    }

    co_await Until([&script] { return script->Over(); });
    files.js = TextOf(script->Take());
    files.jsName = scriptUrl.starts_with(tourPath) ? scriptUrl.substr(tourPath.size()) : scriptUrl;
    if (settings.allowSkinTemplateFiles) {
        co_await SkinTemplate::WaitForExtraction();
        std::string folder = (SkinTemplate::Folder() / "").string(), builtIn = AppInfo::filePrefix + folder;
        files.templateXml = TextOf(co_await templateXml);
        co_await Unwrap(files.templateXml, "skin-template.xml", XmlEncryption::Kind::Skin);
        if (files.templateXml.empty()) {
            std::string text = TextOf(co_await Http::Get(builtIn + "skin-template.xml"));
            files.templateXml = RewriteTemplateImagePaths(text, folder + "skin/");
        }
        files.templateJs = TextOf(co_await templateJs);
        if (files.templateJs.empty()) files.templateJs = TextOf(co_await Http::Get(builtIn + "skin-template.js"));
    }
    onSkinLoaded(files);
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
