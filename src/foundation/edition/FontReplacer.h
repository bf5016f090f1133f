#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Puts the edition's own fonts on texts, where it has some.
class FontReplacer {
public:
    /// Changes the objects that the edition names. Call it once the scene is built.
    static void Init();
    /// Changes all texts at and below an object that is made later. A hotspot's titles, "UT-...", have their own font.
    static void ChangeFont(Object& mainObject, bool isHotspot = false);
};

} // namespace lumora
