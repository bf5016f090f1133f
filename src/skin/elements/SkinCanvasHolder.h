#pragma once

#include "engine/ui/Canvas.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/CssVRStyles.h"

#include <pugixml.hpp>

namespace lumora {

class SkinElement;

/// The canvas for a root element or a hotspot. It hangs from this pivot at the viewer's head. Without a headset, a root
/// element's canvas lies on the screen and follows the window's size.
class SkinCanvasHolder : public Component {
public:
    enum class CanvasType { Canvas, Hotspot };
    static SkinCanvasHolder& CreateRoot(const pugi::xml_node& element);
    /// Makes a canvas for a hotspot; the caller turns it towards the hotspot.
    static SkinCanvasHolder& CreateHotspot(const pugi::xml_node& look, std::string_view id);
    /// Call this once the elements are set up.
    void Init();
    void Update() override;

    /// The parent of the root element.
    Object& Content() const { return canvas->GetObject(); }
    /// In a headset, a tip's canvas is only as large as the tip.
    glm::vec2 Size() const { return size; }
    /// The size that the root element refers to, and that 100vw and 100vh mean.
    glm::vec2 Viewport() const { return viewport; }
    Canvas& GetCanvas() const { return *canvas; }

    /// 0 returns to the distance at which the canvas was built.
    void UpdateCanvasDistance(float newDistance);
    /// Sets mode, scale and size for the present headset, window and user settings.
    void UpdateCanvas();
    /// See SkinElement::ApplyZDepth.
    void ApplyDescendantZDepth();
    /// Behind a fader, pointers pass through the canvas. It is hidden, or seen `blurred`.
    void BlockForFader(bool blurred) { faderBlocked = true, seenThroughFader = blurred; }
    void UnblockForFader() { faderBlocked = seenThroughFader = false; }
    /// On while another hotspot asks where something is.
    bool hiddenForQuestion = false;
    /// On while a node's hotspots are being made. They appear together, so until then none is drawn.
    static inline bool makingHotspots = false;

    CanvasType canvasType = CanvasType::Canvas;
    float canvasDistance = 0, originalCanvasDistance = 0;
    Ref<SkinElement> rootElement;

private:
    static SkinCanvasHolder& Create(const pugi::xml_node& element, const std::string& name, Object& parent);
    static void RankRoots();
    void StandInWorld();
    void Sort();
    void SortMark();

    CssVRStyles cssVRStyles;
    Ref<Canvas> canvas;
    Ref<CanvasGroup> canvasGroup;
    glm::vec2 size{0}, viewport = SkinGlobals::RootCanvas;
    int rank = 0;
    static inline bool ranksStale = false;
    bool vrActive = false, faderBlocked = false, seenThroughFader = false, asksQuestion = false;
};

/// Lets scripts move canvases and elements nearer or farther: "setdistance".
void AddSkinDistanceCommand();

} // namespace lumora
