#pragma once

#include "LUMO-Tools/SkinParserData.h"
#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

class SkinElement;

/// The running skin: where its things hang, which elements it has, and its step in each frame. What everybody reads of
/// a skin, its variables, placeholders and events, lies in state/skin.
class SkinGlobals : public Component, public Singleton<SkinGlobals> {
public:
    /// Makes the holders, once. A tour without a skin leaves them empty.
    static SkinGlobals& Build();
    static inline Ref<Object> WorldCanvasHolder, HotspotHolder, SoundHolder;
    /// What root elements measure themselves against in space: the size that the skin or the edition names.
    static inline glm::vec2 RootCanvas{1024, 1024};

    // What its files say.
    static inline SkinParserData skinJsData;
    /// Elements keep their nodes of it.
    static inline std::shared_ptr<pugi::xml_document> document;
    using Nodes = std::map<std::string, pugi::xml_node, std::less<>>;
    /// By their ids: the templates of hotspots, and the first element that was built with each id.
    static inline Nodes hotspotXmlNodes, skinXmlElementNodes;
    /// Where each root element and template stands in the file, from 0.
    static inline std::map<std::string, int, std::less<>> xmlDefinitionOrder;

    /// Its builder adds an element; it removes itself, from everywhere, when it ends.
    static void AddElement(SkinElement& element);
    static void RemoveElement(SkinElement& element);
    /// In the order in which they were built. These are copies: actions may make and destroy elements meanwhile.
    static std::vector<Ref<SkinElement>> SkinElements();
    static std::vector<Ref<SkinElement>> SkinRootElements();
    static std::vector<Ref<SkinElement>> ElementsWithId(std::string_view id);
    static size_t ElementCount();
    /// What shows the hotspots of this node, by the ids that the tour gives them.
    static inline std::map<std::string, Ref<SkinElement>, std::less<>> PanoElementsDict;

    /// Whole addresses for what the skin names: in the skin's folder, and in the tour's.
    static std::string ResolveSkinUrl(std::string_view address);
    static std::string ResolveTourUrl(std::string_view address);

    /// How large the user wants skins.
    static float EffectiveSkinScale();
    /// So many of the skin's pixels fill the screen.
    static glm::vec2 GetSkinScreenReference();

    /// Takes away the hotspots of the node that is left.
    static void ResetHotspots();
    /// Takes away all of the skin: with each new tour.
    static void ResetSkin();
    /// For those who keep something of a skin beside its elements.
    static inline Event<> onReset;

    void Awake() override;
    void Update() override;
    void OnDestroy() override;
};

} // namespace lumora
