#include "hotspots/HotspotVR.h"

#include "content/TellAuthor.h"
#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/Quiz.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/values/TextMatch.h"
#include "hotspots/ButtonCreator.h"
#include "hotspots/HotspotSelector.h"
#include "hotspots/HotspotTools.h"
#include "hotspots/marks/HotspotCustomImage.h"
#include "hotspots/marks/HotspotMark.h"
#include "hotspots/marks/NodePreviewImage.h"
#include "hotspots/marks/ShowPanAngle.h"
#include "hotspots/opened/DescriptionHandler.h"
#include "hotspots/opened/ExternalTour.h"
#include "hotspots/opened/LinksInText.h"
#include "images/TextConverter.h"
#include "media/overlays/ImageFunctions.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/skin/SkinPlaceholders.h"
#include "state/tour/Navigator.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourLists.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/pointing/ControllerHandler.h"
#include "xr/pointing/GazeControl.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

constexpr std::string_view opensHere = "opens", endsHere = "ends";

/// What the next click means on this device.
std::string_view AimAt(const HotspotVR& hotspot) {
    bool ends = hotspot.IsOpen() || (hotspot.Media() && hotspot.x_mode->nextClick == NextClick::Ends);
    return ends ? endsHere : opensHere;
}

/// Repeats another device's click. Where the mark is open already, or no longer, the click would do the opposite.
/// Older devices don't tell the aim.
void RepeatClick(HotspotVR& hotspot, std::string_view aim) {
    bool toAndFro = hotspot.vrScriptOnClick.empty() && !hotspot.parentHotspot && !Quiz::Get().AsksForAreas();
    if (aim.empty() || !toAndFro || aim == AimAt(hotspot)) hotspot.MyClick();
}

const bool hotspotRepeatable =
    MethodTable::AddRepeatable<HotspotVR>("MyClick", RepeatClick) &&
    MethodTable::AddRepeatable<HotspotVR>("CloseDescription",
                                          [](HotspotVR& hotspot, std::string_view) { hotspot.Close(); }) &&
    MethodTable::AddRepeatable<HotspotVR>("OpenLinkAt", [](HotspotVR& hotspot, std::string_view place) {
        hotspot.OpenLinkAt(size_t(ReadInteger(place).value_or(-1)));
    });

/// The values of a hotspot with the same words that has this link.
Record LinkedFrom(Record hotspot, const std::string& url) {
    const HotspotMode& mode = HotspotMode::ForLink(url);
    std::string address = url, node;
    if (&mode == &HotspotModes::node) node = Replace(Replace(url, "{", ""), "}", "");
    if (size_t end = url.find('#'); &mode == &HotspotModes::tour && end != url.npos)
        address = url.substr(0, end), node = url.substr(end + 1);
    mode.GiveTo(hotspot);
    hotspot.Set("url", url);
    // What a visitor has typed may stand in the link, and must not run as a script.
    std::string command = url.substr(0, url.find_first_of("(;"));
    hotspot.Set("x_url", &mode == &HotspotModes::command ? command : TourState::Named(address).Text());
    hotspot.Set("x_targetnode", node);
    for (const char* ofMark : {"target", "lumo_h_onclick", "lumo_h_onclose"}) hotspot.Set(ofMark, "");
    return hotspot;
}

constexpr size_t longestTitle = 500, longestDescription = 12000;

/// In seconds: so soon after a click, neither another click nor a pointer counts.
constexpr double shortestPause = 0.1;

bool TooSoonAfter(std::optional<double> click) { return click && Time::Now() - *click < shortestPause; }

/// The same key may hold a node hotspot's view or the window for a web page: such values mean no side.
ImageAlignment ReadAlignment(std::string_view target) {
    static constexpr std::string_view names[] = {"center", "left", "right", "top", "bottom"};
    auto found = std::ranges::find(names, LowerAscii(Trim(target)));
    return found == std::end(names) ? ImageAlignment::Center : ImageAlignment(found - names);
}

/// The member of a hotspot's state that tells of an open medium.
std::string StateMember(const HotspotMode& mode) { return fmt::format("open{}", mode.medium); }

