#include "tour/TourArrival.h"

#include "content/TellAuthor.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "panorama/LoadTourData.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/Navigator.h"
#include "state/tour/TourState.h"
#include "tour/TourFileLoader.h"
#include "tour/TourManager.h"
#include "tour/readers/TourReader.h"
#include "ui/dialogs/ErrorManager.h"
#include "ui/dialogs/LoadingIndicator.h"

namespace lumora {

namespace {

std::string Words(std::string_view term, const std::vector<std::string>& arguments = {}) {
    return LanguageTools::GetTranslation(fmt::format("Arrival/{}", term), {}, arguments);
}

std::string TourFile() { return WithoutSecrets(TourState::loadingXmlPath + TourState::loadingXmlFile); }

/// The skin's file for a script: it lies beside the script under the same name.
std::string SkinOfScript(std::string script) {
    size_t ending = script.find(".js");
    return ending == std::string::npos ? script : script.replace(ending, 3, ".xml");
}

/// The skin that the tour's author names: in the skin settings, or in a line of the tour's comment.
std::string NamedSkin() {
    constexpr std::string_view name = "lumo_skinpath";
    if (auto* value = TourState::open.skinData.parameters.Find(name)) return *value;
    for (auto& line : Split(TourState::open.tourDict["masternode_comment"], "\n"))
        if (size_t place = line.find(fmt::format("{}=", name)); place != std::string::npos)
            return std::string(Trim(std::string_view(line).substr(place + name.size() + 1)));
    return {};
}

/// The path of the tour's skin below its folder; empty when it has none.
std::string SkinPath() {
    if (std::string named = NamedSkin(); !named.empty()) return named;
    const VedezInfoData& info = TourState::currentVedezInfo;
    if (!info.vrskinJs.empty()) return SkinOfScript(info.vrskinJs);
    const std::string& usual = Customization::Get().appSkinSettings.defaultSkinPath;
    if (!usual.empty()) return usual;
    return TourState::hasVedezInfo ? SkinOfScript(info.skinJs) : "skin.xml";
}

void LoadSkin() {
    if (!Customization::Get().appSettings.allowSkin) return;
    Address address = TourState::Named(SkinPath());
    bool isNamed = !NamedSkin().empty();
    // A skin can read and show files, so a tour from the web gets no skin from the user's folders.
    if (address && (TourState::currentTourType != TourType::Online || address.OnWeb()))
        return TourFileLoader::LoadSkinFiles(address, isNamed);
    if (isNamed) TellAuthor("skin", {}, SkinPath(), Failure{Failure::Kind::OutsideFolder});
    SkinLoadState::MarkSkinLoadSettled(false);
}

/// Lets marks and skin know the places that were seen before the visitor left for another tour.
void RecallVisits() {
    std::set<std::string> seen;
    for (size_t set = 0; set < TourState::open.eyeNodePairs.size(); set++)
        if (TourState::IsVisited(TourState::currentTourXml, int(set)))
            seen.insert(TourState::open.eyeNodePairs[set].front());
    SkinLoadState::SetVisits(std::move(seen), {});
}

/// The folder in which a tour has to lie, for a tour that was not found in this device's own folders.
std::string StorageHint(std::string_view file) {
    bool external = StorageManager::externalFound && file.find(StorageManager::externalStoragePath) != file.npos;
    std::string folder = external ? StorageManager::externalStoragePath : StorageManager::internalStoragePath;
    while (folder.ends_with('/')) folder.pop_back();
    // On a computer that is connected to a headset, the headset's folders are shown without these beginnings.
    for (std::string_view device : {"/storage/emulated/0/", "/mnt/sdcard/"})
        if (file.find(device) != file.npos) return Words("PlaceOnDevice", {Replace(folder, device, "")});
    return Words("PlaceInStorage", {folder});
}

std::string ExplainMissingTour(const Failure& error) {
    std::string file = TourFile();
    bool online = IsWebAddress(file);
    if (online && (!TourState::MenuAllowed() || Customization::Get().appSettings.brandedVersion))
        return Words("CheckWifi");
    if (!TourState::MenuAllowed() && error.IsMissing()) return Words("NotFound", {file, StorageHint(file)});
    return Words("NotLoaded", {file, ReasonForUser(error)});
}

} // namespace

void TourArrival::Await(Place place) {
    first = std::move(place);
    StateManager::tourLoadPhase = TourLoadPhase::LoadingXml;
}

void TourArrival::CallOff() {
    reading = {};
    StateManager::tourLoadPhase = TourLoadPhase::Idle;
}

void TourArrival::OnTourXmlLoaded(std::string xml) {
    StateManager::tourLoadPhase = TourLoadPhase::ParsingData;
    reading = TourReader::ReadTour(std::move(xml), first.node);
    reading.Then([this](const Failure& error) {
        if (!error) {
            RecallVisits();
            EventManager::onTourConfigLoaded(TourState::loadingXmlFile, TourState::loadingXmlPath);
            LoadSkin();
            LoadTourData::OpenPanorama(TourState::open.startNode, first.pan, false, PanoramaCaller::TourStart);
            return;
        }
        Log::Error("[TourArrival] {}: {}", TourFile(), error);
        // Only authors are helped by the line of the mistake.
        EventManager::onAuthorError(error.ForLog());
        // An encrypted file is a valid one.
        GiveUp(error == Failure::Kind::Encrypted ? ReasonForUser(error)
                                                 : Words("Invalid", {TourFile(), ReasonForUser(error)}));
    });
}

void TourArrival::OnTourXmlError(const Failure& error) const {
    Log::Error("[TourArrival] {}: {}", TourFile(), error);
    GiveUp(ExplainMissingTour(error), IsWebAddress(TourFile()));
}

void TourArrival::OnTourXmlRefused(const Failure& reason) const {
    GiveUp(Words("Refused", {TourFile(), ReasonForUser(reason)}));
}

void TourArrival::Refuse(std::string_view address) const {
    Log::Error("[TourArrival] No tour can be fetched from {}", address);
    std::string message = Words("AddressRefused", {std::string(address)});
    if (StateManager::IsSplash()) return GiveUp(message);
    Dialogs::Get().ShowError(message, Words("Title"));
    EventManager::onTourFailed(message);
}

void TourArrival::StayHere(std::string_view reason) const {
    std::string message = fmt::format("{} {}", reason, LanguageTools::GetTranslation("Place/StaysOpen"));
    ErrorManager::ShowError({.title = Words("Title"), .text = message, .ofPlace = true});
}

bool TourArrival::OnNothingToSee(const std::string& reason) const {
    if (!TourState::MenuAllowed()) return false;
    TourFileLoader::Instance()->ResetLoader();
    LoadTourData::ResetTour();
    GiveUp(reason, true);
    return true;
}

void TourArrival::GiveUp(const std::string& message, bool mayHelpToRepeat) const {
    StateManager::tourLoadPhase = TourLoadPhase::Idle;
    LoadingIndicator::Hide();
    auto tryAgain = [node = first.node] {
        Navigator::Get().StartTour(TourState::tour, TourState::currentTourType, true, node);
    };
    if (TourState::MenuAllowed()) {
        Navigator::Get().ShowMenu(true);
        mayHelpToRepeat ? Dialogs::Get().ShowRetry(message, Words("Title"), tryAgain, true)
                        : ErrorManager::ShowError({.title = Words("Title"), .text = message, .ofPlace = true});
    } else {
        // Without a menu there is nothing behind the message to return to. On a public screen nobody may end the
        // program.
        ErrorManager::The().QueueError(
            {.title = Words("Title"), .text = message, .onOk = tryAgain, .okText = "Dialog/TryAgain", .ofPlace = true});
    }
    EventManager::onTourFailed(message);
}

} // namespace lumora
