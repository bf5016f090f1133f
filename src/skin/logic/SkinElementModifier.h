#pragma once

#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <vector>

namespace lumora {

class SkinElement;

/// Turns or moves an element in each frame: it follows the pointer or the north.
class SkinElementModifier : public Component {
public:
    /// A modifier with an unknown type or source is ignored.
    static void Add(SkinElement& element, const pugi::xml_node& node);

    void InitModifier();
    void Update() override { UpdateModifier(); }
    void UpdateModifier();

private:
    enum class Kind { Rotate, MoveX, MoveY, MoveZ };
    enum class Source { MouseX, MouseY, MouseZ, PanNorth };
    struct ElementModifier {
        Kind type;
        Source source;
        float factor, offset;
    };

    float GetSourceValue(Source source) const;
    void ApplyOnScreen(Kind type, float value) const;
    void ApplyInWorld(Kind type, float value) const;

    Ref<SkinElement> element;
    std::vector<ElementModifier> modifiers;
    bool initialized = false;
};

} // namespace lumora