/// The text without tags that are not meant for reading, and cut to a reasonable length.
std::string Readable(std::string_view text, size_t longest) {
    std::string words = TextConverter::Convert(Replace(StripHTML(text), "</hotspot>", ""));
    std::string plain = SkinPlaceholders::ForReaders(SkinPlaceholders::FormatSealed(Trim(words)));
    return LengthUtf16(plain) > longest ? CutUtf16(plain, longest) + "..." : plain;
}

} // namespace

// The tour's data.

void HotspotVR::Init() {
    initialized = true;
    hotspotId = hotspotDict["id"];
    hotspotSkinId = hotspotDict["skinid"];
    x_mode = HotspotMode::Of(hotspotDict);
    x_url = hotspotDict["x_url"];
    x_targetnode = hotspotDict["x_targetnode"];
    targetTitle = StripHTML(hotspotDict["title"]);
    targetDesc = hotspotDict["description"];
    if (x_mode == &HotspotModes::node) targetNodePan = Split(hotspotDict["target"], "/").front();
    imageAlignment = ReadAlignment(hotspotDict["target"]);
    vrScriptOnStart = hotspotDict["lumo_h_onstart"];
    vrScriptOnClick = hotspotDict["lumo_h_onclick"];
    vrScriptOnClose = hotspotDict["lumo_h_onclose"];
    vrScriptOnEnter = hotspotDict["lumo_h_onenter"];
    vrScriptOnExit = hotspotDict["lumo_h_onexit"];

    bool area = hotspotType == HotspotType::Poly;
    if (!elementControl)
        elementControl = VRScript::SetElementId(GetObject(), hotspotId, area ? "Polygon" : "Hotspot", hotspotSkinId);
    mark = GetObject().GetBelow<HotspotMark>(true);
    if (mark && !parentHotspot) {
        ShowPanAngle::AddTo(*this, mark->GetObject());
        HotspotCustomImage::AddTo(*this, *mark);
        NodePreviewImage::AddTo(*this, *mark);
    }
    FontReplacer::ChangeFont(GetObject(), true);
    ProjectTranslation::onLanguageChanged.Add(*this, [this] { UpdateLanguage(); });
    WatchVariables();
    ControllerButtons::emptyButtonPress.Add(*this, [this] {
        if (isOpen) HotspotTools::CloseOpenHotspots();
    });

    FollowPreferences();
    for (auto* each : {&preferences.alwaysShowTitles, &preferences.hotspotsMarkVisitedPanoramas})
        each->onChange.Add(*this, [this](Scope scope) {
            if (scope == Scope::Global) FollowPreferences();
        });
    if (!parentHotspot && !NodeState::cameBack) StartTimer();
}

void HotspotVR::FollowPreferences() {
    ReadMarkers();
    UpdateTitle();
    if (x_mode == &HotspotModes::node)
        SetVisited(SkinLoadState::nodesVisited.contains(x_targetnode) &&
                   preferences.hotspotsMarkVisitedPanoramas.Get());
}

bool HotspotVR::HasMarker(std::string_view marker) const {
    return hotspotId.find(marker) != std::string::npos || hotspotSkinId.find(marker) != std::string::npos;
}

void HotspotVR::ReadMarkers() {
    bool area = hotspotType == HotspotType::Poly;
    alwaysShowTitle = HasMarker("_showtitle") || preferences.alwaysShowTitles.Get();
    alwaysHideTitle = !HasMarker("_showtitle") && preferences.alwaysHideTitles.Get();
    alwaysHideTitle |= hotspotId.find("hidetitle") != std::string::npos || HasMarker("_hidetitle");
    // A mark within a description has room for its name, and nothing else says what it is for.
    alwaysShowTitle |= bool(parentHotspot);
    alwaysShowTitle &= hotspotType == HotspotType::Normal;

    auto inAnyCase = [&](std::string_view marker) {
        return ContainsIgnoringCase(hotspotId, marker) || ContainsIgnoringCase(hotspotSkinId, marker);
    };
    hoverOnly = inAnyCase("_hover");
    leadsNowhere = x_mode == &HotspotModes::none && x_url.empty() && targetDesc.empty() && vrScriptOnClick.empty();
    noClickAction = inAnyCase("_nohover") || (area && leadsNowhere);
    bool sounds = area && x_mode == &HotspotModes::audio;
    audioPlayOnHoverOnce = sounds && ContainsIgnoringCase(hotspotId, "_hoveronce");
    audioPlayOnHover = sounds && ContainsIgnoringCase(hotspotId, "_hover") && !audioPlayOnHoverOnce;
}

