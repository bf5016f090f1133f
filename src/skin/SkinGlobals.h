#pragma once

#include "engine/scene/Object.h"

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
    static inline Ref<Object> WorldCanvasHolder, ScreenCanvasHolder, HotspotHolder, SoundHolder;
    /// What root elements measure themselves against.
    static inline glm::vec2 RootCanvas{1024, 1024};

    /// Its builder adds an element; it removes itself, from everywhere, when it ends.
    static void AddElement(SkinElement& element);
    static void RemoveElement(SkinElement& element);
    /// In the order in which they were built. These are copies: actions may make and destroy elements meanwhile.
    static std::vector<Ref<SkinElement>> SkinElements();
    static std::vector<Ref<SkinElement>> ElementsWithId(std::string_view id);

    /// Whole addresses for what the skin names: in the skin's folder, and in the tour's.
    static std::string ResolveSkinUrl(std::string_view address);
    static std::string ResolveTourUrl(std::string_view address);
};

} // namespace lumora
