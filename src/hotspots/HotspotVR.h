#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"
#include "foundation/values/Record.h"
#include "scripts/ScriptTarget.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

class DescriptionHandler;
class ElementControl;
class HotspotMark;
class Label;
enum class MediaKind;

/// A mark on the picture, an arrow on the ground, or an area of the picture.
enum class HotspotType { Normal, Arrow, Poly };

/// Where a description opens, from its mark. Center: wherever there is room.
enum class ImageAlignment { Center, Left, Right, Top, Bottom };

/// What lies over what among the things of a node.
namespace HotspotOrder {
inline constexpr int Area = -10, Mark = 0, Hovered = 1, Panel = 2, Open = 3;
}

/// A hotspot of the node that is shown. It knows what the tour says of it, shows its name under the pointer, and a
/// click on it leads on: to another place, to what it has to show, or to its description.
class HotspotVR : public Component, public ScriptTarget {
public:
    void OnDestroy() override;

    // What its creator knows.
    HotspotType hotspotType = HotspotType::Normal;
    std::string nodeId;
    int nodeSetIndex = -1, targetNodeSetIndex = -1;
    /// Degrees and metres.
    float pan = 0, tilt = 0, distance = 0;
    /// The name of the same hotspot's object for the other eye.
    std::string otherHotspot;
    /// All that the tour says of it.
    Record hotspotDict;
    /// Its scripts belong to this element. Without one, Init makes the hotspot an element of its own.
    Ref<ElementControl> elementControl;
    /// The hotspot in whose description it stands.
    Ref<HotspotVR> parentHotspot;

    /// Reads the rest from `hotspotDict`. Once, when everything above stands.
    void Init();

    // What Init has read. Titles and descriptions are in the tour's own language.
    std::string hotspotId, hotspotSkinId, x_mode, x_url, x_targetnode, targetTitle, targetDesc, targetNodePan;
    std::string vrScriptOnStart, vrScriptOnClick, vrScriptOnClose, vrScriptOnEnter, vrScriptOnExit;
    ImageAlignment imageAlignment = ImageAlignment::Center;
    /// Whether its id or its skin id holds this word, as it is written.
    bool HasMarker(std::string_view marker) const;
    /// A click opens nothing: what it has shows while a pointer is on it.
    bool OnlyHovers() const { return hoverOnly; }
    /// As the viewer reads them: translated, with placeholders filled in.
    std::string Title() const { return ReadableTitle(targetTitle); }
    static std::string ReadableTitle(const std::string& authored);
    std::string Description() const;

    // What pointers do. However many there are: one enter for the first, one leave for the last.
    void MyPointerEnter();
    void MyPointerLeave();
    /// Also called by scripts, by its own timer, and for a click on another device.
    void MyClick();
    /// Runs one of its scripts, with the placeholders in it filled in.
    void RunScript(const std::string& script);

    // What it shows.
    bool SetTitle(std::string_view title) override;
    /// A message in the place of its title, at once.
    void ShowTitle(std::string_view title);
    void SetVisited(bool visited);
    /// Its description or its picture stands beside it.
    bool IsOpen() const { return isOpen; }
    /// What shows or plays the medium that it has opened; null when none is open.
    Object* Media() const { return media.Get(); }
    /// Also called by what it has opened, when that closes.
    void Close();
    /// Closes on the other devices of a session too.
    void CloseDescription();
    /// Of any hotspot.
    static inline Event<> onDescriptionOpened;

    // What scripts do.
    bool Click() override;
    std::string ClickScript() const override { return vrScriptOnClick; }

    // How it stands, for somebody who watches this device: JSON.
    std::string GetState() const;
    void SetState(std::string_view json);

private:
    void FollowPreferences();
    void ReadMarkers();
    void StartTimer();
    Routine TimerActivation(double seconds);
    HotspotVR* Twin() const;
    void UpdateTitle();
    void UpdateLanguage();
    void SetHovered(bool hovered);
    void UpdateMark();
    void ShowFillImage();
    void HideFillImage();

    /// The next click does nothing else.
    bool OnlyCloses() const;
    void Mirror(std::string_view method) const;
    /// False when there is nobody to open what it leads to.
    bool Act();
    void OpenNode();
    bool OpenMedia(MediaKind kind);
    void OpenDescription(const HotspotVR& about, bool cannotOpen);
    void ReportClick() const;
    std::string OpenMediaName(std::string_view mode) const;

    Ref<HotspotMark> mark;
    /// Where its name stands now, when it has no mark.
    Ref<Label> titleAtPointer;
    Ref<DescriptionHandler> description;
    Ref<Object> media;
    bool initialized = false, isOpen = false, isHovered = false, isEntered = false, showsMessage = false;
    bool alwaysShowTitle = false, alwaysHideTitle = false;
    /// A click only runs its script; looking at it does not click.
    bool hoverOnly = false, noClickAction = false;
    bool audioPlayOnHover = false, audioPlayOnHoverOnce = false;
    std::optional<double> lastClick;
    RoutineHandle messageTime;
};

} // namespace lumora