void HotspotVR::StartTimer() {
    constexpr double usualSeconds = 5;
    static const Pattern digits("_timer([0-9]+)");
    if (hotspotId.find("_timer") == std::string::npos) return;
    auto written = digits.Find(hotspotId);
    StartRoutine(TimerActivation(written ? ReadNumber((*written)[1]).value_or(usualSeconds) : usualSeconds));
}

Routine HotspotVR::TimerActivation(double seconds) {
    co_await Seconds(seconds);
    // Over the menu, a film would cover it, and a tour would take the viewer out of it.
    co_await Until([] { return !StateManager::IsMenu(); });
    GuidedSession::Unsent byTour(GuidedSession::Reach::ByTour);
    Log::Info("[HotspotVR TimerActivation] Hotspot with timer activated: {}", hotspotId);
    lastClick.reset();
    MyClick();
}

std::string HotspotVR::ReadableTitle(const std::string& authored) {
    return Readable(ProjectTranslation::GetTranslation(authored), longestTitle);
}

std::string HotspotVR::Description() const {
    return Readable(ButtonCreator::WithoutButtons(ProjectTranslation::GetTranslation(targetDesc)), longestDescription);
}

void HotspotVR::RunScript(const std::string& script) {
    if (elementControl && !script.empty())
        elementControl->ExecuteCommands(hotspotId, SkinPlaceholders::FormatSealed(script));
}

HotspotVR* HotspotVR::Twin() const {
    if (otherHotspot.empty()) return nullptr;
    for (HotspotVR* other : NodeObjects::All<HotspotVR>())
        if (other->GetObject().Name() == otherHotspot) return other;
    return nullptr;
}

// Titles and descriptions.

bool HotspotVR::SetTitle(std::string_view title) {
    targetTitle = title;
    UpdateLanguage();
    return true;
}

void HotspotVR::ShowTitle(std::string_view title) {
    // Long enough to be read, even when the finger has left.
    constexpr double seconds = 4;
    for (HotspotVR* eye : {this, Twin()}) {
        if (!eye) continue;
        eye->showsMessage = true;
        eye->SetTitle(title);
        eye->messageTime.Stop();
        eye->messageTime = eye->After(seconds, [eye] {
            eye->showsMessage = false;
            eye->UpdateTitle();
        });
    }
}

void HotspotVR::UpdateLanguage() {
    WatchVariables();
    UpdateTitle();
    if (description) description->Refresh();
}

/// A translation, or a title from a script, may name others than the texts before.
void HotspotVR::WatchVariables() {
    for (auto* words : {&targetTitle, &targetDesc})
        for (auto& name : SkinPlaceholders::NamedIn(ProjectTranslation::GetTranslation(*words)).variables)
            if (watched.insert(name).second)
                SkinEvents::RegisterElementEvent(*this, "variable", name, [this] { UpdateValues(); });
}

void HotspotVR::UpdateValues() {
    UpdateTitle();
    if (description) description->UpdateWords();
    if (auto* besidePicture = media ? media->Get<DescriptionHandler>() : nullptr) besidePicture->UpdateWords();
}

/// An open panel shows the name as its heading. An area has no place for its name, so that stands at the pointer.
void HotspotVR::UpdateTitle() {
    bool wanted = (isHovered || showsMessage || alwaysShowTitle) && !alwaysHideTitle && !isOpen;
    if (mark) {
        mark->nameIsTarget = alwaysShowTitle && !alwaysHideTitle;
        return mark->ShowTitle(wanted ? Title() : "");
    }
    wanted &= !Quiz::Get().HidesPolyTitles();
    Label* atPointer = wanted ? ControllerHandler::activeTitle.Get() : nullptr;
    if (Ref<Label> before = std::exchange(titleAtPointer, atPointer); before && before != atPointer)
        before->SetText({});
    if (atPointer) atPointer->SetText(Title());
}

