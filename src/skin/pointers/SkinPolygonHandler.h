#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

#include <string>

namespace lumora {

class HotspotVR;
class Label;
class PolygonHandler;
class SkinElement;
class SkinPointerCatcher;

/// An area of the picture in a tour with a skin. It has a hotspot element that shows nothing, and through which its
/// scripts and the elements that stand in for it hear of pointers. The skin's variables say how it is shown. What it
/// names opens as without a skin.
class SkinPolygonHandler : public Component {
public:
    /// Makes the area with its element, on an object that has the hotspot's id as its name and is at the viewer's
    /// place. Null when its corners are unusable.
    static SkinPolygonHandler* Create(const Record& data, const std::string& nodeId, Object& parent);
    void Update() override;
    void OnDisable() override { ShowTitle(false); }

    SkinElement& Element() const { return *element; }
    PolygonHandler& Polygon() const { return *polygon; }
    /// While a question asks where something is, a click only answers it. False when there is no such question.
    bool ClickAsAnswer();
    /// Opens what the area names. Called behind the actions of a click.
    void Open();

private:
    bool StartPoly(const Record& data, const std::string& nodeId);
    bool OpensByItself(const Record& data) const;
    void BecomeHotspot(const Record& data, const std::string& nodeId);
    void FollowPointers();
    void FollowVariables();
    void UpdateVisibilityState();
    void OnPolygonEnter(int pointer, Object* controller);
    void OnPolygonExit(int pointer);
    void OnPolygonClick(int pointer);
    void ShowTitle(bool shown);
    SkinPointerCatcher& Catcher() const;

    /// Of areas that overlap, the one that a pointer has entered last.
    static Ref<SkinPolygonHandler>& ActivePolygonHandler(int pointer);

    Ref<PolygonHandler> polygon;
    Ref<SkinElement> element;
    /// Null for an area that opens nothing.
    Ref<HotspotVR> opener;
    Ref<Label> titleAtPointer;
    /// A variable sets another mode than the area's own.
    bool modeGiven = false;
    /// The mode was to change while the area was an answer.
    bool changedMeanwhile = false;
    /// The look that rests here has clicked already.
    bool clickedByLook = false;
};

} // namespace lumora
