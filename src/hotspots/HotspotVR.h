#pragma once

#include "engine/base/Event.h"
#include "engine/net/Address.h"
#include "engine/scene/Object.h"
#include "foundation/values/Record.h"
#include "hotspots/HotspotModes.h"
#include "scripts/ScriptTarget.h"
#include "state/tour/Navigator.h"

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace lumora {

class DescriptionHandler;
class ElementControl;
class HotspotMark;
class Label;

/// A mark on the picture, an arrow on the ground, or an area of the picture.
enum class HotspotType { Normal, Arrow, Poly };

/// On which side of its mark a description opens. Center: wherever there is room.
enum class ImageAlignment { Center, Left, Right, Top, Bottom };

/// A hotspot of the present node. It holds the tour's data for it and shows its name under the pointer. A click leads
/// to another place, opens its medium, or shows its description.
class HotspotVR : public Component, public ScriptTarget {
public:
    void OnDestroy() override;

    // Filled in by the code that makes the hotspot.
    HotspotType hotspotType = HotspotType::Normal;
    std::string nodeId;
    int nodeSetIndex = -1, targetNodeSetIndex = -1;
    /// In degrees and metres.
    float pan = 0, tilt = 0, distance = 0;
    /// The name of the same hotspot's object for the other eye.
    std::string otherHotspot;
    /// All values that the tour has for the hotspot.
    Record hotspotDict;
    /// The element to which the hotspot's scripts belong. Without one, Init makes the hotspot an element of its own.
    Ref<ElementControl> elementControl;
    /// For an area that a skin shows: the skin takes each click, runs its actions and the scripts, and then calls
    /// `FollowClick`.
    std::function<void()> clickInSkin;
    /// The hotspot in whose description this one stands.
    Ref<HotspotVR> parentHotspot;
    /// Makes the other hotspot, in a description, a copy of this one.
    void AppearsAlsoAs(HotspotVR& other);

    /// Reads the rest from `hotspotDict`. Call this once, when everything above is filled in.
    void Init();

    // Filled in by Init. Titles and descriptions are in the tour's own language.
    const HotspotMode* x_mode = &HotspotModes::none;
    std::string hotspotId, hotspotSkinId, x_url, x_targetnode, targetTitle, targetDesc, targetNodePan;
    std::string vrScriptOnStart, vrScriptOnClick, vrScriptOnClose, vrScriptOnEnter, vrScriptOnExit;
    ImageAlignment imageAlignment = ImageAlignment::Center;
    /// Whether the hotspot's id or skin id contains this word, in the same letter case.
    bool HasMarker(std::string_view marker) const;
    /// A click opens nothing: the hotspot's content shows while a pointer is on it.
    bool OnlyHovers() const { return hoverOnly; }
    /// Whether a click does anything.
    bool AnswersClicks() const { return !hoverOnly && !leadsNowhere; }
    /// The texts as viewers read them: translated, with placeholders filled in.
    std::string Title() const { return ReadableTitle(targetTitle); }
    static std::string ReadableTitle(const std::string& authored);
    std::string Description() const;

    // Called for pointers. However many there are, the first one enters and the last one leaves.
    void MyPointerEnter();
    void MyPointerLeave();
    /// Also called by scripts, by the hotspot's own timer, and for a click on another device.
    void MyClick();
    /// What a click does behind its script: it opens what the hotspot names, or closes it.
    void FollowClick();
    /// Plays the sound and shows the pictures that wait for a pointer on the hotspot.
    void ShowUnderPointer(bool on);
    /// Opens a link in the description, as a mark with that link does.
    void OpenLink(std::string_view address);
    /// The same, by the link's place among those of the description.
    void OpenLinkAt(size_t place);
    /// Leaves for another tour, if that can be opened; at this node of it, unless it is empty.
    void OpenTour(const Address& address, const std::string& node, Navigator::FindTour find = {}) const;
    /// Runs a script of the hotspot, with the placeholders in it filled in.
    void RunScript(const std::string& script);

    // The title and the description.
    bool SetTitle(std::string_view title) override;
    /// Shows a message instead of the title, at once.
    void ShowTitle(std::string_view title);
    /// Shows the title, or hides it, as it is wanted now.
    void UpdateTitle();
    void SetVisited(bool visited, bool failed = false);
    /// Shows at the mark whether the hotspot's sound plays.
    void SetPlaying(bool playing);
    /// Whether the description or the picture is open beside the hotspot.
    bool IsOpen() const { return isOpen; }
    /// The object that shows or plays the hotspot's medium; null when none is open.
    Object* Media() const { return media.Get(); }
    /// Also called by the opened medium when it closes.
    void Close();
    /// Closes the description on the other devices of a session too.
    void CloseDescription();
    /// Raised for every hotspot.
    static inline Event<> onDescriptionOpened;

    // For scripts.
    bool Click() override;
    std::string ClickScript() const override { return vrScriptOnClick; }

    // The hotspot's state as JSON, for a user who watches this device.
    std::string GetState() const;
    void SetState(std::string_view json);

private:
    void FollowPreferences();
    void ReadMarkers();
    void StartTimer();
    Routine TimerActivation(double seconds);
    HotspotVR* Twin() const;
    void UpdateLanguage();
    void WatchVariables();
    void UpdateValues();
    void SetHovered(bool hovered);
    void UpdateMark();
    void ShowFillImage();
    void HideFillImage();

    /// Whether the next click only closes the hotspot.
    bool OnlyCloses() const;
    bool ActsAtItsMark() const;
    void Mirror(std::string_view method) const;
    /// Does what a click leads to; false when nothing can open it.
    bool Act();
    bool ActAtMark();
    void OpenNode();
    bool OpenMedia(HotspotVR& beside);
    /// Whether the tour names a file that it may not have.
    bool IsRefused() const { return x_url.empty() && !hotspotDict["url"].empty(); }
    void OpenDescription(const HotspotVR& about, std::string_view note = {});
    void ReportClick() const;
    std::string OpenMediaName() const;

    Ref<HotspotMark> mark;
    /// Shows the name of a hotspot without a mark.
    Ref<Label> titleAtPointer;
    Ref<DescriptionHandler> description;
    /// The hotspot of which this one is a copy, and the copy that shows now.
    Ref<HotspotVR> original, copy;
    Ref<Object> media;
    /// The variables that the texts have named so far.
    std::set<std::string> watched;
    bool initialized = false, isOpen = false, isHovered = false, isEntered = false, showsMessage = false;
    bool isPlaying = false;
    bool alwaysShowTitle = false, alwaysHideTitle = false;
    /// `hoverOnly`: a click only runs the script. `noClickAction`: looking at the hotspot does not click it.
    bool hoverOnly = false, noClickAction = false, leadsNowhere = false;
    bool audioPlayOnHover = false, audioPlayOnHoverOnce = false;
    std::optional<double> lastClick;
    RoutineHandle messageTime, waitingClick;
};

} // namespace lumora