void HotspotVR::OnDestroy() {
    if (titleAtPointer) titleAtPointer->SetText({});
}

void HotspotVR::UpdateMark() {
    UpdateTitle();
    if (!mark) return;
    mark->SetLit(isOpen || isPlaying || (isHovered && !isEntered));
    mark->Raise(isOpen ? 2 : isHovered);
}

void HotspotVR::SetVisited(bool visited, bool failed) {
    if (mark) mark->SetVisited(visited, failed);
}

void HotspotVR::SetPlaying(bool playing) {
    for (HotspotVR* eye : {this, Twin(), copy.Get()}) {
        if (!eye) continue;
        eye->isPlaying = playing;
        if (eye->mark) eye->mark->SetIcon(playing ? Look::Icon::stop : x_mode->sign.icon);
        eye->UpdateMark();
    }
}

// Pointers.

void HotspotVR::MyPointerEnter() {
    if (!IsInteractionAllowed(GetObject()) || TooSoonAfter(lastClick)) return;
    isEntered = true;
    SetHovered(true);
    if (HotspotVR* twin = Twin()) twin->SetHovered(true);
    ShowFillImage();
    ShowUnderPointer(true);
    RunScript(vrScriptOnEnter);
}

void HotspotVR::MyPointerLeave() {
    isEntered = false;
    SetHovered(false);
    if (HotspotVR* twin = Twin(); twin && !twin->isEntered) twin->SetHovered(false);
    HideFillImage();
    ShowUnderPointer(false);
    RunScript(vrScriptOnExit);
}

void HotspotVR::ShowUnderPointer(bool on) {
    if (on && (audioPlayOnHover || audioPlayOnHoverOnce) && !media)
        media = x_mode->open(*this, MediaRequest::Of(*this));
    if (!on && audioPlayOnHover && media) media->Destroy();
    ImageFunctions::HoverThoseNamedBy(hotspotId, on);
}

void HotspotVR::SetHovered(bool hovered) {
    isHovered = hovered;
    UpdateMark();
}

void HotspotVR::ShowFillImage() {
    if (!GazeControl::gazeActive) return;
    bool isAnswer = hotspotType == HotspotType::Poly && Quiz::Get().AsksForAreas();
    if ((hoverOnly || noClickAction) && !isAnswer) {
        GazeControl::SetGazeObject(GetObject(), {}, nullptr, {});
        return GazeControl::OverrideProgress(GetObject(), 0);
    }
    GazeControl::SetGazeObject(GetObject(), {}, mark ? mark->ShowLoader(true) : nullptr, [self = Ref(this)] {
        if (self && IsInteractionAllowed(self->GetObject())) self->MyClick();
    });
}

void HotspotVR::HideFillImage() {
    if (GazeControl::gazeObject == &GetObject()) GazeControl::ResetGaze();
    if (mark) mark->ShowLoader(false);
}

// Clicks.

void HotspotVR::MyClick() {
    if (TooSoonAfter(lastClick)) return;
    lastClick = Time::Now();
    if (clickInSkin) return clickInSkin();
    HideFillImage();
    // The player's own mark may stand on no other device of a session. They hear of the menu itself.
    if (!elementControl && x_mode == &HotspotModes::menu) return Navigator::Get().ShowNearestMenu();
    // On a device that joined the session after this hotspot was opened, it is closed: a click there would open it now,
    // so only the closing is sent.
    Mirror(OnlyCloses() ? "CloseDescription" : "MyClick");
    GuidedSession::Unsent unsent;
    if (hotspotType == HotspotType::Poly && Quiz::Get().AsksForAreas()) return Quiz::Get().SelectPoly(GetObject());
    RunScript(vrScriptOnClick);
    FollowClick();
}

