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
    /// Of those that were built from it, the one that is worst off.
    SkinElementSubComponent::PictureState picture;
    /// What its logic blocks say.
    std::string logic;
};

/// All that the skin's file holds, in its order: also templates of which nothing has been built.
std::vector<AuthoredElement> AuthoredElements();

} // namespace lumora
