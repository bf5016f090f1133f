#pragma once

#include "engine/ui/Canvas.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/CssVRStyles.h"

#include <pugixml.hpp>

namespace lumora {

class SkinElement;

/// The canvas of one root element or hotspot. It hangs from this pivot at the viewer's head; outside a headset that of
/// a root element lies on the screen, and follows the window's size.
class SkinCanvasHolder : public Component {
public:
    enum class CanvasType { Canvas, Hotspot };
    static SkinCanvasHolder& CreateRoot(const pugi::xml_node& element);
    /// Its builder turns it towards the hotspot.
    static SkinCanvasHolder& CreateHotspot(const pugi::xml_node& look, std::string_view id);
    /// Once its elements are set up.
    void Init();
    void Update() override;

    /// Where the root element hangs.
    Object& Content() const { return canvas->GetObject(); }
    /// In space a tip's canvas is only as large as the tip.
    glm::vec2 Size() const { return size; }
    /// What the root element measures itself against, and what "vw" and "vh" are of.
    glm::vec2 Viewport() const { return viewport; }
    Canvas& GetCanvas() const { return *canvas; }

    /// 0: as it was built.
    void UpdateCanvasDistance(float newDistance);
    /// Mode, scale and size, as headset, window and the user's settings want them now.
    void UpdateCanvas();
    /// See SkinElement::ApplyZDepth.
    void ApplyDescendantZDepth();
    void BlockForFader() { faderBlocked = true; }
    void UnblockForFader() { faderBlocked = false; }
    /// While another hotspot asks where something is.
    bool hiddenForQuestion = false;
    /// A node's hotspots appear together: until all are made, nothing is spent on drawing them.
    static inline bool makingHotspots = false;

    CanvasType canvasType = CanvasType::Canvas;
    float canvasDistance = 0, originalCanvasDistance = 0;
    Ref<SkinElement> rootElement;

private:
    static SkinCanvasHolder& Create(const pugi::xml_node& element, const std::string& name, Object& parent);
    static void RankRoots();
    void StandInWorld();
    void Sort();

    CssVRStyles cssVRStyles;
    Ref<Canvas> canvas;
    Ref<CanvasGroup> canvasGroup;
    glm::vec2 size{0}, viewport = SkinGlobals::RootCanvas;
    int rank = 0;
    static inline bool ranksStale = false;
    bool vrActive = false, faderBlocked = false;
};

/// Lets scripts move canvases and elements nearer or farther: "setdistance".
void AddSkinDistanceCommand();

} // namespace lumora