void HotspotVR::FollowClick() {
    bool area = hotspotType == HotspotType::Poly, isText = x_mode == &HotspotModes::none;
    if (hoverOnly || (isText && targetDesc.empty())) return;
    if (area) SetHovered(false);
    // Whoever tries a question again keeps what the guide has opened.
    if (!isOpen && !Quiz::Get().MayTryAgain(GetObject())) HotspotTools::CloseOpenHotspots(this);
    // An area with a script is a button, and its description is only a note for the author.
    if (isText && (!area || vrScriptOnClick.empty())) return isOpen ? Close() : OpenDescription(*this);

    // Reported before the click acts, while the values of the hotspot's own node still hold.
    ReportClick();
    if (isOpen)
        Close();
    else if (!Act())
        return (parentHotspot ? *parentHotspot : *this)
            .OpenDescription(*this, x_mode->open && IsRefused() ? "Reason/OutsideFolder" : "Hotspot/CannotOpen");
    // A link to another tour stays visible, as its title shows how far the other tour has come.
    if (parentHotspot && x_mode != &HotspotModes::tour) parentHotspot->MyClick();
}

bool HotspotVR::OnlyCloses() const {
    return isOpen && vrScriptOnClick.empty() && !parentHotspot && !Quiz::Get().AsksForAreas();
}

void HotspotVR::Mirror(std::string_view method) const {
    GuidedSession::Get().SendClick("Hotspot" + TourLists::currentMenu, GetObject(), "HotspotVR", method, AimAt(*this));
}

void HotspotVR::AppearsAlsoAs(HotspotVR& other) {
    other.original = *this;
    copy = other;
    if (isPlaying) other.SetPlaying(true);
}

/// A picture stands beside its mark, and a sound is stopped there: neither can end with the description.
bool HotspotVR::ActsAtItsMark() const { return original && x_mode->nextClick != NextClick::Opens; }

bool HotspotVR::ActAtMark() {
    if (original->isOpen) {
        original->Close();
        return true;
    }
    Object* visual = original->GetObject().Child("Visual");
    bool seen = visual && visual->ActiveInScene();
    return original->OpenMedia(seen || !parentHotspot ? *original : *parentHotspot);
}

bool HotspotVR::Act() {
    using namespace HotspotModes;
    if (ActsAtItsMark()) return ActAtMark();
    if (!x_mode->medium.empty()) return OpenMedia(*this);
    if (x_mode == &question) return Quiz::Get().OpenQuestion(GetObject());
    if (x_mode == &node) OpenNode();
    if (x_mode == &xml) OpenTour(TourState::Named(x_url), {});
    if (auto* link = Get<ExternalTour>(); link && x_mode == &tour) link->Follow(TourState::Named(x_url), x_targetnode);
    if (x_mode == &menu) Navigator::Get().ShowNearestMenu();
    if (x_mode == &command && elementControl) elementControl->ExecuteCommands(hotspotId, x_url);
    return true;
}

/// In another language, the same link may have another address. So other devices are told only its place.
void HotspotVR::OpenLink(std::string_view address) {
    auto links = LinksInText::In(Description());
    auto place = size_t(std::ranges::find(links, address) - links.begin());
    GuidedSession::Get().SendClick("Hotspot-Link", GetObject(), "HotspotVR", "OpenLinkAt", std::to_string(place));
    OpenLinkAt(place);
}

void HotspotVR::OpenLinkAt(size_t place) {
    auto links = LinksInText::In(Description());
    if (place >= links.size()) return;
    GuidedSession::Unsent unsent;
    std::string name = fmt::format("{}_link{}", GetObject().Name(), place);
    if (Object* before = GetObject().Child(name)) {
        auto& opener = *before->Get<HotspotVR>();
        if (opener.hotspotDict["url"] == links[place]) return opener.MyClick();
        before->Destroy();
    }
    Record link = LinkedFrom(hotspotDict, links[place]);
    if (!HotspotTools::IsWanted(link)) return OpenDescription(*this, "Hotspot/CannotOpen");
    HotspotVR& opener = HotspotSelector::MakeUnseen(link, nodeId, Object::Create(name, GetObject()));
    opener.parentHotspot = this;
    opener.elementControl = elementControl;
    opener.Init();
    opener.MyClick();
}

void HotspotVR::OpenTour(const Address& address, const std::string& node, Navigator::FindTour find) const {
    auto tellAuthor = [id = hotspotId, url = hotspotDict["url"]](const Failure& why) {
        TellAuthor("tour behind", id, url, why);
    };
    Navigator::Get().OpenLinkedTour(address, node, tellAuthor, std::move(find));
}

void HotspotVR::OpenNode() {
    if (!NodeState::nodeToLoad.empty()) return;
    Navigator::Get().OpenPanorama(x_targetnode, targetNodePan);
}

