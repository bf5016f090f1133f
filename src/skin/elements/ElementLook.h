#pragma once

#include "engine/base/Json.h"
#include "engine/base/Maths.h"
#include "skin/logic/GivenContent.h"

#include <string>

namespace lumora {

class SkinElement;

/// What actions and logic can change about an element: its place, its look, and what it shows.
struct ElementLook {
    bool visible = true;
    float alpha = 1, scalex = 1, scaley = 1, angle = 0;
    /// The place as lengths of a style sheet, counted from the anchor, and the way by which actions have moved it.
    int anchor = 0;
    std::string x, y, width, height;
    float movedx = 0, movedy = 0;
    Colour background{0}, border{0};
    int borderwidth = 0, borderradius = 0;
    GivenContent::Giver content;

    static ElementLook Of(const SkinElement& element);
    /// Without transitions.
    void ApplyTo(SkinElement& element) const;
    bool operator==(const ElementLook&) const = default;

    /// The members that differ from this look.
    Json ChangesTo(const ElementLook& other) const;
    /// This look with such changes. Throws a Json::exception when they can't be read.
    ElementLook With(const Json& changes) const;
};

} // namespace lumora
