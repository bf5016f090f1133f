#pragma once

#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <vector>

namespace lumora {

class SkinElement;

/// Turns or moves an element in each frame, after the pointer or after north.
class SkinElementModifier : public Component {
public:
    /// One of a type or source that there is not is passed over.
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