bool HotspotVR::OpenMedia(HotspotVR& beside) {
    if (!x_mode->open) return false;
    if (IsRefused()) {
        TellAuthor(x_mode->report, hotspotId, hotspotDict["url"], Failure{Failure::Kind::OutsideFolder});
        return false;
    }
    if (media && x_mode->nextClick == NextClick::Ends) {
        media->Destroy();
        return true;
    }
    MediaRequest request = MediaRequest::Of(*this);
    request.mark = beside;
    // A medium that is open already stays, and its opener may refuse a second one.
    if (Object* opened = x_mode->open(*this, request)) media = opened;
    isOpen = media && x_mode->nextClick == NextClick::ClosesPanel && hotspotType != HotspotType::Poly;
    UpdateMark();
    return true;
}

void HotspotVR::OpenDescription(const HotspotVR& about, std::string_view note) {
    if (!description) description = DescriptionHandler::Create(*this, *this);
    isOpen = true;
    description->Show(about, note);
    UpdateMark();
    onDescriptionOpened();
}

void HotspotVR::ReportClick() const {
    EventManager::onAnalytics("hotspotClick", {{"deviceId", AppInfo::userDeviceSerial},
                                               {"nodeId", NodeState::currentNodeId},
                                               {"targetNodeId", hotspotDict["url"]},
                                               {"mode", std::string(x_mode->name)},
                                               {"title", targetTitle},
                                               {"url", x_url},
                                               {"xmlFile", TourState::currentTourXml}});
}

void HotspotVR::Close() {
    bool showsPicture = std::exchange(isOpen, false) && media;
    if (showsPicture) media->Destroy();
    if (description) description->Hide();
    HideFillImage();
    UpdateMark();
    RunScript(vrScriptOnClose);
}

void HotspotVR::CloseDescription() {
    Mirror("CloseDescription");
    GuidedSession::Unsent unsent;
    Close();
}

// Scripts.

bool HotspotVR::Click() {
    if (x_mode != &HotspotModes::url || !StateManager::IsMenu()) {
        MyClick();
        return true;
    }
    // Over the menu, a page would cover it. A script may click again and again meanwhile.
    if (!waitingClick.Running())
        waitingClick = StartRoutine([click = GuidedSession::Unsent::Later([this] { MyClick(); })]() -> Routine {
            co_await Until([] { return !StateManager::IsMenu(); });
            click();
        });
    return true;
}

// State.

std::string HotspotVR::OpenMediaName() const {
    if (!media || isOpen) return {};
    return x_mode->toldByAddress ? x_url : media->Name();
}

std::string HotspotVR::GetState() const {
    Json state{{"initialized", initialized},
               {"title", targetTitle},
               {"description", ""},
               {"open", false},
               {"active", GetObject().Active()},
               {"lockTitle", isOpen},
               {"descriptionShowing", isOpen && !media},
               {"imageShowing", isOpen && media}};
    for (auto* mode : HotspotMode::All())
        if (!mode->medium.empty()) state[StateMember(*mode)] = mode == x_mode ? OpenMediaName() : "";
    return WriteJson(state);
}

void HotspotVR::SetState(std::string_view json) {
    std::string error;
    auto state = ParseJson(json, &error);
    if (!state || !state->is_object()) {
        Log::Error("[HotspotVR SetState] Exception error:  {} Path: {} JSON: {}", error, GetObject().ScenePath(), json);
        return;
    }
    bool active = true, shows = false;
    std::string text;
    Fill(*state, "active", active);
    GetObject().SetActive(active);
    if (Fill(*state, "title", text)) SetTitle(text);
    for (const char* member : {"descriptionShowing", "imageShowing"})
        if (bool showing = false; Fill(*state, member, showing)) shows |= showing;
    for (auto* mode : HotspotMode::All())
        if (!mode->medium.empty()) shows |= Fill(*state, StateMember(*mode).c_str(), text) && !text.empty();

    // The same state may come again and again: only a difference matters.
    if (shows == (isOpen || media)) return;
    lastClick.reset();
    if (shows || isOpen)
        MyClick();
    else
        media->Destroy();
}

} // namespace lumora
