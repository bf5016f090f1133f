#pragma once

#include "engine/base/Maths.h"
#include "skin/elements/SkinElementSubComponent.h"

#include <string>
#include <vector>

namespace lumora {

/// An element as its author has placed it on a screen of 1280 by 720: before any logic, scale or turn.
struct AuthoredElement {
    std::string id, type;
    /// Pixels from its parent's upper left corner; a border lies outside the size.
    glm::vec2 corner, size;
    /// The worst state among the elements that were built from it.
    SkinElementSubComponent::PictureState picture;
    /// A description of its logic blocks.
    std::string logic;
};

/// All elements in the skin's file, in their order: also templates of which nothing was built.
std::vector<AuthoredElement> AuthoredElements();

} // namespace lumora
