#pragma once

#include "LUMO-Tools/SkinParserData.h"
#include "engine/base/Event.h"
#include "engine/net/Address.h"
#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

class SkinElement;

/// The running skin: the parents of its objects, the list of its elements, and its step in each frame. A skin's
/// variables, placeholders and events are in state/skin.
class SkinGlobals : public Component, public Singleton<SkinGlobals> {
public:
    /// Makes the holders, once. A tour without a skin leaves them empty.
    static SkinGlobals& Build();
    static inline Ref<Object> WorldCanvasHolder, HotspotHolder, SoundHolder;
    /// The size that root elements refer to in a headset: the one that the skin or the edition names.
    static inline glm::vec2 RootCanvas{1024, 1024};

    // The data from the skin's script.
    static inline SkinParserData skinJsData;
    /// The skin's XML document. Elements hold nodes of it.
    static inline std::shared_ptr<pugi::xml_document> document;
    using Nodes = std::map<std::string, pugi::xml_node, std::less<>>;
    /// By their ids: the templates of hotspots, and the first element that was built with each id.
    static inline Nodes hotspotXmlNodes, skinXmlElementNodes;
    /// Where each root element and template stands in the file, from 0.
    static inline std::map<std::string, int, std::less<>> xmlDefinitionOrder;

    /// Adds an element to the lists. When it ends, it removes itself from all of them.
    static void AddElement(SkinElement& element);
    static void RemoveElement(SkinElement& element);
    /// In the order in which they were built. These are copies: actions may make and destroy elements meanwhile.
    static std::vector<Ref<SkinElement>> SkinElements();
    static std::vector<Ref<SkinElement>> ElementsWithId(std::string_view id);
    static size_t ElementCount();
    /// The hotspots of the present node, by the ids that the tour gives them.
    static inline std::map<std::string, Ref<SkinElement>, std::less<>> PanoElementsDict;

    /// Complete addresses for names in a skin: in the skin's folder, and in the tour's.
    static Address ResolveSkinUrl(std::string_view address);
    static Address ResolveTourUrl(std::string_view address);

    /// The user's scale for skins.
    static float EffectiveSkinScale();
    /// The number of the skin's pixels that fill the screen.
    static glm::vec2 GetSkinScreenReference();

    /// Removes the hotspots when their node is left.
    static void ResetHotspots();
    /// Removes the whole skin, for each new tour.
    static void ResetSkin();
    /// For code that keeps data of a skin outside its elements.
    static inline Event<> onReset;

    void Awake() override;
    void Update() override;
    void OnDestroy() override;
};

} // namespace lumora
